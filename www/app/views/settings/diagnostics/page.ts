import { build } from '../../../core/build.ts';
import { ce } from '../../../core/dom/elements.ts';
import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { nullFunc } from '../../../core/namespace.ts';
import { slots } from '../../../core/slots.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { longerTap } from '../../../core/input/long-press.ts';
import type { JSView } from '../../../core/view/view.ts';
import { sendDiagnostics, sendDiagnosticsEmail } from '../../../device/diagnostics.ts';
import { USER } from '../../../server/user/index.ts';
import { ProgressDialog } from '../../../widgets/dialogs/dialogs.ts';
import { autoDismissToast } from '../../../widgets/notices/notices.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';
import { closePage, FormPage } from '../pages/frame.ts';
import { Attachments } from './attachments.ts';
import { gatherHelperLogs } from './helper-logs.ts';

interface Report {
  brief: string;
  description: string;
  attachments?: Attachments;
}

/** The user describes a problem, and it goes to the server with the logs. */
export function viewsendDiagSettings(view: JSView): void {
  const { S } = Locale;
  LOG.d('App', 'User navigated to sendDiagSettings Page');
  kivo.logCheckpoint(alt.checkpoint.ViewSendDiagnostics);
  const form = new FormPage(view, { title: S.SendDiagnostics, label: S.Send, check, submit });
  const brief = form.addInput(S.SendDiagShortText).input;
  const description = ce('textarea', 'std-input', '', form.fields);
  Object.assign(description, { rows: 6, placeholder: S.SendDiagLongText, ariaLabel: S.SendDiagLongText });
  const attachments = build.win10 ? new Attachments(form.fields) : undefined;

  // A long press mails the logs if "email" was typed, as a fallback without the server. The button is disabled then, so
  // its container takes the press.
  longerTap(form.main.wrapper.parentElement!, () => {
    const isAskedFor = brief.value.trim().toLowerCase() === 'email' && !description.value.trim();
    if (isAskedFor) mailLogs(view.signal).catch(nullFunc);
  });

  function check(): boolean {
    return Boolean(brief.value.trim() && description.value.trim());
  }

  async function submit(): Promise<void> {
    if (!(await sendWithProgress({ brief: brief.value, description: description.value, attachments })))
      return;
    closePage(view);
    autoDismissToast(S.SendDiagSent);
    LOG.d('settings', 'Send Diagnostics: Finished sending');
  }
}

/** Sends the report, and tells whether it has arrived. Cancel ends that at once, however far it is. */
async function sendWithProgress(report: Report): Promise<boolean> {
  const { S } = Locale;
  const sending = new AbortController();
  const dialog = new ProgressDialog(S.SendDiagProgressTitle, 1);
  const cancelled = new Promise<false>((resolve) => {
    dialog.addCancelButton(() => {
      resolve(false);
      sending.abort();
    });
  });
  const sent = send(report, sending.signal, (fraction) => dialog.setProgress(fraction)).then(() => true);
  try {
    return await Promise.race([sent, cancelled]).finally(() => dialog.dismiss());
  } catch (error) {
    LOG.e('settings', `Send Diagnostics: ${error}`);
    showToast(S.SendDiagFailed, S.DravixError);
    return false;
  }
}

async function send(
  report: Report,
  signal: AbortSignal,
  onProgress: (fraction: number) => void,
): Promise<void> {
  if (build.win10) void slots.PLATFORM_PLUGIN?.disableGPUStatus();
  const [helperLogs, files] = await Promise.all([gatherHelperLogs(signal), report.attachments?.read()]);
  signal.throwIfAborted();
  signal.addEventListener('abort', () => slots.PLATFORM_PLUGIN?.cancelSendDiagnostics());
  await sendDiagnostics(report.brief, report.description, helperLogs, files, onProgress);
}

async function mailLogs(signal: AbortSignal): Promise<void> {
  LOG.i('App', 'User used email diagnostics hidden feature');
  const subject = `Dravix client log - ${USER.getUserLogin()}`;
  await sendDiagnosticsEmail(subject, subject, true, undefined, undefined, await gatherHelperLogs(signal));
}
