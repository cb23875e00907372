import type { Changes, Component, Emit } from '../../elements/bridge.ts';
import { isComposing } from '../../../app/core/input/composing.ts';
import { changes } from '../../../app/core/input/late-press.ts';
import { follow } from '../helpers/follow.ts';
import { recordsIn } from '../helpers/records.ts';
import { analyticEvent } from '../records/analytics.ts';
import type { StoredFile } from '../services/downloads.ts';
import { services } from '../services/index.ts';
import { log } from '../services/log.ts';
import { DrawnComponent } from '../ui-kit/drawn-component.ts';
import { Dropdown } from '../ui-kit/dropdown.ts';
import { Content } from './content.ts';
import type {
  InfoAboutButton,
  InfoAboutItem,
  InfoAction,
  InfoButton,
  InfoConfig,
  InfoNotificationSettings,
  Outputs,
} from './contract.ts';
import { layout } from './look/layout.ts';
import { tabsOf, type Tab } from './tabs.ts';

/** Milliseconds that a library which began without a network needs to sign in. */
const signInTime = 2500;

const actionEvents = new Map([
  ['hide', 'hide_direct_message'],
  ['leave', 'leave_stream'],
]);

/** The component behind `ferrun-chat-info`. */
export class InfoPanel extends DrawnComponent implements Component {
  title = '';
  getParticipantsFromChatComponent = false;
  about?: InfoAboutItem[];
  aboutButtons?: InfoAboutButton[];
  actions?: InfoAction[];
  config?: InfoConfig;
  downloadAttachmentOverride?: (file: StoredFile & { name: string }) => unknown;

  content = this.#contentFor('');
  /** The tab that was pressed last. A closed one keeps what it has drawn. */
  selection: { position: number; isOpen: boolean } | undefined;
  /** The key of the banner's text. */
  error = '';
  readonly fileMenu = new Dropdown('info-file-menu', () => {});
  /** What the host has put into the element. */
  readonly children: readonly Node[];

  #emit: Emit;
  #buttons: InfoButton[] = [];
  #notificationSettings: InfoNotificationSettings | undefined;
  #backOnline?: ReturnType<typeof setTimeout>;

  constructor(host: HTMLElement, emit: Emit, children: readonly Node[]) {
    super(host);
    this.#emit = emit;
    this.children = children;
  }

  set conversationId(id: unknown) {
    if (typeof id !== 'string' || !id) return;
    log.info('chat-info.component.setConversationId(): Setting Conversation ID', id);
    this.setupContent(id);
  }

  get buttons(): InfoButton[] {
    return this.#buttons;
  }

  set buttons(buttons: InfoButton[] | null) {
    if (Array.isArray(buttons)) this.#buttons = recordsIn(buttons);
  }

  get notificationSettings(): InfoNotificationSettings | undefined {
    return this.#notificationSettings;
  }

  set notificationSettings(settings: InfoNotificationSettings | null | undefined) {
    if (settings) this.#notificationSettings = settings;
  }

  get id(): string {
    return this.content.conversationId;
  }

  get isStream(): boolean {
    return Boolean(this.content.conversation?.stream);
  }

  get isDirect(): boolean {
    return !this.isStream && this.content.members.total <= 2;
  }

  /** The tabs, which depend on the members. */
  get tabs(): Tab[] {
    const { isLoaded, pages, smsMember } = this.content.members;
    return isLoaded || pages ? tabsOf(this.#buttons, Boolean(smsMember)) : [];
  }

  changed(changes: Changes): void {
    if (changes.has('config') && this.config?.showAttachmentOptionsDelete)
      void services.session.getEditDeletePolicy();
    if (!changes.has('buttons')) return;
    this.#contentChanged();
    if (this.selection?.isOpen) this.#showSelected();
  }

  override started(): void {
    const { hub, session, directory } = services;
    super.started();
    follow(directory.userChanged$, this.signal, () => this.redraw());
    follow(session.triggerChangeDetection$, this.signal, () => this.redraw());
    follow(hub.online$, this.signal, (isOnline) => this.#followNetwork(isOnline));
    // A host that shows the panel gives it the focus, which it has to be able to take.
    if (!this.host.hasAttribute('tabindex')) this.host.tabIndex = -1;
    this.host.addEventListener('keydown', (event) => this.#takeEscape(event), { signal: this.signal });
  }

  override destroyed(): void {
    super.destroyed();
    clearTimeout(this.#backOnline);
    this.fileMenu.close();
    this.content.end();
  }

  protected layout(): unknown {
    return layout(this);
  }

  emit<Name extends keyof Outputs>(output: Name, detail?: Outputs[Name]): void {
    this.#emit(output, detail);
  }

  track(eventName: string, attributes?: Record<string, string>): void {
    this.emit('onAnalyticEvent', analyticEvent(eventName, attributes));
  }

  setupContent(id = this.id): void {
    const before = this.content;
    before.end();
    this.fileMenu.close();
    this.error = '';
    this.content = this.#contentFor(id);
    if (id === before.conversationId) this.content.conversation = before.conversation;
    if (id) void this.content.load();
    this.redraw();
  }

  /** Opens a tab, or closes it if it is open. */
  selectButton(position: number): void {
    const wasSelected = this.selection?.position === position;
    // The tab's list may scroll up below the finger.
    changes(this.host, { stays: true });
    this.selection = { position, isOpen: !(wasSelected && this.selection?.isOpen) };
    if (wasSelected) this.draw();
    else this.#showSelected();
  }

  actionClick(key: string): void {
    const eventName = actionEvents.get(key);
    if (eventName) this.track(eventName);
    this.emit('onAction', key);
  }

  showError(textKey: string): void {
    this.error = textKey;
    this.redraw();
  }

  #contentFor(id: string): Content {
    return new Content(id, {
      changed: () => this.#contentChanged(),
      reload: () => this.setupContent(),
      takesMembersFromView: () => this.getParticipantsFromChatComponent,
    });
  }

  #contentChanged(): void {
    const { members, attachments } = this.content;
    const listsFiles = this.#buttons.some(({ type }) => type === 'allAttachments' || type === 'images');
    if (listsFiles && members.isLoaded && !members.smsMember) attachments.start();
    this.redraw();
  }

  #showSelected(): void {
    if (this.tabs[this.selection!.position]?.type === 'allAttachments') this.track('browse_files');
    this.draw();
    // Waits until the tab's list has its height.
    requestAnimationFrame(() => {
      const content = this.host.querySelector('.info-content');
      content?.scrollTo({ top: content.scrollHeight });
      content?.querySelector('.info-tab.open')?.scrollIntoView({ block: 'nearest' });
    });
  }

  #followNetwork(isOnline: boolean): void {
    clearTimeout(this.#backOnline);
    if (!isOnline) return this.redraw();
    const setUp = () => {
      log.info('chat-info.component.ngOnInit(): Back online, setup content sync', this.id);
      this.setupContent();
    };
    this.#backOnline = setTimeout(setUp, services.session.offlineLogin ? signInTime : 0);
  }

  #takeEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape' || event.defaultPrevented || isComposing(event)) return;
    if (this.fileMenu.takesKey(event)) return;
    event.preventDefault();
    event.stopPropagation();
    this.emit('onClose');
  }
}
