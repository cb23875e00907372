import { post } from '../../core/bus.ts';
import type { View } from '../../core/view/view.ts';
import { CHANGE_MESSAGE } from './constants.ts';
import type { CategoryRecord, ChannelRecord, ServiceUser } from './record.ts';

export const model = {
  /** The deployment has channels. */
  isSwitchedOn: false,
  /** A failed sync switches them off until another succeeds. */
  isEnabled: false,
  /** How the last sync has ended. */
  sync: 'none' as 'none' | 'succeeded' | 'failed',
  me: undefined as ServiceUser | undefined,
  /** None until they are fetched. */
  channels: undefined as readonly ChannelRecord[] | undefined,
  categories: undefined as readonly CategoryRecord[] | undefined,
  /** The id of the channel that was opened last. */
  current: undefined as string | undefined,
  /** By id, the channels whose page lies over a native view. */
  open: new Map<string, { channel: ChannelRecord; view: View }>(),
  /** Removed channels by id. Lists requested before this time (`performance.now`) are stale and still hold them. */
  removed: new Map<string, number>(),
  /** Accepted invitations by id. Lists requested before this time (`performance.now`) still offer them. */
  accepted: new Map<string, number>(),
  /** How many have news or wait for an answer. */
  badge: 0,
};

/** In ms: the service's lists show a change only after a moment. */
export const LIST_LAG = 1000;

/** What the channels' model tells on the bus. Without a type, the list has changed. */
export type ChannelNews =
  | { type: 'delete-channel' | 'davava-channel-updated'; channelId: string }
  | { type: 'davava-enabled-change'; isAccessible: boolean }
  | { type?: CategoryNews | 'new-binder' | 'davava-change' };

export type CategoryNews =
  'new-category' | 'rename-category' | 'delete-category' | 'assign-channel-to-category';

export function tell(news: ChannelNews = {}): void {
  post(CHANGE_MESSAGE, news);
}
