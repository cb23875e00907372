import { html, render } from 'lit';
import type { ChatViewConfig } from '../../www/libs/ferrun-chat/records/config.ts';
import { wavOf } from '../../www/libs/ferrun-chat/services/recorder/wav.ts';
import { signIn, titlesOf } from './sign-in.ts';

/*
 * A bare host of `ferrun-chat`. Its address takes `as` (a login), `open` (a conversation's id), `theme`, `locale`,
 * `offline` and `config` (JSON that is laid over the app's configuration).
 */

const address = new URLSearchParams(location.search);

const config: ChatViewConfig = {
  showHeader: true,
  maxRecordingTime: 15_000,
  enableIndexDb: true,
  fullScreenInChat: true,
  indexDbConversationLimit: 15,
  indexDbAddNewConversations: true,
  enableOfflineSending: false,
  hideNoConversationIdError: true,
  saveInput: true,
  logMessageEvents: true,
  showMessageOptionsSelect: true,
  showMessageOptionsDelete: true,
  showMessageOptionsEdit: true,
  // Options that the app doesn't set.
  headerShowSearch: true,
  showExitSearchButton: true,
  showHostErrors: true,
  ...JSON.parse(address.get('config') ?? '{}'),
};

const switches = (
  'showHeader headerShowSearch headerShowBackButton showExitSearchButton showHostErrors enableOfflineSending ' +
  'autoJoinStream autoAcceptInvite focusOnLoad disableTextArea onlyLoadFromDb useDocumentFocusForUnread smsMode ' +
  'hideReadIndicators hideMessageOptions hideTranslatedBody enableTwemoji enableDebugLogs showShareVideo'
).split(' ') as (keyof ChatViewConfig)[];

const outputs = (
  'ConversationLoadStart ConversationLoadEnd ConversationLoadError ConversationFirstFetch GoHome GoToLatest ' +
  'MessageSendAttempt MessageSendSuccess MessageSendFail UnreadUpdated ParticipantsChanged HeaderButtonClick ' +
  'InitalizationError SelectMessageMode DbConversationListResynced NameClick MentionClick AnalyticEvent ErrorLog ' +
  'UploadStart UploadEnd UploadError RecordStart RecordEnd'
).split(' ');

const element = Object.assign(document.createElement('ferrun-chat'), {
  locale: address.get('locale') ?? 'en',
  theme: address.get('theme'),
  hostOffline: address.has('offline'),
  conversationId: address.get('open') ?? '',
  config,
});

/**
 * What a shell would do natively. Here, each function reports that it was called, and the recorder gives a second
 * of buzz.
 */
const overrides: Record<string, (value: never) => unknown> = {
  downloadAttachmentOverride: (file: object) => note(`download ${JSON.stringify(file)}`),
  fullScreenPdfOverride: (file: object) => note(`PDF ${JSON.stringify(file)}`),
  recordStartOverride: () => note('recording'),
  recordEndOverride: (take: (recording: ReturnType<typeof wavOf>) => void) =>
    take(wavOf([Int16Array.from({ length: 8000 }, (_, at) => (at % 40) * 100)], 8000)),
};

let titles = new Map<string, string>();
let events: string[] = [];

function assign(inputs: object): void {
  Object.assign(element, inputs);
  draw();
}

const configure = (keys: ChatViewConfig) => assign({ config: { ...element.config, ...keys } });

/** Loads the page again with this value in its address, as the element reads the theme only at its start. */
function openWith(name: string, value: string): void {
  address.set(name, value);
  location.search = String(address);
}

function open(conversationId: string): void {
  address.set('open', conversationId);
  history.replaceState(null, '', `?${address}`);
  // As in the app, this command makes the element switch at once and not with the next frame: what is typed in
  // between would go to the old conversation.
  assign({ conversationId, scrollToBottomInput: true });
  configure({ headerTitle: titles.get(conversationId) });
}

const valueOf = ({ target }: Event) => (target as HTMLInputElement).value;
const isChecked = ({ target }: Event) => (target as HTMLInputElement).checked;

const checkBox = (name: string, isOn: unknown, set: (on: boolean) => void) =>
  html`<label
    >${name}<input
      type="checkbox"
      .checked=${Boolean(isOn)}
      @change=${(event: Event) => set(isChecked(event))}
  /></label>`;

const field = (name: string, value: string, set: (text: string) => void) =>
  html`<label>${name}<input value=${value} @change=${(event: Event) => set(valueOf(event))} /></label>`;

function draw(): void {
  const entry = ([id, title]: [string, string]) =>
    html`<button aria-current=${id === element.conversationId} @click=${() => open(id)}>${title}</button>`;
  render(
    html`<nav>${Array.from(titles, entry)}</nav>
      ${element}
      <aside>
        ${checkBox('dark theme', element.theme === 'dark', (on) => openWith('theme', on ? 'dark' : 'light'))}
        ${checkBox('hostOffline', element.hostOffline, (hostOffline) => assign({ hostOffline }))}
        ${field('locale', element.locale, (locale) => assign({ locale }))}
        ${field('other keys, as JSON', '{}', (text) => configure(JSON.parse(text)))}
        ${switches.map((key) => checkBox(key, element.config[key], (on) => configure({ [key]: on })))}
        ${Object.entries(overrides).map(([name, lent]) => checkBox(name, Reflect.get(element, name), (on) => assign({ [name]: on ? lent : undefined })))}
        <ol aria-label="Events">
          ${events.map((event) => html`<li>${event}</li>`)}
        </ol>
      </aside>`,
    document.body,
  );
}

async function listConversations(): Promise<void> {
  titles = await titlesOf(await signIn(address.get('as') ?? 'ann'));
  configure({ headerTitle: titles.get(element.conversationId) });
}

function note(text: string): void {
  events = [text, ...events].slice(0, 40);
  // Later, as the first events come while the page is still drawing the element.
  queueMicrotask(draw);
}

for (const name of outputs) {
  element.addEventListener(`on${name}`, (event) =>
    note(`on${name} ${JSON.stringify((event as CustomEvent).detail ?? '').slice(0, 120)}`),
  );
}
draw();
listConversations().catch((error: unknown) => note(String(error)));
