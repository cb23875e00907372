import { html, nothing, render } from 'lit/html.js';
import { app, tellApp } from './app.ts';
import { element } from './main-window.ts';

export type Face = 'closed' | 'incoming' | 'outgoing' | 'active';
export type Phone = { label?: string };

export interface FloaterView {
  face: Face;
  name: string;
  /** When the conversation began; 0 before that. */
  since: number;
  /** The phones on which the call can be answered. */
  phones: Phone[];
  banner: string;
  mute?: { allowed: boolean; active: boolean };
}

let tick: ReturnType<typeof setTimeout> | undefined;

function stateText({ face, since }: FloaterView): string {
  if (face !== 'active') return face === 'incoming' ? 'Incoming call' : 'Calling';
  const lasted = since ? Math.max(0, Date.now() - since) : 0;
  return new Date(lasted).toISOString().slice(11, 19).replace(/^00:/, '');
}

const accept = (dest?: Phone) => tellApp('acceptInboundCallForTO', { dest });

async function toggleMute(): Promise<void> {
  await app().CALL_UI.doToggleMute();
  tellApp('TOMuteLabel');
}

function ringingButtons({ phones }: FloaterView) {
  const choices = phones.length > 1 ? phones : [];
  return html`<div>
      <button class="go" @click=${() => accept()}>Accept</button>
      <button class="end" @click=${() => tellApp('declineCallFromFloaterTO')}>Decline</button>
    </div>
    <div>
      ${choices.map((phone) => html`<button @click=${() => accept(phone)}>On ${phone.label}</button>`)}
    </div>`;
}

function callButtons({ face, mute }: FloaterView, expand: () => void) {
  const muteButton = html`<button ?disabled=${!mute?.allowed} @click=${toggleMute}>
    ${mute?.active ? 'Unmute' : 'Mute'}
  </button>`;
  return html`<div>
    ${face === 'active' ? muteButton : nothing}
    <button @click=${expand}>Expand</button>
    <button class="end" @click=${() => tellApp('endCallFromFloaterTO')}>End call</button>
  </div>`;
}

export function drawFloater(view: FloaterView, expand: () => void): void {
  const box = element('floater');
  box.hidden = view.face === 'closed';
  render(
    html`${view.banner ? html`<p role="alert">${view.banner}</p>` : nothing}
      <h2>${view.name}</h2>
      <p>${stateText(view)}</p>
      ${view.face === 'incoming' ? ringingButtons(view) : callButtons(view, expand)}`,
    box,
  );
  clearTimeout(tick);
  if (view.face === 'active') tick = setTimeout(drawFloater, 1000, view, expand);
}
