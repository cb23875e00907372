import { isEqual } from 'es-toolkit';
import { PHONE } from '../../calls/dial/phone.ts';
import { nullFunc } from '../../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { PUSH_HANDLER } from '../../cloud/push/index.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { updateStatus } from './list.ts';
import { type DynamicStatus } from './record.ts';

/** Applies a new or changed current status to the phones and the push subscription. */
export function followChange(status: DynamicStatus, before: DynamicStatus | null): void {
  if (isEqual(status, before)) return;
  PUSH_HANDLER.updateWZChatPushNotificationSubscription();
  if (!USER.destinations) return;
  void USER.getInboundDestinations();
  if (IS_DESKTOP_CLIENT) followWithPhone(status, before);
}

/** The id of the phone that a status calls with; 0 where it names none. */
function callingPhoneOf(status: DynamicStatus | null | undefined): number {
  if (isKolbrekPbx()) return Number.parseInt(status?.description ?? '') || 0;
  return typeof status?.callSourceId === 'number' ? status.callSourceId : 0;
}

function followWithPhone(status: DynamicStatus, before: DynamicStatus | null): void {
  const id = callingPhoneOf(status);
  if (!id || id === callingPhoneOf(before)) return;
  if (PHONE.getDeviceName(id)) return PHONE.setCallUsing(id);
  // The phone is gone.
  status.callSourceId = 0;
  PHONE.setCallUsing(PHONE.PROMPT);
  if (!oneNumberServiceActive() && !isKolbrekPbx() && status.isEditable !== false)
    updateStatus(status).catch(nullFunc);
}
