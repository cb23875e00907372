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
  private readonly height = heightOfFoot();
  /** What was asked for last, while it may still be on its way. */
  private isWanted = false;

  constructor(container: Node) {
    this.element = createDiv(createDiv(container, 'vfluid-hf'), 'edit-controls');
    this.element.style.height = px(this.height);
  }

  show(keepOffset = false): void {
    this.isWanted = true;
    if (this.element.matches('.moving, .activated')) return;
    this.slide(-this.height, () => {
      addClass(this.element, 'activated');
      if (!keepOffset) setTranslateY(this.element, null);
      if (!this.isWanted) this.hide();
    });
  }

  hide(): void {
    this.isWanted = false;
    if (!this.element.matches('.activated')) return;
    removeClass(this.element, 'activated');
    setTranslateY(this.element, -this.height);
    this.slide(0, () => {
      setTranslateY(this.element, null);
      if (this.isWanted) this.show();
    });
  }

  /** Nothing is pressed while it moves. */
  private slide(offset: number, done: () => void): void {
    kivo.app.enableUserInput(false);
    addClass(this.element, 'moving');
    const onEnd = () => {
      removeClass(this.element, 'moving');
      kivo.app.enableUserInput(true);
      done();
    };
    easeIntoPlaceY(this.element, offset, onEnd, SLIDE_MS);
  }
}

/** As high as the bar that it covers. */
function heightOfFoot(): number {
  return build.ios && kivo.v.h > 800 ? TALL_IOS : (METRICS.modeDefault.footerH ?? 0);
}
