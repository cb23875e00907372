// Shows the running calls, and makes calls from outside.
import { act, byId, draw, el } from './dom.js';

const form = byId('callIn');

export function drawCalls({ calls, account }) {
  // Each call is a list of its parties. Flattening gives a row per party, so a call between two
  // people takes two rows.
  draw('calls', calls.flat(), partyRow, 'Nobody is in a call.');
  form.to.placeholder = account.user;
}

function partyRow({ session, name, others, state, digits }) {
  const facts = [state, others && `with ${others}`, digits && `heard the keys ${digits}`];
  return el(
    'li',
    {},
    el('span', {}, name, el('small', {}, facts.filter(Boolean).join(' · '))),
    state === 'ringing' && el('button', { onclick: () => act('answer', { session }) }, 'Answer'),
    el('button', { onclick: () => act('hangUp', { session }) }, 'Hang up'),
  );
}

// An empty `to` field calls the login in its placeholder, which `drawCalls` sets again at each
// refresh.
form.addEventListener('submit', (event) => {
  event.preventDefault();
  const { to, number, way } = form;
  void act('callIn', {
    to: to.value || to.placeholder,
    number: number.value,
    withheld: way.value === 'withheld',
    group: way.value === 'group',
  });
});
