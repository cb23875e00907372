import { sizes } from '../../../../styles/sizes.ts';
import type { NativeViewRect } from '../../../meet/native/views.ts';

/** What a screen with a native view below it tells the main view. */
export interface OverNativeView {
  isNativeUiShowing?: boolean;
  /** Where its own controls lie. */
  getBlockedAreas?(): NativeViewRect[];
  /** Where the native view begins. */
  getNativeTop?(): number;
}

/** All that decides who gets a touch. */
export interface Scene {
  width: number;
  height: number;
  device: 'android' | 'ios' | 'notched';
  /** The areas of the controls on the screen over the native view. None while no such view shows. */
  controls: readonly NativeViewRect[] | undefined;
  /** Whether a dialog, a toast or a menu is open, or a page moves. */
  isCovered: boolean;
  notification: NativeViewRect | undefined;
  /** Whether a call or a meeting has shrunk to a strip. */
  hasStrip: boolean;
  hasMenu: boolean;
  hasKeyboard: boolean;
  isInChannel: boolean;
}

/** In pixels: the edges from which a finger pulls the menu. */
const GRIP = {
  width: 35,
  narrowWidth: 15,
  mostShare: 0.15,
  top: 95,
  topBelowStrip: 160,
  header: 75,
  foot: 85,
};

export function stripHeight(isIos: boolean): number {
  return isIos ? sizes.XinCallBannerH : sizes.inCallBannerH;
}

/** Where the page keeps its touches while the native view takes the others. None: the page takes them all. */
export function pageRegions(scene: Scene): NativeViewRect[] | undefined {
  const { controls, notification, hasStrip } = scene;
  if (!controls || scene.isCovered) return undefined;
  const strip = { l: 0, t: 0, w: scene.width, h: stripHeight(scene.device !== 'android') };
  const hasGrips = !scene.hasKeyboard && (hasStrip || scene.hasMenu);
  return [
    ...controls,
    ...(notification ? [notification] : []),
    ...(hasStrip ? [strip] : []),
    ...(hasGrips ? grips(scene) : []),
  ].filter(({ w, h }) => w > 0 && h > 0);
}

function grips({ width, height, device, isInChannel, hasStrip }: Scene): NativeViewRect[] {
  const wanted = device !== 'android' && !isInChannel ? GRIP.narrowWidth : GRIP.width;
  const w = Math.min(GRIP.mostShare * width, wanted);
  const bottom = device === 'notched' ? sizes.XgrippyBottom : sizes.grippyBottom;
  const plain = isInChannel
    ? { t: height - sizes.grippyHeight - bottom, h: sizes.grippyHeight }
    : { t: GRIP.top, h: height - GRIP.header - GRIP.foot };
  const { t, h } = hasStrip ? { t: GRIP.topBelowStrip, h: plain.h - GRIP.header } : plain;
  return [0, width - w].map((l) => ({ l, t, w, h }));
}
