import { toggleMenu } from '../../core/view/layout.ts';
import { on, send } from '../../core/bus.ts';
import { ce, createDiv, hasClass } from '../../core/dom/elements.ts';
import { handleClick } from '../../core/dom/events.ts';
import { Locale } from '../../core/locale.ts';
import { ViewUtils } from '../../core/view/view-utils.ts';
import { icon } from '../../widgets/icon.ts';
import { Tooltip } from '../../widgets/notices/tooltip.ts';
import type { DrawerEntry, PageMessage } from './entries.ts';
import { Menu } from './menu.ts';

const isExpanded = () => hasClass(ViewUtils.mainDiv, 'expanded-menu');

/** Stands at the side of a desktop's window: icons, or icons and texts. */
export class LeftMenu extends Menu {
  private readonly expand: HTMLElement;
  private readonly tooltips = new WeakMap<Element, Tooltip>();

  constructor(background: HTMLElement, signal: AbortSignal) {
    const brand = createDiv(background, 'menu-brand');
    const logo = ce('img', 'nav-menu-logo', '', brand);
    logo.src = 'resources/images/dravix.svg';
    logo.alt = 'Dravix';
    createDiv(brand, 'menu-logo-name', 'Dravix');
    super(createDiv(background, 'menu-container touch-scrolling'), 'left-menu');

    this.expand = ce('button', 'expand-menu', '', background);
    this.expand.append(ce('span', icon('chevron-right')));
    handleClick(this.expand, () => toggleMenu());
    on('resize', () => this.labelButton(), signal);
    this.labelButton();
  }

  private labelButton(): void {
    const { CollapseMenu, ExpandMenu } = Locale.S;
    this.expand.ariaLabel = isExpanded() ? CollapseMenu : ExpandMenu;
  }

  protected override labelOf({ text }: DrawerEntry): string {
    return text;
  }

  /** Ends a search as well. */
  protected override requestOf(message: PageMessage): PageMessage {
    send('hideMobileSearch');
    return { ...message, leftMenuClick: true };
  }

  /** Gives each entry a tooltip, which shows while the menu is closed. An open one has the texts itself. */
  protected override afterDrawing(entries: readonly DrawerEntry[]): void {
    for (const [index, { text }] of entries.entries()) {
      const row = this.list.children[index]!;
      const tooltip = this.tooltips.get(row);
      if (tooltip) tooltip.setText(text);
      else this.tooltips.set(row, new Tooltip(row as HTMLElement, text, 'right', isExpanded));
    }
  }
}
