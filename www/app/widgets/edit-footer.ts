import { build } from '../core/build.ts';
import { addClass, createDiv, px, removeClass } from '../core/dom/elements.ts';
import { kivo } from '../core/kivo.ts';
import { METRICS } from '../core/view/metrics.ts';
import { easeIntoPlaceY, setTranslateY } from '../core/dom/transitions.ts';

const SLIDE_MS = 300;
const TALL_IOS = 65;

/** A bar that slides in over the foot of its frame, and then takes its place there. */
export class EditFooter {
  readonly element: HTMLElement;
  /** Whether the bar is to be shown. It may still be on its way. */
  private isWanted = false;

  constructor(container: Node) {
    this.element = createDiv(createDiv(container, 'vfluid-hf'), 'edit-controls');
    this.element.style.minHeight = px(heightOfFoot());
  }

  show(keepOffset = false): void {
    this.isWanted = true;
    if (this.element.matches('.moving, .activated')) return;
    addClass(this.element, 'moving');
    this.slide(-this.element.offsetHeight, () => {
      addClass(this.element, 'activated');
      if (!keepOffset) setTranslateY(this.element, null);
      if (!this.isWanted) this.hide();
    });
  }

  hide(): void {
    this.isWanted = false;
    if (!this.element.matches('.activated')) return;
    const height = this.element.offsetHeight;
    removeClass(this.element, 'activated');
    addClass(this.element, 'moving');
    setTranslateY(this.element, -height);
    this.slide(0, () => {
      setTranslateY(this.element, null);
      if (this.isWanted) this.show();
    });
  }

  /** Moves the bar. No input is taken meanwhile. */
  private slide(offset: number, done: () => void): void {
    kivo.app.enableUserInput(false);
    const onEnd = () => {
      removeClass(this.element, 'moving');
      kivo.app.enableUserInput(true);
      done();
    };
    easeIntoPlaceY(this.element, offset, onEnd, SLIDE_MS);
  }
}

/** The height of the frame's foot, which this bar covers. */
function heightOfFoot(): number {
  return build.ios && kivo.v.h > 800 ? TALL_IOS : (METRICS.modeDefault.footerH ?? 0);
}
