// The page of a conference: who is there, their voices, and a shared screen.
import { Room } from './room.js';

/**
 * How often to ask for the status, in ms. It also has the people on the phone and in the app, who have no seat in
 * the room.
 */
const POLL = 2000;

const byId = (id) => document.getElementById(id);
const meetId = location.pathname.split('/')[2];
const pid = new URLSearchParams(location.search).get('pid');
const room = new Room(
  new WebSocket(`${location.origin.replace('http', 'ws')}/conf/${meetId}/room?pid=${pid}`),
);
const buttons = { voice: byId('voice'), screen: byId('share') };
let isOver = false;

function element(tag, className, text) {
  return Object.assign(document.createElement(tag), { className, textContent: text });
}

function tile({ name, activespeaker, sharing, onPhone }) {
  const made = element('li', activespeaker === 'true' ? 'speaks' : '', '');
  const doing = [sharing === 'true' && 'Sharing', onPhone === 'true' && 'On the phone']
    .filter(Boolean)
    .join(', ');
  made.append(
    element('span', 'face', [...name][0].toUpperCase()),
    element('span', 'name', name),
    element('small', '', doing),
  );
  return made;
}

async function drawPeople() {
  const headers = { Authorization: `Basic ${btoa(`${pid}:`)}` };
  const answer = await fetch(`/conf/${meetId}/status`, { headers }).catch(() => undefined);
  if (!answer?.ok) return;
  const { subject, _embedded } = await answer.json();
  if (isOver) return;
  document.title = byId('subject').textContent = subject;
  byId('people').replaceChildren(...[_embedded.participants].flat().map(tile));
}

function drawRoom() {
  const sharer = room.seats.findLast(({ shares }) => shares);
  const stream = (sharer && room.streamOf(sharer.id, 'screen')) ?? null;
  const screen = byId('screen');
  if (screen.srcObject !== stream) screen.srcObject = stream;
  screen.hidden = !stream;
  for (const [kind, button] of Object.entries(buttons)) button.ariaPressed = String(kind in room.own);
}

for (const [kind, button] of Object.entries(buttons)) {
  button.addEventListener('click', () => {
    byId('notice').textContent = '';
    if (kind in room.own) room.stop(kind);
    else room.start(kind).catch(() => (byId('notice').textContent = 'The browser has not allowed that.'));
  });
}
buttons.screen.hidden = !navigator.mediaDevices?.getDisplayMedia;

const timer = setInterval(drawPeople, POLL);
room.addEventListener('change', () => {
  drawRoom();
  void drawPeople();
});
room.addEventListener('close', () => {
  isOver = true;
  clearInterval(timer);
  drawRoom();
  byId('people').replaceChildren();
  byId('buttons').hidden = true;
  byId('notice').textContent = 'You are no longer in this meeting.';
});

// Inside an app, the page needs no title of its own, and tells the app where the sharing app would connect.
if (parent !== window) {
  byId('subject').hidden = true;
  parent.postMessage(JSON.stringify({ location: { href: location.href }, pid, port: location.port }), '*');
}
