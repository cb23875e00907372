// The control page asks for the company's state once a second and draws what changed.
import { addArrivals, lastArrival } from './arrivals.js';
import { drawSoftphones } from './softphones.js';
import { drawCalls } from './calls.js';
import './channels.js';
import './meets.js';
import './chat.js';
import { act, byId, draw, el } from './dom.js';
import { drawLocation } from './location.js';
import { drawReaders } from './messages.js';
import { findPeople } from './people.js';
import { drawFeedback } from './conversations.js';
import { drawReports } from './settings.js';
import './showcase.js';
import './reach.js';
import { troubleRow } from './trouble.js';

/**
 * A failed request changes just the line of facts. The lists keep what was drawn last, and the
 * next refresh tries again.
 */
async function refresh() {
  const response = await fetch(`/control/state?after=${lastArrival()}`).catch(() => undefined);
  if (!response?.ok) {
    byId('facts').textContent = 'The servers don’t answer.';
    return;
  }
  const state = await response.json();
  const { account, people, sessions, mails, troubles, arrivals } = state;
  byId('facts').textContent =
    `${people.toLocaleString('en')} people. Sign in as ${account.user}, or as anybody else, with the password ${account.password}.`;
  draw('sessions', sessions, sessionRow, 'Nobody is connected.');
  draw('pushes', state.pushes, (text) => el('li', {}, el('small', {}, text)));
  draw('mails', mails, mailRow);
  // Hides the whole block around the list, not just the list, while there are no mails.
  byId('mails').parentElement.hidden = !mails.length;
  draw('troubles', troubles, troubleRow, 'All is well.');
  drawCalls(state);
  drawReports(state);
  drawFeedback(state);
  drawSoftphones(state);
  drawSettings(state);
  drawLocation(state.location);
  drawReaders(sessions);
  addArrivals(arrivals);
  await findPeople(state);
}

/**
 * "Break link" closes the link but keeps the session, while "Forget" also deletes the session on
 * the server. A session whose link is down has nothing to break, so its first button is disabled.
 */
function sessionRow({ person, name, client, isConnected, waiting, watching }) {
  const facts = [
    isConnected ? client || 'connected' : 'link is down',
    waiting && `${waiting} unacknowledged`,
    watching && `watches ${watching}`,
  ];
  return el(
    'li',
    {},
    el('span', {}, name, el('small', {}, facts.filter(Boolean).join(' · '))),
    el('button', { onclick: () => act('dropLinks', { person }), disabled: !isConnected }, 'Break link'),
    el('button', { onclick: () => act('dropLinks', { person, forget: true }) }, 'Forget'),
  );
}

function mailRow({ to, subject, text }) {
  const link = el('a', { href: text, target: '_blank' }, text);
  return el('li', {}, el('strong', {}, subject), ` to ${to}: `, link);
}

const settings = byId('settings');

function drawSettings({ callServers, callServer, voiceMailTypes, voiceMailType, version }) {
  // Not while somebody is typing, as that would be lost.
  if (settings.contains(document.activeElement)) return;
  // The options are added once, while the select is still empty, as adding them at each refresh
  // would repeat them. They must be there before the value is set, or the select couldn't show it.
  if (!settings.callServer.length) settings.callServer.append(...callServers.map((kind) => new Option(kind)));
  settings.callServer.value = callServer;
  if (!settings.voiceMailType.length)
    settings.voiceMailType.append(...voiceMailTypes.map((kind) => new Option(kind)));
  settings.voiceMailType.value = voiceMailType;
  settings.version.value = version;
}

// The names of the form's fields are the keys that `setCompany` assigns to the company, so a
// renamed field would set another property.
settings.addEventListener('change', ({ target }) => act('setCompany', { [target.name]: target.value }));
settings.addEventListener('submit', (event) => event.preventDefault());

// An `acted` event redraws the page at once instead of at the next tick.
document.addEventListener('acted', refresh);
await refresh();
// Starts when the first refresh has finished. Later ones aren't awaited, so a slow answer can
// overlap with the next request.
setInterval(refresh, 1000);
