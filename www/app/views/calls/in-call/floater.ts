import { shownParty } from '../../../calls/call-party.ts';
import type { CallUiEntry } from '../../../calls/ui/list/entry.ts';
import { slots } from '../../../core/slots.ts';
import { isTelephonyOnlyMode } from '../../../server/user/rights.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';

/** The desktop host's small window for a call. Null in telephony-only mode, whose own screen drives it. */
export function floater(): typeof slots.FLOATER {
  return isTelephonyOnlyMode() ? null : slots.FLOATER;
}

export function tellFloater({ callV2: call }: CallUiEntry, window = floater()): void {
  if (!window) return;
  window.updateCallInfo(call);
  if (call.contact) window.updateContact(call.contact);
  else if (MEET_MODEL.isMeetCall()) window.useMeetName();
  else window.updateContact({ name: shownParty(call) });
}
