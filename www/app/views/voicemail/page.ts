import { templates } from '../../../templates/templates.g.ts';
import { VOICEMAIL, type VoicemailEntry } from '../../calls/voicemail/index.ts';
import { build } from '../../core/build.ts';
import { on } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { alt } from '../../core/tracing/usage-metrics.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import type { JSView } from '../../core/view/view.ts';
import { NOTIFICATIONS } from '../../device/notices/index.ts';
import { addKeypadButton } from '../parts/keypad-button.ts';
import { showDialIn } from './dial-in.ts';
import { VoicemailList } from './list.ts';
import { showWebMailbox } from './web.ts';

export interface MailboxInit {
  selectedItem?: VoicemailEntry | undefined;
  query?: string;
  /** Whether the page lies behind a tab of the history, which has the filter and says when it is shown. */
  isTab?: boolean;
}

/** The mailbox in the way that the account has it: a list, a number to call, or a web page of its own. */
export function viewphonevoicemail(view: JSView, init: MailboxInit = {}): void {
  LOG.d('App', 'User navigated to Phone voicemail Page');
  kivo.logCheckpoint(alt.checkpoint.ViewVoicemailList);
  const frame = ViewUtils.initElement(view.container, templates.phonevoicemail);
  if (VOICEMAIL.isLegacyVoicemail()) showDialIn(view, frame.listDiv);
  else if (VOICEMAIL.isMWIVoicemail()) showWebMailbox(view, frame.listDiv, init.isTab);
  else new VoicemailList(view, frame, init);
  if (!init.isTab) addKeypadButton(frame.outer);

  if (build.win10 && !kivo.backgrounded) NOTIFICATIONS.clearVoicemail();
  on('clearNotifications', () => NOTIFICATIONS.clearVoicemail(), view.signal);
  on('findElement', ({ defer }) => defer.resolve(null), view.signal);
}
