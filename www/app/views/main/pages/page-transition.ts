import { enableUserInput } from '../../../core/input/user-input.ts';
import { post, send } from '../../../core/bus.ts';
import { Deferred } from '../../../core/deferred.ts';
import { kivo } from '../../../core/kivo.ts';
import { easeIntoPlaceX } from '../../../core/dom/transitions.ts';
import type { View } from '../../../core/view/view.ts';

const PAGE_TRANSFORM_IN = 'translate3d(100%, 0px, 0px)';
const PAGE_TRANSFORM_OUT = 'translate3d(0px, 0px, 0px)';

/** In ms: a slide, and the timeout if the browser doesn't report its end. */
const SLIDE = 500;
const BACKSTOP = 600;

/** A page's element, which tells when the page has arrived. */
export interface PageElement extends HTMLElement {
  kivoTransitionInFinished?: boolean;
}

let moving = 0;

/** Switches input off while something moves. Call the result when it has stopped. */
export function holdInput(): () => void {
  if (moving++ === 0) enableUserInput(false);
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    if (--moving === 0) enableUserInput(true);
  };
}

/** Moves the page along the window, and calls back once. */
export function slide(page: HTMLElement, x: number, done: () => void): void {
  let isOver = false;
  const finish = () => {
    if (isOver) return;
    isOver = true;
    clearTimeout(backstop);
    done();
  };
  const backstop = setTimeout(finish, BACKSTOP);
  easeIntoPlaceX(page, x, finish, SLIDE);
}

/** Slides a page in, or out. Its view hears of the arrival. */
export class PageTransition {
  private readonly page: PageElement;
  private readonly view: View | undefined;
  /** Called at the transition's end, with what it has to settle. */
  private readonly onEnd: ((settled: Deferred) => void) | undefined;
  private readonly isOut: boolean;
  private isPlaced = false;
  private isDone = false;
  private release = () => {};

  constructor(page: PageElement, view?: View, onEnd?: (settled: Deferred) => void, isOut = false) {
    this.page = page;
    this.view = view;
    this.onEnd = onEnd;
    this.isOut = isOut;
  }

  /** Puts the page where it starts. */
  init(): void {
    this.isPlaced = true;
    this.page.style.transform = this.isOut ? PAGE_TRANSFORM_OUT : PAGE_TRANSFORM_IN;
  }

  start(): void {
    this.release = holdInput();
    if (!this.isPlaced) this.init();
    setTimeout(() => {
      if (!this.isDone) slide(this.page, this.isOut ? kivo.v.w : 0, () => this.done());
    }, 0);
  }

  run(): void {
    this.init();
    this.start();
  }

  /** Ends the transition, also in the middle of its slide. */
  done(): void {
    if (this.isDone) return;
    this.isDone = true;
    if (this.onEnd) this.tellEnd(this.onEnd);
    else rest(this.page);
    this.release();
    if (this.isOut) return;
    Object.assign(this.page.style, { transition: '', transform: '' });
    post('setBackButton');
    this.view?.sendMessage({ name: 'add' });
    send('nativeUiChange');
    send('showSubPageComplete');
  }

  private tellEnd(onEnd: (settled: Deferred) => void): void {
    const settled = new Deferred();
    void settled.promise.then(() => rest(this.page));
    onEnd(settled);
  }
}

function rest(page: PageElement): void {
  page.style.boxShadow = 'none';
  page.kivoTransitionInFinished = true;
}
