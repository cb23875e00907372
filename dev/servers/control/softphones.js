// Shows the registered softphones, and sets how the call server treats them.
import { act, byId, draw, el } from './dom.js';

const form = byId('sip');

export function drawSoftphones({ lines, devices, sip }) {
  draw('lines', lines, lineRow, 'No softphone is registered.');
  draw('devices', devices, deviceRow);
  // While somebody is in the form, its fields stay as they are. A redraw would otherwise overwrite
  // a value that is being typed.
  if (form.contains(document.activeElement)) return;
  // Each name in the settings must be a field of the form, or the assignment throws.
  for (const [name, value] of Object.entries(sip)) form[name].value = value;
}

function lineRow({ person, name, registered, claim, gone, awaitsDialIn }) {
  // False entries drop out later, so a line with two registrations and no claim shows just "2
  // registered".
  const facts = [gone ? 'line removed' : `${registered} registered`, claim && `claim ${claim}`];
  const button = (text, action, more) =>
    el('button', { onclick: () => act(action, { person, ...more }) }, text);
  return el(
    'li',
    {},
    el('span', {}, name, el('small', {}, facts.filter(Boolean).join(' · '))),
    awaitsDialIn && button('Dial in', 'dialIn'),
    registered > 0 && button('Cut socket', 'cutSoftphones'),
    button(gone ? 'Restore line' : 'Remove line', 'setLineGone', { gone: !gone }),
  );
}

function deviceRow({ number, mishaps }) {
  const button = (mishap) => el('button', { onclick: () => act('befall', { number, mishap }) }, mishap);
  return el('li', { className: 'row' }, el('span', {}, `The device at ${number}`), ...mishaps.map(button));
}

// Each field is saved by itself as soon as it changes, under its own name. Number fields are sent
// as numbers, "30" as 30.
form.addEventListener('change', ({ target: { name, type, value } }) => {
  void act('setCompany', { [name]: type === 'number' ? Number(value) : value });
});
// There is nothing left to submit, but the Enter key would reload the page.
form.addEventListener('submit', (event) => event.preventDefault());
