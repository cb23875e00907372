import { isEqual } from 'es-toolkit';
import { PHONE } from '../../calls/dial/phone.ts';
import { nullFunc, reportException } from '../../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { get as getSetting } from '../../core/settings/lookup.ts';
import { neighbours } from '../../neighbours.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isKolbrekPbx, oneNumberServiceActive } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { updateStatus } from './list.ts';
import { blocksCalls, type DynamicStatus } from './record.ts';

/** What another current status, or a changed one, does to the phones and to pushes. */
export function followChange(status: DynamicStatus, before: DynamicStatus | null): void {
  if (isEqual(status, before) || !USER.destinations) return;
  void USER.getInboundDestinations();
  followWithPush(status)?.catch(reportException);
  if (IS_DESKTOP_CLIENT) followWithPhone(status, before);
}

function followWithPush(status: DynamicStatus): Promise<unknown> | undefined {
  const { PUSH_HANDLER } = neighbours;
  if (!Ferrun.getIsEnabled() || PUSH_HANDLER?.ferrunPushSetupDeferred.state !== 'fulfilled') return undefined;
  if (Ferrun.isSubscribedToPush()) return blocksCalls(status) ? Ferrun.unsubscribeFromPush() : undefined;
  return !blocksCalls(status) && getSetting('notify.chat') ? Ferrun.subscribeToPush() : undefined;
}

/** The id of the phone that a status calls with; 0 where it names none. */
export function callingPhoneOf(status: DynamicStatus | null | undefined): number {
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
