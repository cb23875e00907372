import { ce, createDiv, setClass } from '../core/dom/elements.ts';
import { handleEvent } from '../core/dom/events.ts';

/** How far something has come. With `onSeek`, its dot can be dragged or moved by the arrow keys. */
export class ProgressBar {
  readonly wrapper: HTMLElement;
  readonly bar: HTMLElement;
  readonly playprogress: HTMLElement;
  readonly dot: HTMLElement;
  dragInProgress = false;

  /** Lies unseen over the bar, for fingers, keys and screen readers; give it an `ariaLabel`. */
  readonly slider: HTMLInputElement | undefined;

  constructor(container: Node, cssClass = '', onSeek?: (fraction: number) => void) {
    this.wrapper = createDiv(container, 'progress-cont');
    this.bar = createDiv(this.wrapper, `progress-bar ${cssClass}`.trim());
    this.playprogress = createDiv(this.bar, 'play-progress');
    this.dot = createDiv(this.bar, 'progress-dot');
    createDiv(this.dot, 'progress-dot-inner');
    if (onSeek) this.slider = this.addSlider(onSeek);
    else this.bar.role = 'progressbar';
    this.set(0);
  }

  private addSlider(onSeek: (fraction: number) => void): HTMLInputElement {
    const slider = ce('input', 'progress-slider', '', this.wrapper);
    Object.assign(slider, { type: 'range', min: '0', max: '1', step: 'any' });
    handleEvent(slider, 'input', () => {
      this.dragInProgress = true;
      this.set(slider.valueAsNumber, true);
    });
    handleEvent(slider, 'change', () => {
      this.dragInProgress = false;
      onSeek(slider.valueAsNumber);
    });
    // A drag that ends where it began changes nothing.
    for (const name of ['pointerup', 'pointercancel'] as const) {
      handleEvent(slider, name, () => (this.dragInProgress = false));
    }
    // A drag of the dot must not move the page or the row around the bar.
    for (const name of ['dragxstart', 'dragstart', 'drag'] as const) {
      handleEvent(slider, name, (event) => event.stopPropagation());
    }
    return slider;
  }

  /** Shows a fraction from 0 to 1. While the dot is dragged, only the drag moves it. */
  set(fraction: number, fromDrag = false): void {
    if (this.dragInProgress && !fromDrag) return;
    const done = Math.min(100, 100 * fraction);
    this.dot.style.left = `${done}%`;
    this.playprogress.style.width = `${done}%`;
    if (this.slider && !fromDrag) this.slider.valueAsNumber = fraction;
    if (!this.slider) this.bar.ariaValueNow = String(Math.round(done));
  }

  showSlider(): void {
    this.setSlider(true);
  }

  hideSlider(): void {
    this.setSlider(false);
  }

  private setSlider(shown: boolean): void {
    setClass(this.dot, 'hidden', !shown);
    if (this.slider) this.slider.disabled = !shown;
  }
}
