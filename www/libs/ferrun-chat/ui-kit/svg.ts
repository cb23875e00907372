import DOMPurify from 'dompurify';
import { html, nothing, svg, type PropertyValues } from 'lit';
import { styleMap } from 'lit/directives/style-map.js';
import { BaseElement, define } from '../../elements/base.ts';
import { readText } from '../../elements/translations.ts';
import { drawings } from './drawings.g.ts';
import type { IconName } from './icon-names.ts';

const pathsByName = new Map<string, string[]>(Object.entries(drawings));

export const rem = (pixels: number | string): string => `${Number(pixels) / 16}rem`;

/** An icon in the colour of the text around it: far cheaper than `vx-svg`, where that is enough. */
export function icon(name: IconName) {
  const paths = pathsByName.get(name)?.map((path) => svg`<path d=${path}></path>`);
  return paths ? html`<svg class="vx-icon" viewBox="0 0 20 20" aria-hidden="true">${paths}</svg>` : nothing;
}

/** The picture files that have arrived, by path. */
const files = new Map<string, string>();

/** A named icon or a picture file, in the given size and colours. */
class VxSvg extends BaseElement {
  static override properties = {
    iconName: {},
    fileSrc: {},
    fillColor: {},
    strokeColor: {},
    hoverFillColor: {},
    hoverStrokeColor: {},
    pixelSize: {},
    pixelWidthSize: {},
    pixelHeightSize: {},
    fitToParent: { type: Boolean, reflect: true },
    picture: { state: true },
  };

  declare iconName?: string;
  /** A picture file, which is shown in place of the named icon. */
  declare fileSrc?: string;
  declare fillColor?: string;
  declare strokeColor?: string;
  declare hoverFillColor?: string;
  declare hoverStrokeColor?: string;
  declare pixelSize?: number | string;
  declare pixelWidthSize?: number | string;
  declare pixelHeightSize?: number | string;
  declare fitToParent?: boolean;
  declare private picture?: Node;

  protected override willUpdate(changed: PropertyValues): void {
    if (!changed.has('fileSrc')) return;
    this.picture = undefined;
    if (this.fileSrc) void this.#load(this.fileSrc);
  }

  async #load(path: string): Promise<void> {
    const text = files.get(path) ?? (await readText(path).catch(() => ''));
    if (!text) return;
    files.set(path, text);
    if (path === this.fileSrc) this.picture = pictureOf(text, path);
  }

  protected override render() {
    const size = (own?: number | string) => (own || this.pixelSize ? rem(own || this.pixelSize!) : undefined);
    const styles = {
      width: size(this.pixelWidthSize),
      height: size(this.pixelHeightSize),
      '--fill': this.fillColor,
      '--stroke': this.strokeColor,
      '--hover-fill': this.hoverFillColor,
      '--hover-stroke': this.hoverStrokeColor,
    };
    const drawing = this.fileSrc ? this.picture : icon(this.iconName as IconName);
    return html`<span style=${styleMap(styles)}>${drawing}</span>`;
  }
}

/**
 * The picture in a file. Its ids get the file's name in front, so that those of two files don't collide in the page.
 */
function pictureOf(text: string, path: string): Node | undefined {
  const prefix = `vorlund-${path
    .split('/')
    .at(-1)!
    .replace('.svg', '')
    .replace(/[^\w-]/g, '')}-`;
  const prefixed = text
    .replace(/\bid="|:href="#|url\('#/g, `$&${prefix}`)
    .replace(/url\( ?#([^)]*)\)/g, `url('#${prefix}$1')`);
  const fragment = DOMPurify.sanitize(prefixed, {
    USE_PROFILES: { svg: true },
    FORBID_TAGS: ['style'],
    RETURN_DOM_FRAGMENT: true,
  });
  return fragment?.querySelector('svg') ?? undefined;
}

define('vx-svg', VxSvg);
