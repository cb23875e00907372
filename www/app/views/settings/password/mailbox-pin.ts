import { VOICEMAIL } from '../../../calls/voicemail/index.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import type { JSView } from '../../../core/view/view.ts';
import { USER } from '../../../server/user/index.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { closePage, FormPage } from '../pages/frame.ts';
import { isTidy } from './app-rules.ts';

export function viewchangeMailboxPin(view: JSView): void {
  const { S } = Locale;
  LOG.d('App', 'User navigated to Change Mailbox Pin Page');
  kivo.logCheckpoint(alt.checkpoint.ViewChangeMailboxPin);
  const form = new FormPage(view, { title: S.ChangeMailboxPin, check, submit });
  const fields = [S.CurrentPin, S.NewPin, S.ConfirmNewPin].map((label) =>
    form.addInput(label, '', 'password'),
  );
  for (const { input } of fields) input.inputMode = 'numeric';

  function check(): boolean {
    for (const field of fields) field.setInvalid(field.getValue() !== field.getValue().trim());
    return fields.every((field) => isTidy(field.getValue()));
  }

  async function submit(): Promise<unknown> {
    const [current = '', pin = '', confirmed] = fields.map((field) => field.getValue());
    const stored = USER.account.vmPassword;
    // It may have been changed on another device since.
    const isWrong = stored && current !== stored && !(await VOICEMAIL.isPinInAccount(current));
    if (isWrong) return showToast(S.CurrentVMPinWrong, S.VmError);
    if (pin !== confirmed) return showToast(S.NewConfirmMismatch, S.VmError);
    try {
      await VOICEMAIL.changePin(current, pin);
    } catch {
      return showToast(S.VMPinChangeFail, S.VmError);
    }
    autoDismissToast(S.VMPinChangeOK);
    return closePage(view);
  }
}
