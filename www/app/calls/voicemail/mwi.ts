import { mwiEventObject, type WaitingEvent } from '../../server/user/voicemail-event.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { build } from '../../core/build.ts';
import { user } from '../../server/user/state.ts';
import { VOICEMAIL } from './index.ts';

export function onMessageWaiting({ event }: { event: WaitingEvent }): unknown {
  mwiEventObject.seen = event === 'MWI_OFF';
  if (Object.keys(user.account).length) return showWaiting(event);
  return Object.assign(mwiEventObject, {
    message: event,
    notifyVoiceMailMessages: showWaiting,
    skipSetVoicemailCountOnStart: true,
  });
}

function showWaiting(event: WaitingEvent): unknown {
  if (!VOICEMAIL.isMWIVoicemail()) return VOICEMAIL.onVoicemailNews();
  if (event === 'MWI_OFF') {
    VOICEMAIL.setVoicemailCount(0);
    NOTIFICATIONS.clearVoicemail();
  } else if (event === 'MWI_ON') {
    // On Windows a second notification would stand beside the first.
    if (build.win10 && user.account.voiceMailType === 'Avst') NOTIFICATIONS.clearVoicemail();
    // Nobody says how many.
    VOICEMAIL.setVoicemailCount(-1);
    NOTIFICATIONS.notifyVoicemail();
  }
  return undefined;
}
