import { render } from 'lit';
import { NextFrame } from '../helpers/frame.ts';
import { translations } from '../services/texts.ts';
import { themeService } from '../services/theme.ts';
import { showTooltips } from './tooltip.ts';

/** The base of components that draw one template, in the language and theme of the rest of the library. */
export abstract class DrawnComponent {
  protected readonly host: HTMLElement;
  #life = new AbortController();
  readonly signal = this.#life.signal;
  #frame = new NextFrame(() => this.draw());

  constructor(host: HTMLElement) {
    this.host = host;
  }

  /** The template. It has one outer element, which stays the same. */
  protected abstract layout(): unknown;

  started(): void {
    translations.onChange(() => this.redraw(), this.signal);
    void translations.use();
    this.draw();
    const root = this.host.firstElementChild as HTMLElement;
    themeService.apply(root, this.signal);
    showTooltips(root, this.signal);
  }

  redraw(): void {
    this.#frame.request();
  }

  draw(): void {
    this.#frame.cancel();
    if (!this.signal.aborted) render(this.layout(), this.host);
  }

  destroyed(): void {
    this.#life.abort();
  }
}
