import type { Page } from '../../application/screens.ts';
import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import type { View } from '../../core/view/view.ts';
import { button } from '../../widgets/button.ts';
import type { ContextAction } from '../../widgets/menus/context-menu.ts';
import { PageActions } from './page-actions.ts';

interface ListButtonsOptions {
  add(): void;
  /** Starts the delete mode. */
  edit(): void;
  mayAdd?(): boolean;
  mayEdit(): boolean;
}

/** New and Edit below a list, and the same in its header's menu. */
export class ListButtons {
  private readonly options: ListButtonsOptions;
  private readonly edit: button;
  private readonly menu: PageActions;

  constructor(view: View, place: HTMLElement, options: ListButtonsOptions) {
    this.options = options;
    new button(Locale.S.New, 'add', place, () => options.add(), true);
    this.edit = new button(Locale.S.Edit, null, place, () => options.edit());
    this.menu = new PageActions(view, { actions: () => this.actions() });
  }

  /** Puts the buttons' functions into the header's menu. A tab has that only while it shows. */
  offer(isShown: boolean): void {
    if (isShown) this.menu.show();
    else this.menu.hide();
  }

  update(): void {
    this.edit.enable(this.options.mayEdit());
    this.menu.update();
  }

  private actions(): ContextAction[] {
    const { add, edit, mayAdd, mayEdit } = this.options;
    const adding: ContextAction = {
      label: Locale.S.New,
      icon: 'add',
      disabled: mayAdd?.() === false,
      fn: add,
    };
    return mayEdit() ? [adding, { label: Locale.S.Delete, icon: 'delete', fn: edit }] : [adding];
  }
}

/**
 * Opens an editor. Beside Manage Status it takes the place of another one; in the settings the list itself is on that
 * stack.
 */
export function openEditor(page: Page): void {
  const flushSubPageStack = kivo.app.pages.currentPage === 'manageStatus';
  // In the settings, the section stays marked.
  const options = { maintainOriginHighlighting: true };
  send('showSubPage', { ...page, flushSubPageStack, options });
}
