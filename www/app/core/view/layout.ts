import { roof } from '../roof.ts';
import { build } from '../build.ts';
import { post, send } from '../bus.ts';
import { kivo } from '../kivo.ts';
import { LOG } from '../log.ts';
import { METRICS } from './metrics.ts';
import { ViewUtils } from './view-utils.ts';
import { View } from './view.ts';

/**
 * Called by the shell with the size of the page's area. An unchanged size is ignored, and so is that of a
 * minimised window, which has none.
 */
export function onSize(width: number, height: number): void {
  const orientation = reportedOrientation();
  kivo.log(
    `_onSize with w = ${width} and h = ${height} and v.w: ${kivo.v.w} and v.h: ${kivo.v.h} and window.orientation = ${orientation}`,
  );
  if (!(width > 0 && height > 0) || (width === kivo.v.w && height === kivo.v.h)) return;
  if (build.android) {
    setTimeout(() => send('nativeUiChange'), 100);
  }
  Object.assign(kivo.v, { w: width, h: height, landscape: isLandscape(width, height, orientation) });
  View.updateWrapperSize();
}

/** Whether the window is wider than high. For a square one, the device's orientation decides. */
export function isLandscape(width: number, height: number, orientation: number | undefined): boolean {
  return width === height && orientation !== undefined ? orientation !== 0 : width > height;
}

/** The device's orientation. Only phones' and tablets' web views report one. */
export function reportedOrientation(): number | undefined {
  return (window as { orientation?: number }).orientation;
}

export function sizeAreas(): void {
  if (ViewUtils.mainDiv) ViewUtils.setWrapperSize(ViewUtils.mainDiv);
  if (document.body) ViewUtils.setWrapperSize(document.body);
}

/** Chooses the layout mode for the window and announces what changed. */
export function onResize(): void {
  if (build.win10) LOG.d('App', 'app.onResize entered.');
  if (METRICS.STATIC_LAYOUT) chooseMode();

  const orientation = reportedOrientation();
  roof.App.landscape = orientation === undefined ? kivo.v.landscape : orientation !== 0;
  const isDesktop = build.browser || build.osx || build.win10;
  if (!isDesktop && roof.App.landscape !== roof.App.isLandscape) {
    roof.App.isLandscape = roof.App.landscape;
    post('rotate');
    setMainClass('landscape', Boolean(roof.App.landscape));
  }

  // On Android the size may have changed because of the soft keyboard.
  if (build.android) {
    if (kivo.softKeyboardShowing()) kivo.onKeyboardWillShow?.();
    else kivo.onKeyboardDidHide?.();
  }
}

function chooseMode(): void {
  const current = METRICS.currentMode;
  const valid = METRICS.getValidModes();
  const best = valid[0];
  if (!best || (current && valid.includes(current) && best.priority <= current.priority)) return;
  post('modeChanged', { oldMode: current, newMode: best });
  METRICS.currentMode = best;
  for (const name of METRICS.modeClasses) setMainClass(name, name === best.name);
  if (typeof best.leftMenuExpanded === 'boolean') toggleMenu(best.leftMenuExpanded);
}

export function toggleMenu(expanded = !roof.App.toggleMenuToggled): void {
  roof.App.toggleMenuToggled = expanded;
  if (roof.App.hideMenuHidden) return;
  setMainClass('expanded-menu', expanded);
  post('resize');
}

/** A hidden menu keeps its state for when it is shown again. */
export function hideMenu(hidden: boolean): void {
  roof.App.hideMenuHidden = hidden;
  setMainClass('menu-left-hidden', hidden);
  setMainClass('expanded-menu', !hidden && Boolean(roof.App.toggleMenuToggled));
  post('resize');
}

function setMainClass(name: string, on: boolean): void {
  ViewUtils.mainDiv?.classList.toggle(name, on);
}
