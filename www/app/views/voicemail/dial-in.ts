import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import type { JSView } from '../../core/view/view.ts';
import { callContact } from '../../items/person/contact-actions.ts';
import { drawOneThing } from './one-thing.ts';
import { dialInNumber, setupDialInVoicemail } from './setup.ts';

/** One button, which calls the mailbox or asks for its number. */
export function showDialIn(view: JSView, container: HTMLElement): void {
  const { Voicemail, VoicemailCall, VoicemailSettings } = Locale.S;
  const setUp = () => void setupDialInVoicemail().then(draw, nullFunc);
  const call = () => {
    LOG.i('voicemail', 'Calling the voicemail number');
    callContact(null, { number: dialInNumber() });
  };
  const draw = () => {
    if (dialInNumber()) drawOneThing(container, 'voicemail', Voicemail, VoicemailCall, call);
    else drawOneThing(container, 'voicemail', Voicemail, VoicemailSettings, setUp);
  };
  draw();
  view.handleMessage((message) => {
    if (message.name !== 'showSetupDialInVoicemailPopup') return;
    draw();
    if (message.value && !dialInNumber()) setUp();
  });
}
