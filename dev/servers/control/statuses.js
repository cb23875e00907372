// What a person's statuses depend on: the phones of the one-number service, and the calendar.
import { act, el } from './dom.js';

export function behindStatuses(person) {
  const button = (label, name, on) => el('button', { onclick: () => act(name, { person, on }) }, label);
  const pair = (label, name) =>
    el(
      'div',
      { className: 'row' },
      el('span', { className: 'wide' }, label),
      button('On', name, true),
      button('Off', name, false),
    );
  return el(
    'details',
    {},
    el('summary', {}, 'One-number service and calendar'),
    pair('A cordless phone is logged on', 'setCordless'),
    pair('All phones can ring at once', 'setMultiplicity'),
    button('Restart the calendar’s reader', 'restartCalendar'),
  );
}
