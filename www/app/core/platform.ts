import { build } from './build.ts';
import { kivo } from './kivo.ts';

export const IS_DESKTOP_CLIENT = build.browser || build.osx || build.win10;

export function isIpad(): boolean {
  const model = kivo.platformData?.HM;
  return build.ios && Boolean(model) && !model!.includes('iPhone');
}

/** Screen sizes in points and pixel ratios of the phones with a notch. */
const NOTCHED_SCREENS = ['375x812@3', '414x896@3', '414x896@2'];

export function detectNotchedIOSDevice(): boolean {
  return build.ios && NOTCHED_SCREENS.includes(`${screen.width}x${screen.height}@${devicePixelRatio}`);
}
