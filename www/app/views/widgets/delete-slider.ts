import { Messenger } from '../../core/bus.ts';
import { build } from '../../core/build.ts';
import { addClass, ce, createDiv, hasClass, px, removeClass, setClass } from '../../core/elements.ts';
import { handleClick } from '../../core/events.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { METRICS } from '../../core/metrics.ts';
import { easeIntoPlaceY, runTransitionWithTimeout, setTranslateY } from '../../core/transitions.ts';
import { buttonTable } from './button.ts';
import type { Chooser } from './chooser.ts';
import { icon } from './icon.ts';
import { nameBy } from './layers.ts';
import { installListKeys } from './list-keys.ts';

const SLIDE_MS = 300;
const TALL_IOS_FOOTER = 65;

/** Anything whose use can be forbidden for a while, such as the button that began the editing. */
interface Enabled {
  enable(enabled: boolean): void;
}

/** Whether the row may go: at once, or once the promise resolves. */
type Gate<Item> = (item: Item, row: HTMLElement, box: HTMLElement) => unknown;

/** What the marks stand beside, and how. */
interface Marks<Item> {
  chooser: Chooser<Item>;
  itemHeight: number;
  borderHeight: number;
  boxSizing: boolean;
  gate: Gate<Item> | undefined;
  softDelete: boolean;
  canDelete: ((item: Item) => boolean) | undefined;
}

/** The edit mode of a list: a column of delete marks beside its rows, and a footer to finish with. */
export class DeleteSlider<Item = any> {
  /** The column. */
  readonly element: HTMLElement;
  active = false;
  /** Slides in over the foot of its frame. */
  footer: HTMLElement | undefined;

  /** What was asked for last, while the footer may still be on its way. */
  private isFooterWanted = false;
  private marks: Marks<Item> | undefined;
  private deleted: { item: Item; index: number; row: HTMLElement }[] = [];

  constructor(element: HTMLElement) {
    this.element = element;
    element.role ??= 'group';
    installListKeys(element);
  }

  /** Tells whether the user meant it. */
  addFooter(container: Node, onFinish: (done: boolean) => void, doneOnly = false): void {
    this.footer = createDiv(createDiv(container, 'vfluid-hf'), 'edit-controls');
    this.footer.style.height = px(footerHeight());
    const buttons = new buttonTable(doneOnly ? 1 : 2, this.footer, false, true);
    if (!doneOnly) buttons.addButton(Locale.S.Cancel, null, () => onFinish(false));
    buttons.addButton(Locale.S.Done, null, () => onFinish(true), undefined, true);
  }

  /**
   * Puts a mark beside each row while the list is edited. With soft deletion the rows are only hidden, and the next filling shows them
   * again. Rows that fail the test get a gap.
   */
  fill(
    chooser: Chooser<Item>,
    itemHeight: number,
    borderHeight: number,
    boxSizing: boolean,
    gate?: Gate<Item>,
    softDelete = false,
    canDelete?: (item: Item) => boolean,
  ): void {
    this.marks = { chooser, itemHeight, borderHeight, boxSizing, gate, softDelete, canDelete };
    this.refill();
  }

  refill(): void {
    for (const { row } of this.deleted) removeClass(row, 'slide-deleted');
    this.deleted = [];
    this.drawMarks();
  }

  /** Long lists are seldom edited: they have marks only then. */
  private drawMarks(): void {
    const column = document.createDocumentFragment();
    if (this.active && this.marks) {
      const { chooser, itemHeight, borderHeight, boxSizing, canDelete } = this.marks;
      for (const [index, item] of chooser.list.entries()) {
        const row = chooser.elements[index]!;
        const box =
          canDelete?.(item) === false ? createDiv(column) : this.addMark(column, item, row, this.marks);
        box.style.height = px(itemHeight);
        setClass(box, 'slide-delete-box-sizing', boxSizing);
        box.style[boxSizing ? 'borderBottomWidth' : 'marginBottom'] = px(borderHeight);
        setClass(box, 'slide-deleted', hasClass(row, 'slide-deleted'));
      }
    }
    this.element.replaceChildren(column);
  }

  private addMark(column: Node, item: Item, row: HTMLElement, marks: Marks<Item>): HTMLElement {
    const box = ce('button', 'slide-delete-box', '', column);
    box.type = 'button';
    box.tabIndex = -1;
    box.ariaLabel = Locale.S.Delete;
    nameBy(box, box, row);
    ce('span', icon('delete'), '', box);
    const { gate } = marks;
    let isTaken = false;
    handleClick(box, async () => {
      if (isTaken) return;
      isTaken = true;
      isTaken = !gate || (await agrees(() => gate(item, row, box)));
      if (isTaken) this.delete(item, row, box, marks);
    });
    return box;
  }

  private delete(item: Item, row: HTMLElement, box: HTMLElement, { chooser, softDelete }: Marks<Item>): void {
    this.deleted.push({ item, row, index: chooser.list.indexOf(item) });
    Messenger.sendBroadcastMessage({ name: 'deleteDependentSubpage', item });
    if (box === document.activeElement) (box.nextElementSibling as HTMLElement | null)?.focus();
    collapse(box, () => {
      if (!softDelete) box.remove();
    });
    collapse(row, () => {
      const index = softDelete ? -1 : chooser.list.indexOf(item);
      if (index >= 0) chooser.splice(index, 1);
    });
  }

  deletedItems(): Item[] {
    return this.deleted.map(({ item }) => item);
  }

  /** Where they were in the list, in its order. */
  deletedIndices(): number[] {
    return this.deleted.map(({ index }) => index).sort((a, b) => a - b);
  }

  /** The button rests while the list is edited. */
  setActive(active: boolean, editButton?: Enabled | null, keepFooterOffset = false): void {
    if (active === this.active) return;
    this.active = active;
    editButton?.enable(!active);
    setClass(this.element, 'activated', active);
    if (active) {
      this.drawMarks();
      this.showFooter(keepFooterOffset);
    } else {
      this.hideFooter();
    }
  }

  showFooter(keepOffset = false): void {
    this.isFooterWanted = true;
    if (this.footer?.matches('.moving, .activated')) return;
    this.slideFooter(-footerHeight(), (footer) => {
      addClass(footer, 'activated');
      if (!keepOffset) setTranslateY(footer, null);
      if (!this.isFooterWanted) this.hideFooter();
    });
  }

  hideFooter(): void {
    this.isFooterWanted = false;
    if (!this.footer?.matches('.activated')) return;
    removeClass(this.footer, 'activated');
    setTranslateY(this.footer, -footerHeight());
    this.slideFooter(0, (footer) => {
      setTranslateY(footer, null);
      if (this.isFooterWanted) this.showFooter();
    });
  }

  /** Nothing is pressed while it moves. */
  private slideFooter(offset: number, done: (footer: HTMLElement) => void): void {
    const { footer } = this;
    if (!footer) return;
    kivo.app.enableUserInput(false);
    addClass(footer, 'moving');
    const onEnd = () => {
      removeClass(footer, 'moving');
      kivo.app.enableUserInput(true);
      done(footer);
    };
    easeIntoPlaceY(footer, offset, onEnd, SLIDE_MS);
  }
}

/** As high as the bar that it covers. */
function footerHeight(): number {
  return build.ios && kivo.v.h > 800 ? TALL_IOS_FOOTER : (METRICS.modeDefault.footerH ?? 0);
}

/** The answer is true, or a promise, which says yes by resolving. */
async function agrees(ask: () => unknown): Promise<boolean> {
  try {
    const answer = ask();
    return answer === true || (answer instanceof Promise && (await answer, true));
  } catch {
    return false;
  }
}

function collapse(element: HTMLElement, done: () => void): void {
  const { height } = element.style;
  element.style.height = px(element.offsetHeight);
  addClass(element, 'slide-transition');
  void element.offsetHeight;
  runTransitionWithTimeout(
    element,
    () => {
      addClass(element, 'slide-transition-closed');
      element.style.height = '0';
    },
    () => {
      removeClass(element, 'slide-transition slide-transition-closed');
      addClass(element, 'slide-deleted');
      element.style.height = height;
      done();
    },
    SLIDE_MS,
  );
}
