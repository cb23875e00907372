import { isEqual } from 'es-toolkit';
import { addClass, ce } from '../../../core/dom/elements.ts';
import type { ContactInformationContainer } from '../../../items/containers/contact-information-container.ts';
import { HEADING, type ContactInformationItem } from '../../../items/person/contact-information-content.ts';
import type { Person } from '../../../items/records.ts';
import { makeContent } from '../../../items/registry.ts';
import { Chooser } from '../../../widgets/dialogs/chooser.ts';

/** A card's lines under their headings, as one stop of the Tab key. */
export class DetailList {
  private readonly chooser: Chooser<ContactInformationItem>;
  private readonly lines = new WeakMap<HTMLElement, ContactInformationContainer>();
  private contact: Person | null = null;

  constructor(container: HTMLElement) {
    const list = ce('ul', 'vrl-li-content', '', container);
    list.role = 'list';
    this.chooser = new Chooser<ContactInformationItem>(list, []);
    this.chooser.alwaysSelect = true;
    this.chooser.itemRenderFunc = (row, item) => this.drawLine(row, item);
    // Selecting text is no click: the user wants to copy it.
    this.chooser.allowClick = () =>
      getSelection()?.isCollapsed !== false || !list.contains(getSelection()!.anchorNode);
    this.chooser.selectHandler = (index) => this.chooser.list[index]?.button?.action?.();
  }

  /** Shows the lines. Where they are the same as before, each keeps its element, and with it the user's place. */
  show(items: ContactInformationItem[], contact: Person | null): void {
    const { chooser } = this;
    const outline = (lines: ContactInformationItem[]) => lines.map(({ type, name }) => [type, name]);
    const isSame = isEqual(outline(items), outline(chooser.list));
    this.contact = contact;
    chooser.list = items;
    chooser.el.hidden = items.length === 0;
    if (!isSame) return chooser.fill();
    for (const [index, row] of chooser.elements.entries()) {
      const line = this.lines.get(row);
      if (!line) continue;
      Object.assign(line.content, { item: items[index], contact });
      line.updateHighlighting();
    }
  }

  private drawLine(row: HTMLElement, item: ContactInformationItem): void {
    if (item.type === HEADING) {
      addClass(row, 'vrl-li-head contact-header');
      row.removeAttribute('tabindex');
      ce('h3', '', item.name ?? '', row);
      return;
    }
    const line = makeContent({ item, contact: this.contact }, 'CONTACT_INFORMATION', 'CONTACT_INFORMATION');
    line?.createUI(row);
    if (line) this.lines.set(row, line);
  }
}
