import { build } from '../../core/build.ts';
import { facts } from '../../core/facts.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import type { Kind } from '../../core/notice-kinds.ts';
import { slots } from '../../core/slots.ts';
import { getNotificationSetting, type Entry, type NoticeId } from './entry.ts';

export const TAG = 'notificationModel';

/** How long the dock bounces for anything but a call, in ms. */
const BOUNCING = 20_000;

let flashClearTimer: ReturnType<typeof setTimeout> | undefined;

const hasTaskbar = (): boolean => build.win10 || build.osx;

/** Flashes the taskbar icon, or bounces the dock icon, while the app isn't in front. */
export function flash({ type, id, options }: Entry): void {
  if (!hasTaskbar()) return;
  const kind = type === 'networkaddresschange' ? 'locationChange' : type;
  if (getNotificationSetting(kind, 'flashtaskbar') === false) {
    return LOG.d(TAG, `Flash taskbar set to off for type ${kind}`);
  }
  if (!kivo.backgrounded) return LOG.d(TAG, `${kind}: app is foregrounded, so DO NOT SET flashing taskbar`);

  const plugin = slots.PLATFORM_PLUGIN;
  const isCall = kind === 'incoming';
  clearTimeout(flashClearTimer);
  if (isCall) plugin?.clearFlashTaskbar(kind, String(id));
  if (isCall || !facts.isTelephonyOnlyMode()) plugin?.flashTaskbar(kind, String(id), options.bounceType);
  if (isCall || !build.osx) return;
  flashClearTimer = setTimeout(() => {
    LOG.d(TAG, 'CLEAR the flashing taskbar (20 seconds timeout)');
    plugin?.clearFlashTaskbar(kind, String(id));
  }, BOUNCING);
}

export function stopFlashing(kind: Kind, id: NoticeId = ''): void {
  if (!hasTaskbar()) return;
  clearTimeout(flashClearTimer);
  slots.PLATFORM_PLUGIN?.clearFlashTaskbar(kind, String(id));
}
