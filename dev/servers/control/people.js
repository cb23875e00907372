// Finds people, shows their state, and changes it.
import { act, byId, draw, el } from './dom.js';
import { shortcutsOf } from './shortcuts.js';
import { behindStatuses } from './statuses.js';

/** The company's state at the last drawing. */
let company;

/**
 * Called with a new state it also renews what otherThan reads; called without one, as on typing,
 * it searches again with the last state.
 */
export async function findPeople(state = company) {
  company = state;
  const text = byId('find').value;
  const people = await (await fetch(`/control/people?find=${encodeURIComponent(text)}`)).json();
  // Answers can arrive out of order. If "an" was asked for and the field now says "ann", the late
  // answer is dropped.
  if (text === byId('find').value) draw('found', people, personRow, 'Nobody is called that.');
}
byId('find').addEventListener('input', () => findPeople());

function personRow(person) {
  const { id, firstName, lastName, title, extension, hasPicture, status, now } = person;
  const face = hasPicture
    ? el('img', { className: 'face', src: `/control/picture/${encodeURIComponent(id)}`, alt: '' })
    : el('span', { className: 'face' }, firstName[0] + lastName[0]);
  // The mark shows only the weightiest fact, so its tooltip adds the person's status in brackets.
  const [look, word] = markOf(person);
  const facts = `${extension} · ${now.message || title}`;
  return el(
    'li',
    {},
    el(
      'button',
      { onclick: () => edit(person) },
      face,
      el('span', {}, el('strong', {}, `${firstName} ${lastName}`), el('small', {}, facts)),
      el('span', { className: `mark ${look}`, title: `${word} (${status})` }),
    ),
  );
}

/**
 * The order is the ranking: somebody on "Do not disturb" whose phone rings is shown as "Phone
 * rings", and who is away during an appointment counts as busy. "Away" and "Free" are left for
 * those with an idle phone and nothing else going on.
 */
function markOf({ now, status }) {
  if (now.phone === 'offline' || !now.signedIn) return ['gone', 'No client signed in'];
  if (now.phone !== 'idle') return ['busy', now.phone === 'ringing' ? 'Phone rings' : 'In a call'];
  if (status === 'Do not disturb') return ['busy', status];
  if (now.calendar) return ['busy', 'In an appointment'];
  return now.away ? ['away', 'Away'] : ['', 'Free'];
}

/** Opens the sheet of one person. Each field is saved when it is left. */
function edit(person) {
  const { login, firstName, lastName, title, extension, now, statuses, provider, code } = person;
  const dialog = byId('person');
  // Sends only the part that changed, for this login. Lasting data go under `record`, the
  // momentary state under `now`: a new title is sent as { person, record: { title } }.
  const change = (options) => act('changePerson', { person: login, ...options });
  const record = (label, name, value) =>
    field(label, el('input', { value }), (text) => change({ record: { [name]: text } }));
  const choice = (label, options, value, next) => {
    const select = el('select');
    // The current value is preselected by strict comparison, so keys must have the type of
    // `value`. A select gives back text, which is why the status id is turned into a number again
    // before it is sent.
    select.append(...options.map(([text, key]) => new Option(text, key, false, key === value)));
    return field(label, select, (chosen) => change({ now: next(chosen) }));
  };
  // Checkboxes don't go through field(), which would pass on their value instead of whether they
  // are checked.
  const check = (label, checked, next) => {
    const onchange = ({ target }) => change({ now: next(target.checked) });
    return el('label', {}, el('input', { type: 'checkbox', checked, onchange }), label);
  };
  const row = (...children) => el('div', { className: 'row' }, ...children);
  const phones = ['idle', 'ringing', 'in a call', 'offline'].map((phone) => [phone, phone]);
  // The sheet closes without waiting for the answer; an error is shown by act on the page.
  const remove = () => {
    void act('removePerson', { person: login });
    dialog.close();
  };

  dialog.replaceChildren(
    el('h2', {}, `${firstName} ${lastName}`),
    el(
      'p',
      { className: 'quiet' },
      `${login} · signs in ${provider === 'Ferrun' ? 'at the cloud' : 'here'}`,
      code && ` · deployment code ${code}`,
    ),
    row(record('First name', 'firstName', firstName), record('Last name', 'lastName', lastName)),
    row(record('Title', 'title', title), record('Extension', 'extension', extension)),
    row(
      choice(
        'Status',
        statuses.map(({ id, name }) => [name, id]),
        now.statusId,
        (id) => ({ statusId: Number(id) }),
      ),
      choice('Phone', phones, now.phone, (phone) => ({ phone })),
    ),
    field('Personal message', el('input', { value: now.message ?? '' }), (message) =>
      change({ now: { message } }),
    ),
    el(
      'div',
      { className: 'checks' },
      check('Signed in', now.signedIn, (signedIn) => ({ signedIn })),
      check('Away', now.away, (away) => ({ away })),
      check('In an appointment', Boolean(now.calendar), (on) => ({ calendar: on ? 2 : null })),
    ),
    reach(login),
    leaveMessages(login),
    shortcutsOf(login),
    behindStatuses(login),
    row(
      el('button', { onclick: remove }, 'Remove from the company'),
      el('button', { className: 'main wide', onclick: () => dialog.close() }, 'Done'),
    ),
  );
  // One dialog serves everybody, so its content is replaced for this person before it opens. It
  // shows the person as they were in the clicked row.
  dialog.showModal();
}

function field(label, input, changed) {
  // The browser fires "change" when an edited text field is left or an option is chosen, so typing
  // doesn't send an action for each letter. The callback gets text, even for numbers.
  input.addEventListener('change', () => changed(input.value));
  return el('label', { className: 'wide' }, label, input);
}

/** Has the person write to or call the people with a client or, if there is none, the first account. */
function reach(login) {
  const other = otherThan(login);
  // This happens if nobody else has a client and the person is the first account: there is nobody
  // to write to, so no form is made.
  if (other === login) return undefined;
  const text = el('input', { placeholder: `Write to ${other}`, ariaLabel: `Write to ${other}` });
  const onsubmit = (event) => {
    event.preventDefault();
    // The text is read before the field is emptied for the next message.
    void act('write', { from: login, to: other, text: text.value });
    text.value = '';
  };
  // Its button has the type "button" because it sits inside the form, where a plain one would also
  // send the text.
  const call = () => act('call', { from: login, to: other });
  return el(
    'form',
    { className: 'row', onsubmit },
    el('span', { className: 'wide' }, text),
    el('button', {}, 'Write'),
    el('button', { type: 'button', onclick: call }, `Call ${other}`),
  );
}

/**
 * Takes the first session of somebody else, and the account's user if there is none. That can be
 * the same login again, which callers have to check. It needs the state that findPeople has
 * stored.
 */
function otherThan(login) {
  const { sessions, account } = company;
  return sessions.find(({ person }) => person !== login)?.person ?? account.user;
}

function leaveMessages(login) {
  const to = otherThan(login);
  if (to === login) return undefined;
  // The extra fields tell the kinds apart: a plain voicemail sends only `from` and `to`, a fax
  // adds { fax: true }.
  const button = (label, more) =>
    el('button', { onclick: () => act('leaveMessage', { from: login, to, ...more }) }, label);
  return el(
    'div',
    { className: 'row' },
    button('Leave a voicemail'),
    button('Forward one', { forwards: to }),
    button('Send a fax', { fax: true }),
  );
}
