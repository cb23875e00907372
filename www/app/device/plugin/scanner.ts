import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { AnswerSlot } from '../../core/bridge/answers.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { format } from '../../core/namespace.ts';
import { ask, zamPlugin } from './native.ts';
import { permissions } from './permissions.ts';

const scans = new AnswerSlot<[text: string]>(true);

/** Called by the native part. */
export const barcodeCallback = scans.answer;

/** Shows the camera until it has read a code; rejects when the user closes it before. */
export async function scanBarcode(): Promise<string> {
  if (!(await permissions.hasCameraPermission())) {
    LOG.d('androidPlugin', 'Permission not granted for the camera, not opening the QR code reader');
    const { GivePermissionInSettings, Camera, PermissionRequired } = Locale.S;
    DialogUtils.showToast(format(GivePermissionInSettings, Camera), PermissionRequired);
    throw new Error('The camera may not be used');
  }
  const text = await ask(scans, () => zamPlugin().scanBarcode());
  // Codes hold sign-in tokens.
  LOG.d('androidPlugin', `scanBarcode() result: ${LOG.getPwLogHash(text)}`);
  if (!text) throw new Error('No code was scanned');
  return text;
}
