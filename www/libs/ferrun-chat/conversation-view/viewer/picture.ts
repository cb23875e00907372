import { html } from 'lit';
import { live } from 'lit/directives/live.js';
import { styleMap } from 'lit/directives/style-map.js';
import { BaseElement, define } from '../../../elements/base.ts';
import { t } from '../../services/texts.ts';
import { iconButton } from '../../ui-kit/icon-button.ts';
import { icon } from '../../ui-kit/svg.ts';
import { pinched, zoom, zoomedBy } from './zoom.ts';

interface Point {
  x: number;
  y: number;
}

/** A picture that is zoomed by buttons, slider, wheel and pinch, and dragged about. */
export class ZoomedPicture extends BaseElement {
  static override properties = { source: {}, name: {}, level: { state: true }, shift: { state: true } };

  declare source: string;
  declare name: string;
  declare private level: number;
  declare private shift: Point;
  #pointers = new Map<number, Point>();
  #pinch: { level: number; distance: number } | undefined;

  constructor() {
    super();
    this.reset();
  }

  reset(): void {
    this.level = zoom.fitting;
    this.shift = { x: 0, y: 0 };
  }

  protected override render() {
    const { level, shift } = this;
    const placed = { translate: `${shift.x}px ${shift.y}px`, scale: String(level / 100) };
    const step = (steps: number) => (this.level = zoomedBy(this.level, steps));
    const wheel = (event: WheelEvent) => {
      event.preventDefault();
      step(-Math.sign(event.deltaY));
    };
    return html`<div
        class="viewer-stage"
        tabindex="-1"
        @wheel=${{ handleEvent: wheel, passive: false }}
        @pointerdown=${this.#press}
        @pointermove=${this.#move}
        @lostpointercapture=${this.#release}
      >
        <img
          src=${this.source}
          alt=${this.name}
          draggable="false"
          referrerpolicy="no-referrer"
          style=${styleMap(placed)}
        />
      </div>
      <footer>
        ${iconButton(icon('minus'), 'wz_chat.zoomOut', () => step(-1), { isDisabled: level <= zoom.min })}
        <input
          type="range"
          min=${zoom.min}
          max=${zoom.max}
          step=${zoom.step}
          aria-label=${t('wz_chat.zoom')}
          aria-valuetext="${level}%"
          .value=${live(String(level))}
          @input=${({ target }: Event) => (this.level = (target as HTMLInputElement).valueAsNumber)}
        />
        ${iconButton(icon('plus'), 'wz_chat.zoomIn', () => step(1), { isDisabled: level >= zoom.max })}
        <output>${level}%</output>
      </footer>`;
  }

  get #distance(): number {
    const [a, b] = this.#pointers.values();
    return Math.hypot(a!.x - b!.x, a!.y - b!.y);
  }

  #press = ({ pointerId, x, y, button, currentTarget }: PointerEvent): void => {
    if (button !== 0) return;
    (currentTarget as Element).setPointerCapture(pointerId);
    this.#pointers.set(pointerId, { x, y });
    if (this.#pointers.size === 2) this.#pinch = { level: this.level, distance: this.#distance };
  };

  #move = ({ pointerId, x, y }: PointerEvent): void => {
    const before = this.#pointers.get(pointerId);
    if (!before) return;
    this.#pointers.set(pointerId, { x, y });
    if (this.#pinch) this.level = pinched(this.#pinch.level, this.#distance - this.#pinch.distance);
    else this.shift = { x: this.shift.x + x - before.x, y: this.shift.y + y - before.y };
  };

  #release = ({ pointerId }: PointerEvent): void => {
    this.#pointers.delete(pointerId);
    this.#pinch = undefined;
  };
}

define('vx-zoomed-picture', ZoomedPicture);
