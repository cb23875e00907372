import { html } from 'lit/html.js';
import { ce, createDiv, setClass } from '../../core/dom/elements.ts';
import { handleEvent } from '../../core/dom/events.ts';
import { draw } from '../../core/draw.ts';
import { reportException } from '../../core/namespace.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { appendEmoticonText } from '../../core/text/chat-text.ts';
import { shortText } from '../../core/text/long-text.ts';
import { METRICS } from '../../core/view/metrics.ts';
import { isAdhocConfEnabled, isMeetingAppActivated, isTelephonyOnlyMode } from '../../server/user/rights.ts';
import { CustomContextMenu } from '../../widgets/menus/context-menu.ts';
import { answers, asOfNow, type BaseContentInterface } from '../base.ts';
import { imageBlock } from '../person/image-block.ts';
import { offersChat } from '../person/quick-launch.ts';
import type { PresenceEvent, QuickLaunchOption } from '../records.ts';
import { showInitials, showPicture } from './picture.ts';
import { QuickLaunch } from '../../widgets/quick-launch.ts';

/** The head of the page of a person, a caller or a group: who it is, and the ways to them. */
export class ContactCardContainer<Content extends BaseContentInterface = BaseContentInterface> {
  readonly content: Content;
  imageBlock!: imageBlock;
  quicklaunch: QuickLaunch | undefined;
  private wrapper!: HTMLElement;
  private details!: HTMLElement;
  private buttons!: HTMLElement;
  private contextMenu: CustomContextMenu | undefined;

  constructor(content: Content) {
    this.content = content;
  }

  createUI(element: HTMLElement): void {
    const card = createDiv(element, 'person-card');
    this.wrapper = createDiv(card, 'person-card-who vorlpresence');
    this.imageBlock = new imageBlock(this.wrapper, {
      requiresStatusBlock: Boolean(this.content.requiresStatusBlock()),
    });
    this.details = createDiv(this.wrapper, 'person-card-texts');
    setClass(this.details, 'selectable-text', METRICS.STATIC_LAYOUT);
    this.buttons = createDiv(card, 'person-card-buttons');
    this.fill();
  }

  fill(): void {
    this.createImageBlock();
    this.setInformation();
    this.setUpEventHandlers();
    this.setUpQuicklaunch();
  }

  setInformation(): void {
    const { content } = this;
    const second = content.getSecondLinePrimaryContent() ?? '';
    const [name, state, third] = [
      content.getFirstLinePrimaryContent(),
      content.getFirstLineSecondaryContent(),
      content.getSecondLineSecondaryContent(),
    ].map((text) => shortText(text ?? ''));
    const words = content.showPersonalMessage() ? withSmileys(second) : shortText(second);
    draw(
      this.details,
      html`<p class="person-card-name" dir="auto">${name}</p>
        <p class="person-card-state">${state}</p>
        <p dir="auto" ?hidden=${!second}>${words}</p>
        <p ?hidden=${!third}>${third}</p>`,
    );
  }

  createImageBlock(): void {
    showInitials(this.imageBlock, this.content);
    this.showPresence();
    void this.getImage();
  }

  async getImage(): Promise<void> {
    await showPicture(this.imageBlock, this.content).catch(reportException);
  }

  private showPresence(presence = this.content.getPresence()): void {
    this.imageBlock.enablePresence(Boolean(presence));
    if (presence) this.imageBlock.setPresStatus(presence.notification);
  }

  setUpEventHandlers(): void {
    if (IS_DESKTOP_CLIENT) {
      handleEvent(this.imageBlock.container, 'contextmenu', (event) => this.openContextMenu(event));
    } else {
      // A long press here doesn't open the page's menu, which is for what lies below.
      for (const name of ['contextmenu', 'hold'])
        handleEvent(this.wrapper, name, (event) => event.stopPropagation());
    }
    if (!this.content.requiresStatusBlock()) return;
    handleEvent(this.wrapper, 'vorlpresence', (event) => {
      if (!this.content.presenceRelatesToElement(event as PresenceEvent)) return;
      this.updateQuicklaunch();
      this.setInformation();
      this.showPresence((event as PresenceEvent).vorlpresence);
    });
  }

  private openContextMenu(event: MouseEvent): void {
    event.preventDefault();
    event.stopPropagation();
    const content = asOfNow(this.content);
    this.contextMenu ??= new CustomContextMenu();
    this.contextMenu.setUpContextMenu(
      content.getCommunicationActionFunctions() ?? [],
      content.getContextualActionFunctions() ?? [],
    );
    this.contextMenu.show(event);
  }

  setUpQuicklaunch(): void {
    const { content, buttons } = this;
    const options = [
      content.getQuicklaunchMenuOptionCall(),
      offersChat() ? content.getQuicklaunchMenuOptionChat() : null,
      meetingOption(content),
    ].filter((option) => option !== null);
    if (options.length === 0) return buttons.remove();
    this.quicklaunch = new QuickLaunch(buttons, buttons, options, {
      listType: 'contactEdit',
      removable: false,
      contact: content,
    });
  }

  /** Asks anew which of the buttons can be pressed. */
  updateQuicklaunch(): void {
    this.quicklaunch?.update();
  }
}

function meetingOption(content: BaseContentInterface): QuickLaunchOption | null {
  if (isTelephonyOnlyMode()) return null;
  if (isMeetingAppActivated()) {
    return answers(content, 'getQuicklaunchMenuOptionMeetApp')
      ? content.getQuicklaunchMenuOptionMeetApp()
      : null;
  }
  const isOffered = isAdhocConfEnabled() && answers(content, 'getQuicklaunchMenuOptionAdhoc');
  return isOffered ? content.getQuicklaunchMenuOptionAdhoc() : null;
}

function withSmileys(text: string): HTMLElement {
  const element = ce('span');
  appendEmoticonText(text, element);
  return element;
}
