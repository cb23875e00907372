import { PageSlider, type SliderPage } from '../../widgets/swiping/page-slider.ts';

const SLIDE_MS = 300;

/** Turns one page at a time. Of those asked for while a page moves, only the last one follows. */
export class Pager<Page extends SliderPage> {
  private readonly slider: PageSlider;
  private readonly pages: readonly Page[];
  private readonly onShown: (page: Page) => void;
  private wanted: number;
  private duration = SLIDE_MS;
  private waiting: (() => void)[] = [];

  constructor(container: HTMLElement, pages: readonly Page[], first: number, onShown: (page: Page) => void) {
    this.pages = pages;
    this.onShown = onShown;
    this.wanted = first;
    this.slider = new PageSlider(container);
    this.slider.setPages(pages.length, first, (index) => pages[index]!);
  }

  get current(): Page {
    return this.pages[this.wanted]!;
  }

  show(index: number, noTransition = false): void {
    if (index === this.wanted || !this.pages[index]) return;
    this.wanted = index;
    this.duration = noTransition ? 0 : SLIDE_MS;
    if (!this.slider.inTransition) this.turn();
  }

  /** Runs the action when no page moves any more. Until then, presses are ignored. */
  afterTurning(action: () => void): void {
    if (this.slider.inTransition) this.waiting.push(action);
    else action();
  }

  private turn(): void {
    const turned = () => {
      if (this.slider.pageIdx !== this.wanted) return this.turn();
      // With a transform, the element would stay a layer of its own.
      this.current.container.style.transform = '';
      this.onShown(this.current);
      for (const action of this.waiting.splice(0)) action();
    };
    this.slider.setPage(this.wanted, turned, this.duration);
  }
}
