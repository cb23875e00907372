// Sends a message to the clients.
import { act, byId, say } from './dom.js';

const push = byId('push');
/**
 * The module waits here, so nothing below runs before the notices are loaded. Each is a pair of
 * label and message.
 */
const notices = await (await fetch('/control/notices')).json();
// An option's value is the notice's index, by which showNotice finds the message.
push.notice.append(...notices.map(([label], at) => new Option(label, at)));
push.notice.addEventListener('change', showNotice);
showNotice();

function showNotice() {
  push.message.value = JSON.stringify(notices[push.notice.value][1], null, 2);
}

let readers = [];

/** Lists everybody who has a client now and can get a message. */
export function drawReaders(sessions) {
  const now = [...new Set(sessions.map(({ person }) => person))];
  // Leaves the select untouched if the same people are connected.
  if (now.join() === readers.join()) return;
  readers = now;
  const chosen = push.to.value;
  push.to.replaceChildren(new Option('Everybody', ''), ...readers.map((reader) => new Option(reader)));
  // Keeps the chosen reader; if they have gone, the choice falls back to everybody.
  push.to.value = readers.includes(chosen) ? chosen : '';
}

push.addEventListener('submit', (event) => {
  event.preventDefault();
  if (!readers.length) return say('Nobody is connected.');
  try {
    // Broken JSON throws before anything is sent.
    void act('push', { to: push.to.value || undefined, message: JSON.parse(push.message.value) });
  } catch {
    say('The message is no JSON.');
  }
});
