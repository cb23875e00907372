// Has people act in a cloud conversation, and disturbs its live changes.
import { act, byId, draw, el } from './dom.js';

/**
 * The names are sent as they stand and must be keys of the server's table of deeds; another name
 * is refused with 404.
 */
const deeds = [
  'write',
  'burst',
  'edit',
  'delete',
  'react',
  'translate',
  'type',
  'read',
  'unread',
  'add',
  'remove',
  'block',
  'rename',
  'invite',
  'hide',
  'close',
];

const { elements: fields } = byId('conversation');
// The options get no value of their own, so the form submits their text, which is the deed's name.
fields.deed.append(...deeds.map((deed) => el('option', {}, deed)));
byId('conversation').addEventListener('submit', (event) => {
  event.preventDefault();
  void act('converse', Object.fromEntries(new FormData(event.target)));
});

byId('customer').addEventListener('submit', (event) => {
  event.preventDefault();
  void act('askAsCustomer', Object.fromEntries(new FormData(event.target)));
});

export function drawFeedback({ feedback }) {
  const row = ({ about, correctnessLevel }) => el('li', {}, `${about}: ${correctnessLevel}`);
  draw('feedback', feedback, row, 'No suggestion has been rated.');
}

// One listener serves all the fields. It sends just the changed one under its name: "200" typed
// into the field `lag` becomes { lag: 200 }, a checkbox becomes true or false.
byId('publications').addEventListener('change', ({ target: { name, type, checked, value } }) =>
  act('setPublications', { [name]: type === 'checkbox' ? checked : Number(value) }),
);
// The clicked button's name chooses the action; a click elsewhere in the form matches none.
byId('cloud-chat').addEventListener('click', ({ target: { name } }) => {
  const person = byId('cloud-chat').elements.person.value;
  if (name === 'on' || name === 'off') void act('switchCloud', { person, on: name === 'on' });
  // The token's owner is whoever is chosen as `from` in the conversation form, not in this one.
  if (name === 'foreign') void act('handOutToken', { person, of: fields.from.value });
  if (name === 'own') void act('handOutToken', { person });
  if (name === 'revoke') void act('revokeCloudTokens');
});
byId('cut-sockets').addEventListener('click', () => act('cutCloudSockets'));
byId('forget-subscriptions').addEventListener('click', () =>
  act('forgetSubscriptions', { person: fields.from.value }),
);
