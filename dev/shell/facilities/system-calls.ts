import { html, nothing, render, type TemplateResult } from 'lit/html.js';
import { build } from '../../../www/app/core/build.ts';
import { shell, type Facility } from '../shell.ts';
import { callHandlers, callList, type Call } from './softphone/calls.ts';
import { M, P } from './softphone/wire.ts';

const look = {
  position: 'fixed',
  inset: '8px 8px auto',
  zIndex: '100001',
  padding: '12px',
  font: '16px/1.5 system-ui',
  color: '#fff',
  textAlign: 'center',
  background: '#1f2933',
  borderRadius: '12px',
};

/** What its buttons do. The stack carries it out by itself, and the app only hears of the outcome. */
const deeds = {
  Accept: M.answerAudio,
  Decline: M.reject,
  End: M.terminate,
  Hold: M.hold,
  Resume: M.resume,
  Mute: M.mute,
  Unmute: M.unmute,
};
type Deed = keyof typeof deeds;

function act(deed: Deed, { id }: Pick<Call, 'id'>): void {
  // A call that is accepted holds the one that is running.
  const running = callList().find(({ state, hold }) => state === ACTIVE && !hold);
  if (deed === 'Accept' && running) act('Hold', running);
  void callHandlers[deeds[deed]]!({ [P.callId]: id }, false);
}

const [RINGING, ACTIVE] = [1, 4];
const offered = ({ state, hold }: Call): Deed[] =>
  state === RINGING
    ? ['Decline', 'Accept']
    : state === ACTIVE
      ? ['End', hold === 1 ? 'Resume' : 'Hold']
      : ['End'];

/** Its buttons act on the first touch, as the app keeps back the clicks on what has just appeared. */
const drawn = (call: Call): TemplateResult => html`
  <div>${call.sip.remotePartyName || call.sip.remotePartyNumber}</div>
  ${offered(call).map((deed) => html`<button @pointerdown=${() => act(deed, call)}>${deed}</button> `)}
`;

/**
 * The system's own buttons for calls. An iPhone has a screen for them and rings there, also while the app is open; Android
 * has a notice.
 */
export const systemCalls: Facility = {
  name: 'The phone’s calls',
  platforms: ['android', 'ios'],
  install() {
    const press = (deed: Deed, at = 0) => act(deed, callList()[at]!);
    shell.hands.systemCalls = { press, list: callList };
    if (!build.ios) return;
    let sheet: HTMLElement | undefined;
    shell.watchers.push(() => {
      const ringing = callList().filter(({ state }) => state === RINGING);
      if (!sheet && !ringing.length) return;
      sheet ??= makeSheet();
      sheet.hidden = !ringing.length;
      render(ringing.length ? ringing.map(drawn) : nothing, sheet);
    });
  },
  panel: () => html`${callList().map(drawn)}`,
};

/** Outside of the body, which belongs to the app. */
function makeSheet(): HTMLElement {
  const element = document.createElement('div');
  element.setAttribute('role', 'alertdialog');
  element.setAttribute('aria-label', 'The phone rings');
  Object.assign(element.style, look);
  return document.documentElement.appendChild(element);
}
