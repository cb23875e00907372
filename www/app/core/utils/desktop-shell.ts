import { build } from '../build.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import type { WindowPlace } from '../settings/paths.ts';

/** Members of the namespace that only desktop shells add. */
interface DesktopShell {
  /** Web address, app address, the app's name, a flag, and the name of the runner that opens it. */
  externalAppOrUrl?(...values: ExternalApp): void;
  resizeMainWindow?(left: number, top: number, width: number, height: number): void;
  showMainWindow?(show: boolean): void;
  setToTopMost?(window: string, on: boolean): void;
}

type ExternalApp = [url: string | null, appUrl: string, name: string, flag: boolean, runner?: string];

const shell = (): DesktopShell => kivo as DesktopShell;

/**
 * Has the shell start another app. It is asked twice, as an app that is just being installed or updated misses
 * the first call.
 */
export function launchNativeApp(...app: ExternalApp): void {
  const launch = () => shell().externalAppOrUrl?.(...app);
  launch();
  setTimeout(launch, 5000);
}

/** Opens the app for this scheme or, if there is none, the address. Answers false if no shell can do that. */
export function openAppOrAddress(address: string, appAddress: string, scheme: string): boolean {
  if (!(build.osx || build.win10) || !shell().externalAppOrUrl) return false;
  shell().externalAppOrUrl?.(address, appAddress, scheme, true);
  return true;
}

/** Stands for a coordinate that the window keeps. */
export const KEEP = -1;

/** Moves and sizes the main window. */
export function resizeTOWindow(left: number, top: number, width: number, height: number): void {
  LOG.i('UTILS', `resizeTOWindow(${left}, ${top}, ${width}, ${height})`);
  shell().resizeMainWindow?.(left, top, width, height);
}

export function showMainWindow(): void {
  shell().showMainWindow?.(true);
}

/** Brings the main window back to where it was. Where its screen is gone, it comes to the first. */
export function restoreTOWindow({ left, top, width, height }: WindowPlace): void {
  if (![left, top, width, height].every(Number.isFinite) || width <= 0 || height <= 0) return;
  resizeTOWindow(edgeOf(left, width, screen.width), edgeOf(top, height, screen.height), width, height);
}

/** Where a window begins. A screen to the left of the first, or above it, has negative coordinates. */
function edgeOf(start: number, size: number, room: number): number {
  const isLost = (start + size <= 0 || start >= room) && 'isExtended' in screen && !screen.isExtended;
  return isLost || start === KEEP ? 0 : start;
}

/** Keeps a window above all others, or releases it. */
export function setToTopMost(window: string, on: boolean): void {
  shell().setToTopMost?.(window, on);
}
