import { post } from '../../core/bus.ts';
import { build } from '../../core/build.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { direction, type Gesture, type GestureEvent } from '../../core/input/gestures.ts';
import { kivo } from '../../core/kivo.ts';
import { easeIntoPlaceX, setTranslateX } from '../../core/dom/transitions.ts';

export interface SliderPage {
  container: HTMLElement;
}

/** How far into the window a drag must go to turn the page. */
const TURN_PART = 1 / 4;
const DURATION_MS = 500;
/** These web views need a moment to lay out the new page before it can move smoothly. */
const LAYOUT_MS = build.android || build.win10 ? 200 : 0;

/** Shows one page of several; sideways drags and `setPage` bring the others. */
export class PageSlider {
  static readonly LEFT = 0;
  static readonly RIGHT = 1;

  readonly container: HTMLElement;
  pageCount = 0;
  pageIdx = 0;
  lastIdx = 0;
  pageCb: ((index: number) => SliderPage) | undefined;
  paused = false;
  /** Sent with the message about each turn, to tell sliders apart. */
  tag = '';
  transitionDuration = DURATION_MS;
  inTransition = false;
  onDragStart: ((event: GestureEvent, side: number) => void) | undefined;
  onDragEnd: (() => void) | undefined;

  /** The page that a drag brings in, if there is one: the next (1) or the one before (-1). */
  private dragging: { way: 1 | -1; target: SliderPage | undefined; width: number } | undefined;
  private slid = Promise.resolve();
  private pagesProhibitingPagingLeft: readonly number[] = [];
  private pagesProhibitingPagingRight: readonly number[] = [];
  private isStarted = false;

  constructor(container?: HTMLElement | null) {
    this.container = container ?? document.body;
  }

  setPages(count: number, index: number, pageCb: (index: number) => SliderPage): void {
    this.pageCount = count;
    this.pageIdx = index;
    this.pageCb = pageCb;
    for (let at = 0; at < count; at++) {
      const { container } = pageCb(at);
      setTranslateX(container, null);
      show(container, at === index);
    }
  }

  currentView(): SliderPage | undefined {
    return this.pageAt(this.pageIdx);
  }

  private pageAt(index: number): SliderPage | undefined {
    return index >= 0 && index < this.pageCount ? this.pageCb?.(index) : undefined;
  }

  /** Begins to listen: from now on the pages follow the finger. */
  start(): void {
    if (this.isStarted) return;
    this.isStarted = true;
    const on = (
      name: 'dragxstart' | 'drag' | 'dragend',
      handler: (gesture: Gesture, event: GestureEvent) => void,
    ) => {
      handleEvent(this.container, name, (event) => {
        if (event.gesture) handler(event.gesture, event as GestureEvent);
      });
    };
    on('dragxstart', (gesture, event) => this.onStart(gesture, event));
    on('drag', (gesture, event) => this.onDrag(gesture, event));
    on('dragend', (gesture) => this.onEnd(gesture));
  }

  pause(): void {
    this.paused = true;
  }

  resume(): void {
    this.paused = false;
  }

  setPagesProhibitingPagingLeft(pages?: readonly number[] | null): void {
    this.pagesProhibitingPagingLeft = pages ?? [];
  }

  setPagesProhibitingPagingRight(pages?: readonly number[] | null): void {
    this.pagesProhibitingPagingRight = pages ?? [];
  }

  private mayGo(way: 1 | -1): boolean {
    const prohibiting = way === 1 ? this.pagesProhibitingPagingRight : this.pagesProhibitingPagingLeft;
    return !prohibiting.includes(this.pageIdx);
  }

  private onStart(gesture: Gesture, event: GestureEvent): void {
    const isSideways = gesture.direction === direction.left || gesture.direction === direction.right;
    if (this.paused || !isSideways || !this.mayGo(wayOf(gesture))) return;
    this.startDrag(gesture, event);
  }

  private startDrag(gesture: Gesture, event: GestureEvent): void {
    const way = wayOf(gesture);
    this.onDragStart?.(event, way === 1 ? PageSlider.RIGHT : PageSlider.LEFT);
    this.dragging = { way, target: this.pageAt(this.pageIdx + way), width: kivo.v.w };
    this.follow(gesture);
  }

  private follow(gesture: Gesture): void {
    const { way, target, width } = this.dragging!;
    if (!target) return;
    gesture.preventDefault();
    setTranslateX(this.currentView()!.container, gesture.deltaX);
    setTranslateX(target.container, way * width + gesture.deltaX);
    show(target.container, true);
  }

  private onDrag(gesture: Gesture, event: GestureEvent): void {
    if (!this.dragging || !this.mayGo(wayOf(gesture))) return;
    if (wayOf(gesture) === this.dragging.way) {
      this.follow(gesture);
      return;
    }
    if (this.dragging.target) show(this.dragging.target.container, false);
    setTranslateX(this.currentView()!.container, null);
    this.startDrag(gesture, event);
  }

  private onEnd(gesture: Gesture): void {
    const { dragging } = this;
    const view = this.currentView();
    this.dragging = undefined;
    if (!dragging?.target || !view) {
      this.onDragEnd?.();
      return;
    }
    const { way, target, width } = dragging;
    const turns = Math.abs(gesture.deltaX) > TURN_PART * width;
    const [leaving, arriving] = turns ? [view, target] : [target, view];
    gesture.preventDefault();
    kivo.app.enableUserInput(false);
    easeIntoPlaceX(leaving.container, turns ? -way * width : way * width, undefined, this.transitionDuration);
    easeIntoPlaceX(
      arriving.container,
      0,
      () => {
        show(leaving.container, false);
        settle(arriving.container);
        if (turns) this.turnedTo(this.pageIdx + way);
        kivo.app.enableUserInput(true);
        this.onDragEnd?.();
      },
      this.transitionDuration,
    );
  }

  private turnedTo(index: number): void {
    this.lastIdx = this.pageIdx;
    this.pageIdx = index;
    this.sendPageChangeNotification();
  }

  /** Slides to the next page or the one before, where there is one. */
  step(forward: boolean, done?: () => void, duration?: number): void {
    this.afterSlide(() => this.setPage(this.pageIdx + (forward ? 1 : -1), done, duration));
  }

  /** Slides straight to a page. */
  setPage(index: number, done?: () => void, duration = this.transitionDuration): void {
    this.afterSlide(() => {
      const [view, target] = [this.currentView(), this.pageAt(index)];
      if (!view || !target) return;
      if (index === this.pageIdx) {
        done?.();
        return;
      }
      this.slid = this.turnTo(index, target, view, duration);
      void this.slid.then(done);
    });
  }

  /** Waits for a page that is still moving: only one moves at a time. */
  private afterSlide(next: () => void): void {
    if (this.inTransition) void this.slid.then(next);
    else next();
  }

  private turnTo(index: number, target: SliderPage, view: SliderPage, duration: number): Promise<void> {
    this.inTransition = true;
    return new Promise((resolve) => {
      const onEnd = () => {
        this.inTransition = false;
        this.turnedTo(index);
        resolve();
      };
      this.slideToPage(target, view, index > this.pageIdx, onEnd, duration);
    });
  }

  slideToPage(
    incoming: SliderPage,
    outgoing: SliderPage,
    forward: boolean,
    done?: () => void,
    duration = DURATION_MS,
  ): void {
    kivo.app.enableUserInput(false);
    const time = Math.max(0, duration);
    const distance = forward ? kivo.v.w : -kivo.v.w;
    setTranslateX(incoming.container, distance);
    show(incoming.container, true);
    const onEnd = () => {
      show(outgoing.container, false);
      settle(incoming.container);
      kivo.app.enableUserInput(true);
      done?.();
    };
    setTimeout(() => {
      easeIntoPlaceX(outgoing.container, -distance, undefined, time);
      easeIntoPlaceX(incoming.container, 0, onEnd, time);
    }, LAYOUT_MS);
  }

  /** Tells the app of the turn. Owners may replace this function. */
  sendPageChangeNotification(): void {
    const { tag, pageIdx: idx, lastIdx } = this;
    post('didchangepage', { tag, idx, lastIdx });
  }
}

/** Dragging to the left brings the next page. */
function wayOf({ deltaX }: Gesture): 1 | -1 {
  return deltaX < 0 ? 1 : -1;
}

function show(container: HTMLElement, shown: boolean): void {
  container.hidden = !shown;
}

/** Removes the transform. With one left, the browser would keep the page on a layer of its own, with softer text. */
function settle(container: HTMLElement): void {
  setTranslateX(container, null);
}
