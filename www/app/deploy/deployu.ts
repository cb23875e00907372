import { checkUserAuthorization } from './authStatus.ts';
import { startOffline } from './automaticLogin.ts';
import { applyAuthCode, applyPinCode, qrBtnClick, submitAuthCode } from './codes.ts';
import { checkUpdate, handleNotification } from './configUpdate.ts';
import { cancelButtonClick, start } from './entry.ts';
import { configError, lastError, onSendBtnClick } from './errorDialog.ts';
import { checkDeployUrl } from './links.ts';
import { applyPassword, doLogin, gotConfig } from './login.ts';
import { applyManualLogin, checkManualWZLogin, doManualLogin } from './manualLogin.ts';
import { getConfig } from './refresh.ts';
import { openUpdatePasswordDialog } from './updatePassword.ts';
import { whatNext } from './whatNext.ts';

/** The way from a link, a code or what the user types to the app. */
export const DEPLOYU = {
  checkDeployUrl,
  submitAuthCode,
  applyAuthCode,
  applyPinCode,
  qrBtnClick,
  start,
  cancelButtonClick,
  gotConfig,
  applyPassword,
  doLogin,
  startOffline,
  /** While the app opens without its server. */
  bypassLogin: (): void => whatNext('spinner'),
  checkUserAuthorization,
  checkManualWZLogin,
  applyManualLogin,
  doManualLogin,
  getConfig,
  checkUpdate,
  handleNotification,
  openUpdatePasswordDialog,
  whatNext,
  configError,
  getErrorCode: (): number => lastError.code,
  getErrorString: (): string => lastError.line,
  getErrorDescription: (): string => lastError.description,
  onSendBtnClick,
};
