import { addSpinner } from '../../core/dom/spinners.ts';
import { button } from '../../widgets/button.ts';

/** In ms. */
const BUSY_TIME = 10_000;

/** Starts a meeting. It then rests for a while, whatever comes of it: the models tell of failures. */
export class StartButton {
  readonly button: button;
  private readonly label: string;
  private readonly isReady: () => boolean;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(container: HTMLElement, label: string, isReady: () => boolean, start: () => unknown) {
    this.label = label;
    this.isReady = isReady;
    const press = () => {
      this.rest();
      start();
    };
    this.button = new button(label, null, container, press, true);
    this.button.wrapper.ariaLabel = label;
  }

  update(): void {
    this.button.enable(!this.timer && this.isReady());
  }

  private rest(): void {
    this.timer = setTimeout(() => this.wake(), BUSY_TIME);
    this.button.set('');
    addSpinner(this.button.content);
    this.update();
  }

  wake(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.button.set(this.label);
    this.update();
  }
}
