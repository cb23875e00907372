import { applyAuthCode, applyPinCode, qrBtnClick, submitAuthCode } from './codes.ts';
import { cancelButtonClick, start } from './entry.ts';
import {
  configError,
  getErrorCode,
  getErrorDescription,
  getErrorString,
  onSendBtnClick,
} from './errorDialog.ts';
import { checkDeployUrl } from './links.ts';
import { applyPassword, gotConfig } from './login.ts';
import { getConfig } from './refresh.ts';
import { whatNext } from './whatNext.ts';

/** The way from a link or a code to a configured client. */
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
  getConfig,
  whatNext,
  configError,
  getErrorCode,
  getErrorString,
  getErrorDescription,
  onSendBtnClick,
};
