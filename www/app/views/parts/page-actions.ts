import { kivo } from '../../core/kivo.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import type { View } from '../../core/view/view.ts';
import { CustomContextMenu, type ContextAction } from '../../widgets/menus/context-menu.ts';
import { handleContextTrigger } from '../../widgets/menus/context-trigger.ts';

interface PageActionsOptions {
  /** What the page offers now. */
  actions(): ContextAction[];
  /** The area whose context menu offers the same. */
  area?: HTMLElement;
  /** What the context menu offers instead. With nothing in it, the menu stays closed. */
  contextActions?(): ContextAction[];
}

/** What a page offers behind its header's "more" button and in its context menu. */
export class PageActions {
  private readonly view: View;
  private readonly actions: () => ContextAction[];
  /** What the header has been given; nothing while the page leaves it to others. */
  private shown: string | undefined;

  constructor(view: View, { actions, area, contextActions = actions }: PageActionsOptions) {
    this.view = view;
    this.actions = actions;
    if (!area) return;
    const menu = new CustomContextMenu();
    handleContextTrigger(area, (event) => {
      // On phones, a long press on a button is for the button.
      if (!IS_DESKTOP_CLIENT && (event.target as Element).closest('button')) return;
      const entries = contextActions();
      if (entries.length === 0) return;
      menu.setUpContextMenu(entries);
      menu.show(event);
    });
    view.signal.addEventListener('abort', () => menu.close());
  }

  /** Puts the actions into the view's own header, or else into that of the main page. */
  show(): void {
    this.send(this.actions(), false);
  }

  /** Follows a change while the actions are shown. A menu that is open stays open. */
  update(): void {
    if (this.shown === undefined) return;
    const actions = this.actions();
    if (describe(actions) !== this.shown) this.send(actions, true);
  }

  /** Leaves the header to another tab. */
  hide(): void {
    if (this.shown !== undefined) this.send([], false);
    this.shown = undefined;
  }

  private send(actions: ContextAction[], keepsMenu: boolean): void {
    if (this.view.signal.aborted) return;
    this.shown = describe(actions);
    const header = this.view.header ?? kivo.app.header;
    header?.sendMessage({ name: 'setContextMenuFunctions', moreFns: actions, keepsMenu });
  }
}

function describe(actions: readonly ContextAction[]): string {
  return actions.map(({ label, disabled }) => `${label}:${Boolean(disabled)}`).join();
}
