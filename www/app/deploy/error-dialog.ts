import { sendDiagnosticsEmail } from '../device/diagnostics.ts';
import { build } from '../core/build.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { format } from '../core/namespace.ts';
import { slots } from '../core/slots.ts';
import { dialogBase } from '../widgets/dialogs/dialog-base.ts';
import { DialogUtils } from '../widgets/dialogs/dialog-utils.ts';
import { showPage, viewState } from './view-state.ts';

/** The latest error that a dialog has shown, for the mail to the support. */
export const lastError = { code: 0, line: '', description: '' };

/** Shows an error with its code and the help on it. Without a code, the description has to do. */
export function configError(
  title: string,
  description: string,
  code = 0,
  httpStatus?: number,
  onClose: () => void = () => {},
): void {
  if (!code) {
    DialogUtils.showToast(description, title, { onClose });
    return;
  }
  const { DeployuErrorCode, ErrorCode, MoreInformation, OK, SendDiagnostics } = Locale.S;
  const line =
    httpStatus === undefined ? format(ErrorCode, code) : format(DeployuErrorCode, code, httpStatus);
  Object.assign(lastError, { code, line, description });

  const dialog = new dialogBase(title, 2, description, null, { onDismiss: onClose });
  dialog.addPrompt(line);
  dialog.addUrl(helpAddress(), MoreInformation);
  if (!build.browser && slots.PLATFORM_PLUGIN) {
    dialog.addButton(SendDiagnostics, null, () => showPage('DIAGNOSTICS'));
  }
  dialog.cancelButton = dialog.addDefaultButton(OK);
}

/** Opens a mail to the support, with the logs and what the person has typed. */
export function onSendBtnClick(): void {
  const { MoreInformation, AuthenticationToken, OptionalComment, DeployuErrorSubject } = Locale.S;
  const { AUTH_CODE, DIAGNOSTICS } = viewState.controls ?? {};
  const code = AUTH_CODE?.getInputValue();
  const comment = DIAGNOSTICS?.getDiagnosticsCommentInputValue();
  const body = [
    lastError.description,
    lastError.line,
    `${MoreInformation}: ${helpAddress()}`,
    ...(code ? [`${AuthenticationToken} ${code}`] : []),
    ...(comment ? [`${OptionalComment}\n${comment}`] : []),
  ].join('\n\n');
  sendDiagnosticsEmail(`${DeployuErrorSubject} - ${lastError.line}`, body, true).catch((error) =>
    LOG.e('deployu', `The mail could not be opened: ${error}`),
  );
}

function helpAddress(): string {
  return `${build.settings.helpAddress}#${lastError.code}`;
}
