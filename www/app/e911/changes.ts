import type { KnownLocation } from '../../libs/raybaum-location/model/records.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { get as getSetting } from '../core/settings/lookup.ts';
import { isMinServer } from '../server/settings/versions/compare.ts';
import { NOTIFICATIONS } from '../device/notices/index.ts';
import { USER } from '../server/user/index.ts';
import { raybaumAuditLog } from './audit.ts';
import { isVirtual } from './configuration.ts';
import { TAG } from './constants.ts';

const AUDITED_SINCE = '9.4.1.7';

/** The cause of the next location change, as derived from the component's log. */
let cause: 'save' | 'move' | 'withdrawal' | undefined;
let lastNetwork: string | undefined;
let isFirstLocation = true;
let notifiedName = '';

export function onSaveStarted(): void {
  cause = 'save';
}

export function onSaveEnded(): void {
  if (cause === 'save') cause = undefined;
}

export function onRequestStarted(network: string): void {
  if (network === lastNetwork) return;
  LOG.d(TAG, 'Network Changed');
  lastNetwork = network;
  cause = 'move';
}

/** The component withdraws the location before it asks for the new one. The user hears of the answer only. */
export function onWithdrawn(): void {
  // The retry of an unanswered request still counts as a move.
  if (cause === 'move') lastNetwork = undefined;
  cause = 'withdrawal';
}

/** Records a change at the server, and tells the user of one that they haven't made themselves. */
export function reportChange(location: KnownLocation | undefined): void {
  const from = cause;
  cause = undefined;
  if (isMinServer(AUDITED_SINCE)) raybaumAuditLog(from === 'save' ? 'update' : 'request');
  const name = location?.locationName ?? '';
  if (from === 'save') notifiedName = name;
  if (from === 'save' || (from === 'withdrawal' && !location && !isVirtual(USER.account))) return;
  const notice = noticeOf(location);
  if (location) isFirstLocation = false;
  if (from !== 'move' && !isVirtual(USER.account)) return;
  if (!getSetting('notify.locationChange') || name === notifiedName) return;
  notifiedName = name;
  NOTIFICATIONS.notifyNetworkAddressChange(notice);
}

function noticeOf(location: KnownLocation | undefined): string {
  const { CurrentLocation, LocationChanged, VirtualEnvNotify, NewNetworkDetect } = Locale.S;
  if (!location) return isVirtual(USER.account) ? VirtualEnvNotify : NewNetworkDetect;
  return `${isFirstLocation ? CurrentLocation : LocationChanged} ${location.locationName ?? ''}`;
}
