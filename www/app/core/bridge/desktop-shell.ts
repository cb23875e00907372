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

/** What the host's browser says of the screen that has the window. Beside others, it may begin anywhere. */
export interface Room {
  availLeft?: number;
  availTop?: number;
  availWidth: number;
  availHeight: number;
}

/** In pixels: a window at the edge of its screen has that much of its invisible frame outside. */
const FRAME = 8;

/** Brings the main window back to where it was. If only one screen is left, all of the window comes onto that. */
export function restoreTOWindow({ left, top, width, height }: WindowPlace): void {
  if (![left, top, width, height].every(Number.isFinite) || width <= 0 || height <= 0) return;
  const { availLeft = 0, availTop = 0, availWidth, availHeight }: Room = screen;
  const [x, fittingWidth] = bringBack(left, width, availLeft, availWidth);
  const [y, fittingHeight] = bringBack(top, height, availTop, availHeight);
  resizeTOWindow(x, y, fittingWidth, fittingHeight);
}

/** Answers where one side of the window begins, and how long it is. */
function bringBack(start: number, size: number, first: number, room: number): [number, number] {
  if (start === KEEP) return bringBack(0, size, first, room);
  const isOutside = start < first - FRAME || start + size > first + room + FRAME;
  // Among several screens, the place may be on one of which the page isn't told.
  const isAlone = 'isExtended' in screen && !screen.isExtended;
  return isOutside && isAlone ? inside(start, size, first, room) : [start, size];
}

/** Moves one side of a window into the room that there is, and shortens it if need be. */
export function inside(start: number, size: number, first: number, room: number): [number, number] {
  const fitting = Math.min(size, room);
  return [Math.max(first, Math.min(start, first + room - fitting)), fitting];
}

/** Keeps a window above all others, or releases it. */
export function setToTopMost(window: string, on: boolean): void {
  shell().setToTopMost?.(window, on);
}
