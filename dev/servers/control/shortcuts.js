// What an administrator can change for a person: the licence, and the tiles on the home page.
import { act, el } from './dom.js';

export function shortcutsOf(person) {
  const list = el('div');
  // Runs when the section is toggled and again after each change, so the rows show what the server
  // holds.
  const show = async () => list.replaceChildren(...(await act('shortcuts', { person })).map(entryRow));
  // The entry is a function because it must be worked out at the click, when the list may have
  // changed.
  const button = (label, entry) => {
    const onclick = () => act('setShortcut', { person, ...entry() }).then(show);
    return el('button', { onclick }, label);
  };
  // The row shows 60 characters at most, but "Corrupt" sends the whole value without its last one:
  // {"a":1} becomes {"a":1, which no longer parses.
  const entryRow = ({ key, value, editable }) =>
    el(
      'div',
      { className: 'row' },
      el('small', { className: 'wide' }, value.slice(0, 60)),
      button(editable ? 'Lock' : 'Unlock', () => ({ key, editable: !editable })),
      button('Corrupt', () => ({ key, value: value.slice(0, -1) })),
    );
  // Sends no key, unlike the buttons in the rows. With three rows shown, the name is "Link 3".
  const link = () => {
    const value = { type: 0, version: 1, name: `Link ${list.children.length}`, address: location.origin };
    return { value: JSON.stringify(value) };
  };
  const licence = el('select', {
    ariaLabel: 'Licence',
    onchange: ({ target }) => act('setLicence', { person, licence: target.value }),
  });
  licence.append(
    new Option('Change the licence', '', true),
    ...['full', 'basic', 'guest'].map((name) => new Option(name)),
  );
  return el(
    'details',
    { ontoggle: show },
    el('summary', {}, 'Licence and shortcuts'),
    list,
    el('div', { className: 'row' }, licence, button('Add a link', link)),
  );
}
