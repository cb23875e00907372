import type { TextKey } from '../../core/locale.ts';
import type { MessageOf } from '../../core/messages/index.ts';
import type { IconName } from '../../../styles/icons.ts';

/** What an entry sends. */
export type PageMessage = MessageOf<'showPage'>;

/** An entry of the app's menu. */
export interface DrawerEntry {
  text: string;
  msg?: PageMessage;
  /** The name under which the entry's counts come. */
  badgeName?: string;
  customClass?: string;
  disabled?: boolean;
  /** Runs in place of the message; the page stays. */
  callback?(index: number, entry: DrawerEntry): void;
}

interface Look {
  icon: IconName;
  /** The icon while the entry's page shows. */
  filled?: IconName;
  /** Phones have room for one short word only. */
  label?: TextKey;
}

/** How each page's entry looks. */
const looks: Record<string, Look> = {
  notifications: { icon: 'home', filled: 'home-filled', label: 'Home' },
  phonecallhistory: { icon: 'call', filled: 'call-filled', label: 'Phone' },
  quillo: { icon: 'chat', filled: 'chat-filled', label: 'Messages' },
  conference: { icon: 'meeting', filled: 'meeting-filled', label: 'Meetings' },
  conferencedisabled: { icon: 'meeting' },
  contacts: { icon: 'contacts', filled: 'contacts-filled', label: 'Contacts' },
  ringgroup: { icon: 'group', filled: 'group-filled' },
  settings: { icon: 'settings', filled: 'settings-filled' },
  central: { icon: 'open' },
};

export function lookOf({ msg }: DrawerEntry): Look | undefined {
  return msg && looks[msg.pageName];
}

/** Whether the entry leads to the page that shows. */
export function leadsTo({ msg, callback }: DrawerEntry, page: string | undefined): boolean {
  return !callback && msg !== undefined && (msg.pageId ?? msg.pageName) === page;
}
