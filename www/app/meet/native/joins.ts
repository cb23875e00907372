import { slots } from '../../core/slots.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { tellFailure } from '../channels/notices.ts';
import { removeDavavaPlugin } from './views.ts';

/** In ms. The SDK reports that the user is in a meet, but no failure. On a slow line, they may still be on the way. */
const JOIN_TIME = 45_000;

const patience = new holdoff(() => {
  // With its view there, the SDK would take no further join.
  removeDavavaPlugin('davavaMeet');
  tellFailure();
});

export function joinNatively(meetId: string, userName: string): void {
  slots.PLATFORM_PLUGIN?.davavaJoinMeet(meetId, userName);
  patience.delay(JOIN_TIME);
}

export function onJoinOver(): void {
  patience.cancel();
}
