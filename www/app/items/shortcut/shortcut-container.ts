import { addClass, createDiv } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { reportException } from '../../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { shortText } from '../../core/text/long-text.ts';
import type { PresenceRecord } from '../../presence/record.ts';
import { CustomContextMenu } from '../../widgets/menus/context-menu.ts';
import { QuickLaunch, type QuickLaunchSettings } from '../../widgets/quick-launch.ts';
import type { BaseContentInterface } from '../base.ts';
import { showInitials, showPicture } from '../containers/picture.ts';
import { imageBlock } from '../person/image-block.ts';
import type { ItemOptions, Person, PresenceEvent, SelectInfo } from '../records.ts';
import { DavavaNodes } from './davava-nodes.ts';

/** A tile of the home page: a round picture, and two lines below it. */
export class ShortcutContainer {
  readonly content: BaseContentInterface;
  readonly options: ItemOptions;
  container!: HTMLElement;
  quicklaunch: QuickLaunch | undefined;

  private circlesCont!: HTMLElement;
  private firstLinePrimary!: HTMLElement;
  private secondLinePrimary!: HTMLElement;
  private ImageBlock: imageBlock | undefined;
  private contextMenu: CustomContextMenu | undefined;

  constructor(content: BaseContentInterface, options: ItemOptions = {}) {
    this.content = content;
    this.options = options;
  }

  createUI(element: HTMLElement): void {
    this.container = element;
    addClass(element, 'contact-el-full-width-wrapper no-hover');
    this.circlesCont = createDiv(element, `menu-circles-wrapper ${this.content.getContainerClasses() ?? ''}`);
    // Screen readers pass the picture over: the name below says the same.
    this.circlesCont.ariaHidden = 'true';
    this.firstLinePrimary = createDiv(element, 'first-line-primary width-constrained-1-h');
    this.firstLinePrimary.dir = 'auto';
    this.secondLinePrimary = createDiv(element, 'second-line-primary informative-text width-constrained-1-h');
    this.setInformation();
    this.createImageBlock();
    if (!IS_DESKTOP_CLIENT) return;
    handleEvent(this.circlesCont, 'contextmenu', (event) => this.openContextMenu(event));
    handleEvent(
      element,
      'pointerenter',
      ({ pointerType }) => pointerType !== 'touch' && this.openQuickLaunch(),
    );
  }

  setInformation(): void {
    const { content } = this;
    const name = content.getFirstLinePrimaryContent(true) ?? '';
    // A tile has no room for somebody's job.
    const job = `, ${(content.contact as Person | null)?.title}`;
    this.updateName(name.endsWith(job) ? name.slice(0, -job.length) : name);
    const second = content.hasShortcutFirstLineContent() && content.getFirstLineSecondaryContent();
    this.secondLinePrimary.textContent = shortText(second || '');
  }

  updateName(name: string): void {
    this.firstLinePrimary.textContent = shortText(name);
  }

  updateContent(record: unknown): void {
    this.content.updateContent(record);
    this.setInformation();
  }

  private createImageBlock(): void {
    const content = this.content as BaseContentInterface & { binderId?: string };
    if (content.getIsStream() && content.type !== 'FERRUN_STREAM') {
      new DavavaNodes('SHORTCUT', 'STREAM', this.circlesCont, content.binderId ?? '');
      return;
    }
    const block = new imageBlock(this.circlesCont, {
      requiresStatusBlock: Boolean(content.requiresStatusBlock()),
    });
    this.ImageBlock = block;
    block.addImageClass(content.getImageClass() ?? '');
    showInitials(block, content);
    showPicture(block, content).catch(reportException);
    this.showPresence(content.getPresence());
  }

  private showPresence(presence: PresenceRecord | null): void {
    if (presence) this.ImageBlock?.setPresStatus(presence.notification);
  }

  updatePresence(event: PresenceEvent): void {
    this.quicklaunch?.update();
    this.setInformation();
    this.showPresence(event.vorlpresence);
  }

  /** Opens the item's menu. Beside the picture, the bar around the tiles opens its own. */
  openContextMenu(event: MouseEvent): void {
    const { content, options } = this;
    if (options.inEditMode?.()) return;
    const info = { disabled: options.shortcutEditable === false };
    const communication = content.getCommunicationActionFunctions({ ...info });
    if (!communication?.length) return;
    event.preventDefault();
    event.stopPropagation();
    this.contextMenu ??= new CustomContextMenu();
    this.contextMenu.setUpContextMenu(
      communication,
      content.getContextualActionFunctions(info) ?? [],
      'Shortcut',
    );
    this.contextMenu.show(event);
  }

  /** Opens the item. On phones a tap shows the round buttons first, as a finger can't rest on a tile. */
  onSelect(info: SelectInfo = {}): void {
    if (IS_DESKTOP_CLIENT || !this.openQuickLaunch()) this.content.selectHandler(info);
  }

  /** Shows the tile's round buttons. False when it has none. */
  openQuickLaunch(): boolean {
    const { content, options } = this;
    if (!content.requiresQuicklaunch()) return false;
    const buttons = content.getQuicklaunchMenuOptions()?.filter((option) => option !== null) ?? [];
    if (buttons.length === 0) return false;
    if (this.quicklaunch || !options.shortcutContainer || (options.inEditMode?.() ?? true)) return true;
    const ring = new QuickLaunch(options.shortcutContainer, this.container, buttons, {
      overlayPos: this.getQuickLaunchPosition(options.shortcutContainer),
      listType: 'shortcut',
      contact: content,
      smallButtons: IS_DESKTOP_CLIENT,
      onClose: () => (this.quicklaunch = undefined),
    });
    this.quicklaunch = ring;
    return true;
  }

  /** The round buttons lie below the name, where a click that is meant for the tile makes no call. */
  private getQuickLaunchPosition(bar: HTMLElement): QuickLaunchSettings['overlayPos'] {
    const area = bar.getBoundingClientRect();
    const { left, width, bottom } = this.firstLinePrimary.getBoundingClientRect();
    return { top: bottom - area.top, '--centre': left + width / 2 - area.left };
  }
}
