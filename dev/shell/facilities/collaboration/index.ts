import { html } from 'lit/html.js';
import { provide, shell, type Facility } from '../../shell.ts';
import { channelMembers } from './channel.ts';
import { meetMembers } from './meet.ts';
import { account, report, sdk } from './sdk.ts';

/** The collaboration service's native SDK: the user's account, a view for channels and one for a meeting. */
export const collaboration: Facility = {
  name: 'Channels and meets',
  platforms: ['android', 'ios'],
  install() {
    provide('zamPlugin', { ...account, ...channelMembers(), ...meetMembers() });
    shell.hands.collaboration = { report, setSilent: (isSilent: boolean) => (sdk.isSilent = isSilent) };
  },
  panel: () =>
    html`<p>${sdk.token ? 'An account is linked.' : sdk.server ? 'Set up.' : 'Not set up.'}</p>
      <button @click=${() => report(15, { remainingTimeSecs: 100 })}>The meet ends soon</button>
      <button @click=${() => report(19)}>Storage is full</button>
      <label><input type="checkbox" .checked=${sdk.isSilent} @change=${toggleSilence} /> Silent</label>`,
};

function toggleSilence(): void {
  sdk.isSilent = !sdk.isSilent;
}
