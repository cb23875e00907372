// Moves the computer between networks, and shows where an emergency call would have sent help.
import { act, byId, draw, el } from './dom.js';

const form = byId('location');
/**
 * The keys are the names of the form's fields, by which the change listener picks its function; a
 * new field needs an entry here.
 */
const changes = {
  network: ({ value }) => act('moveComputer', { to: value }),
  provider: ({ value }) => act('setLocationService', { provider: value }),
  // An undefined quirk is dropped from the JSON, and the server then clears the one it had.
  quirk: ({ value }) => act('setLocationQuirk', { quirk: value || undefined }),
  isVirtual: ({ checked }) => act('setLocationService', { isVirtual: checked }),
  isHelperRunning: ({ checked }) => act('runHelper', { running: checked }),
};

form.addEventListener('change', ({ target }) => changes[target.name](target));
form.addEventListener('submit', (event) => {
  event.preventDefault();
  // The pressed button's value is the name of the action.
  void act(event.submitter.value);
});

export function drawLocation({ choices, calls, audits, ...now }) {
  const row = (text) => el('li', {}, text);
  draw('emergencies', calls.slice(-3), (place) => row(`Help goes to: ${place}`), 'Dial 933 by softphone.');
  draw('audits', audits.slice(-5), row, 'No audit record yet.');
  // While somebody is using the form its fields are left alone, so that an update doesn't undo a
  // choice; the lists above are still drawn.
  if (form.contains(document.activeElement)) return;
  for (const [name, values] of Object.entries(choices)) {
    // The options are added only once, while the select is empty.
    if (!form[name].length)
      form[name].append(...values.map((value) => new Option(value || 'as it should', value)));
    form[name].value = now[name];
  }
  form.isVirtual.checked = now.isVirtual;
  form.isHelperRunning.checked = now.isHelperRunning;
}
