import { kivo } from '../kivo.ts';
import { isDesktopHost, quendar } from './shell.ts';

type Rectangle = readonly [x: number, y: number, width: number, height: number];

/** The shell measures in fractions of the window, the app in its pixels. */
function fractions([x, y, width, height]: Rectangle): Rectangle {
  const { w, h } = kivo.v;
  return [x / w, y / h, width / w, height / h];
}

/** Tells the shell in which areas the page takes the touches, and in which the native layers below it do. */
class UiResponseMap {
  private readonly areas: number[];

  /** `pageTakes` says whether the page takes the touches outside of all areas. */
  constructor(pageTakes?: boolean) {
    this.areas = [pageTakes ? 1 : 0];
  }

  addArea(x: number, y: number, width: number, height: number, pageTakes?: boolean): void {
    this.areas.push(pageTakes ? 1 : 0, ...fractions([x, y, width, height]));
  }

  /** Not used by the app: for pages that hosts bring. */
  addElement(element: HTMLElement, pageTakes?: boolean): void {
    let [x, y] = [0, 0];
    for (let at: Element | null = element; at instanceof HTMLElement; at = at.offsetParent) {
      x += at.offsetLeft;
      y += at.offsetTop;
    }
    this.addArea(x, y, element.offsetWidth, element.offsetHeight, pageTakes);
  }

  setActive(): void {
    quendar().setUiResponseMap(JSON.stringify(this.areas));
  }
}

/** Native layers beside the page: a softphone's video, a meeting. Places and sizes are in window pixels. */
export const layers = {
  addPluginUI(
    plugin: string,
    layer: string,
    x: number,
    y: number,
    width: number,
    height: number,
    z?: number,
  ): void {
    const place = fractions([x, y, width, height]);
    quendar().pluginUiControl(0, plugin, layer, ...place, typeof z === 'number' ? z : -1);
  },
  removePluginUI(plugin: string, layer: string): void {
    quendar().pluginUiControl(1, plugin, layer, 0, 0, 0, 0, 0);
  },
  resizePluginUI(plugin: string, layer: string, x: number, y: number, width: number, height: number): void {
    quendar().pluginUiControl(2, plugin, layer, ...fractions([x, y, width, height]), 0);
  },
  showPluginUI(plugin: string, layer: string, show: unknown = true): void {
    quendar().pluginUiControl(3, plugin, layer, show ? 1 : 0, 0, 0, 0, 0);
  },

  /** Shows the native layers below the page; a red of -1 is no colour. */
  makeUITransparent(transparent: unknown = true, red = -1, green = 0, blue = 0, alpha = 255): void {
    quendar().makeUITransparent(transparent ? 1 : 0, red, green, blue, alpha);
  },

  UiResponseMap,
  clearUiResponseMap(): void {
    if (!isDesktopHost()) quendar().setUiResponseMap('');
  },
};
