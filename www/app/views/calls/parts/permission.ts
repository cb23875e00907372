import { build } from '../../../core/build.ts';
import { Locale } from '../../../core/locale.ts';
import { format } from '../../../core/namespace.ts';
import { slots } from '../../../core/slots.ts';
import { showToast } from '../../../widgets/dialogs/ok-dialogs.ts';

/** Whether a call may use the device. Android asks its user first; one who has refused is told where to change that. */
export async function mayUse(device: 'Microphone' | 'Camera'): Promise<boolean> {
  const plugin = slots.PLATFORM_PLUGIN;
  if (!build.android || !plugin) return true;
  const isAllowed = await (device === 'Camera' ? plugin.hasCameraPermission() : plugin.hasMicPermission());
  const { GivePermissionInSettings, PermissionRequired } = Locale.S;
  if (!isAllowed) showToast(format(GivePermissionInSettings, Locale.S[device]), PermissionRequired);
  return isAllowed;
}
