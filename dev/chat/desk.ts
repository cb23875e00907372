/*
 * Puts the chat, its information panel and its suggestions on one page and passes events between
 * them. After the sign-in, `start` picks a conversation, and `open` hands its id to all three
 * elements. Events go through `listen`, which runs the host's answer and then lists the event, and
 * that draws the page again. The current conversation is kept on the chat element itself, while
 * the notification settings live here and in the session storage.
 */
import { html, render } from 'lit';
import type { InfoNotificationSettings, Outputs } from '../../www/libs/ferrun-chat/info-panel/contract.ts';
import { signIn, titlesOf } from './sign-in.ts';

/*
 * All three elements of the chat library, as a help desk would host them. The address takes `as` (a login), `open`
 * (a conversation's id) and `theme`.
 */

const address = new URLSearchParams(location.search);
const limit = 2;

/**
 * The inputs are set as properties and not as attributes, so objects and booleans arrive as they
 * are.
 */
const make = (name: string, inputs: object) =>
  Object.assign(document.createElement(name), inputs) as HTMLElement & Record<string, any>;

const chat = make('ferrun-chat', { theme: address.get('theme') });
const suggestions = make('ferrun-chat-suggestion', {});
const info = make('ferrun-chat-info', {
  title: 'Information',
  getParticipantsFromChatComponent: true,
  buttons: [
    { type: 'participants' },
    { type: 'allAttachments' },
    { type: 'generic', title: 'Notes', imgName: 'notes-cx' },
    { type: 'images', imgSrc: 'assets/images/wz-chat/action-preview.svg' },
    { type: 'notifications', imgSrc: 'assets/images/wz-chat/notifications.svg' },
  ],
  aboutButtons: [
    { key: 'call', title: 'wz_chat.call', imgName: 'call-icon' },
    { key: 'meet', title: 'Meet', imgName: 'meetings' },
  ],
  actions: [{ key: 'hide', title: 'Close ticket', color: 'var(--error)' }],
  config: {
    activateEmailClick: true,
    activatePhoneClick: true,
    addPeopleButton: true,
    editStreamButton: true,
    showAttachmentOptionsDelete: true,
    showAttachmentOptionsPreview: true,
    showParticipantPointer: true,
    maxNotificationSettings: limit,
  },
});

let titles = new Map<string, string>();
let events: string[] = [];
/**
 * The stored settings are laid over the empty lists, so both lists exist even when nothing has
 * been stored yet.
 */
let settings: Required<InfoNotificationSettings> = {
  optedInStreams: [],
  mutedDirects: [],
  ...JSON.parse(sessionStorage.getItem('notifications') ?? '{}'),
};

/**
 * Replaces only the lists that are given. The panel, the variable and the storage change together,
 * so a reload finds the same settings.
 */
function keep(changes: InfoNotificationSettings): void {
  info.notificationSettings = settings = { ...settings, ...changes };
  sessionStorage.setItem('notifications', JSON.stringify(settings));
}

function setSettingsError(isUlmetAppSettingsError: boolean): void {
  // Makes a new object that keeps the other options, as the panel's configuration is set nowhere
  // else after its creation.
  info.config = { ...info.config, isUlmetAppSettingsError };
}

/** What the host does when the panel sends an event. Each event is listed as well. */
const answers: { [Name in keyof Outputs]: ((detail: Outputs[Name]) => unknown) | null } = {
  onGoToAttachmentMessage: (attachmentId) => chat.findAttachment(attachmentId),
  onFullScreenPreview: ({ attachmentId, type }) => chat.showFileFullScreen(attachmentId, type),
  // Switches the open conversation on or off. The event doesn't say which, so the length tells:
  // with a and b stored and b open, the others are only a, 1 < 2, and b goes. The next click adds
  // it again.
  optInOrOutClick() {
    const others = settings.optedInStreams.filter((id) => id !== chat.conversationId);
    const wasOn = others.length < settings.optedInStreams.length;
    keep({ optedInStreams: wasOn ? others : [...others, chat.conversationId] });
  },
  muteDMClick: (muted) => keep({ mutedDirects: [...settings.mutedDirects, muted] }),
  // Goes by the conversation that the chat shows, not by anything in the event.
  unmuteDMClick: () =>
    keep({
      mutedDirects: settings.mutedDirects.filter(
        ({ conversationId }) => conversationId !== chat.conversationId,
      ),
    }),
  reloadSettingsClick: () => setSettingsError(false),
  onClose: () => (chat.focusTextAreaInput = true),
  onAction: null,
  onAnalyticEvent: null,
  onCallClick: null,
  onEditStream: null,
  onEmailClick: null,
  onInfoAboutButtonClick: null,
  onParticipantClick: null,
  onPreferencesClick: null,
};

function listen(element: HTMLElement, name: string, answer: ((detail: any) => unknown) | null): void {
  element.addEventListener(name, (event) => {
    const { detail } = event as CustomEvent;
    // Runs before the note, so that the drawing that follows shows what the answer changed. Names
    // without an answer are only listed.
    answer?.(detail);
    // The empty string stands in for a missing detail, since JSON.stringify gives undefined for
    // undefined and there would be nothing to slice.
    note(`${name} ${JSON.stringify(detail ?? '').slice(0, 120)}`);
  });
}

function note(text: string): void {
  // The newest comes first, and the list is cut to 40 entries.
  events = [text, ...events].slice(0, 40);
  draw();
}

function open(conversationId: string): void {
  const title = titles.get(conversationId);
  address.set('open', conversationId);
  // A reload opens the same conversation, and switching adds no steps to the browser's history.
  history.replaceState(null, '', `?${address}`);
  const config = {
    showHeader: true,
    headerHeight: 56,
    headerTitle: title,
    fullScreenInChat: true,
    showGoToAiSuggestions: true,
  };
  // Must come before the drawing, which compares each entry with the chat's id to mark the current
  // one.
  Object.assign(chat, { conversationId, config });
  Object.assign(info, { conversationId, about: [{ title, description: 'At the help desk' }] });
  suggestions.parentConversationId = conversationId;
  // Hidden for an id that is no GUID, as the element would still show the last customer's suggestions.
  suggestions.hidden = conversationId.length !== 36;
  draw();
}

function draw(): void {
  const entry = ([id, title]: [string, string]) =>
    html`<button aria-current=${id === chat.conversationId} @click=${() => open(id)}>${title}</button>`;
  // The three elements are the same nodes in every drawing, so lit leaves them in place and they
  // keep their state.
  render(
    html`<nav>${Array.from(titles, entry)}</nav>
      ${chat}${info}${suggestions}
      <aside>
        <label>Settings error<button @click=${() => setSettingsError(true)}>Make one</button></label>
        <ol aria-label="Events">
          ${events.map((event) => html`<li>${event}</li>`)}
        </ol>
      </aside>`,
    document.body,
  );
}

async function start(): Promise<void> {
  const all = await titlesOf(await signIn(address.get('as') ?? 'farid'));
  titles = new Map([...all].filter(([, title]) => !title.startsWith('Suggestions for')));
  // Takes the id from the first matching pair. The empty array makes it undefined when no title
  // matches.
  const [ticket] = [...titles].find(([, title]) => title.startsWith('Help desk')) ?? [];
  // A conversation named in the address goes before the help desk's ticket.
  open(address.get('open') ?? ticket ?? '');
}

const notes = document.createElement('div');
notes.setAttribute('chat-info-generic-1', '');
// Rendered once into its own element and not in `draw`, so events that redraw the page leave the
// typed notes alone.
render(html`<textarea aria-label="Notes" rows="4" @change=${() => note('Notes changed')}></textarea>`, notes);
info.append(notes);
// Changes nothing, but gives the panel the stored settings before it is first drawn into the page.
keep({});
for (const [name, answer] of Object.entries(answers)) listen(info, name, answer);
listen(chat, 'onGoToAiSuggestionsMessage', (messageId) => (suggestions.findMessageInput = messageId));
listen(suggestions, 'goToChatMessage', (messageId) => (chat.goToMessageInput = messageId));
// A failed sign-in shows up among the events, as the note draws the page even if no conversation
// was opened.
start().catch((error: unknown) => note(String(error)));
