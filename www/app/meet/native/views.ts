import { isEqual } from 'es-toolkit';
import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { slots } from '../../core/slots.ts';

/** Left, top, width and height in the window's pixels. */
export interface NativeViewRect {
  l: number;
  t: number;
  w: number;
  h: number;
}

/** The service's two native views: one for whichever channel is open, and the meeting's. */
type NativeViewName = 'davava' | 'davavaMeet';

/** Where both views lie. At first that is the whole window. */
let rectangle: NativeViewRect | undefined;
let headerHeight = 100;
const added = new Set<NativeViewName>();

export function getNativeUISize(): NativeViewRect {
  return { l: 0, t: 0, w: kivo.v.w, h: kivo.v.h, ...rectangle };
}

export function setNativeUISize(left?: number, top?: number, width?: number, height?: number): void {
  const { l, t, w, h } = { l: left || 0, t: top || 0, w: width || kivo.v.w, h: height || kivo.v.h };
  if (isEqual({ l, t, w, h }, rectangle)) return;
  rectangle = { l, t, w, h };
  for (const name of ['davavaMeet', 'davava']) slots.PLATFORM_PLUGIN?.resizeDavavaPlugin(name, l, t, w, h);
}

/** Lets the native views take all of the window below this line. */
export function placeNativeViewsBelow(top: number): void {
  setNativeUISize(0, top, kivo.v.w, kivo.v.h - top);
}

export function getDavavaHeaderHeight(): number {
  return headerHeight;
}

export function setDavavaHeaderHeight(height: number): void {
  headerHeight = height;
}

/**
 * Adds a native view, unless it is there already. Only Android needs that: other platforms add theirs by themselves.
 */
export function addDavavaPlugin(name: NativeViewName, z?: number): void {
  if (!build.android || added.has(name)) return;
  added.add(name);
  const { l, t, w, h } = getNativeUISize();
  slots.PLATFORM_PLUGIN?.addDavavaPlugin(name, l, t, w, h, z);
}

export function removeDavavaPlugin(name: NativeViewName): void {
  added.delete(name);
  slots.PLATFORM_PLUGIN?.removeDavavaPlugin(name);
}
