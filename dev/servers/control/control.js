// @ts-check
// The control page. It asks for the company's state once a second and draws what changed.

const byId = (id) => document.getElementById(id);
let fault = 0;

/** Makes an element; texts go in as texts. */
function el(tag, fields = {}, ...children) {
  const element = Object.assign(document.createElement(tag), fields);
  element.append(...children.filter((child) => child !== undefined && child !== false));
  return element;
}

async function act(name, options = {}) {
  const response = await fetch(`/control/${name}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(options),
  });
  say(response.ok ? '' : (await response.json()).message);
  void refresh();
}

function say(text) {
  byId('fault').textContent = text;
  clearTimeout(fault);
  fault = setTimeout(() => (byId('fault').textContent = ''), 5000);
}

/** Draws a list anew, but only when what it shows has changed. */
const drawn = new Map();
function draw(id, items, row, empty = '') {
  const text = JSON.stringify(items);
  if (drawn.get(id) === text) return;
  drawn.set(id, text);
  byId(id).replaceChildren(
    ...(items.length ? items.map(row) : empty ? [el('li', { className: 'quiet' }, empty)] : []),
  );
}

// --- The company and its clients

let state;
let last = 0;
const places = new Set(['service', 'socket', 'redirect1', 'redirect2', 'configuration', 'cloud']);

async function refresh() {
  const response = await fetch(`/control/state?after=${last}`).catch(() => undefined);
  if (!response?.ok) {
    byId('facts').textContent = 'The servers don’t answer.';
    return;
  }
  state = await response.json();
  byId('facts').textContent =
    `${state.people.toLocaleString('en')} people. Sign in as ${state.account.user}, or as anybody else, with the password ${state.account.password}.`;
  draw('sessions', state.sessions, sessionRow, 'Nobody is connected.');
  draw('mails', state.mails, mailRow);
  byId('mails').parentElement.hidden = !state.mails.length;
  draw('troubles', state.troubles, troubleRow, 'All is well.');
  drawSettings();
  drawReaders();
  if (state.arrivals.length) addArrivals(state.arrivals);
  void findPeople();
}

function sessionRow(session) {
  const { person, name, client, isConnected, waiting, watching } = session;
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

function drawSettings() {
  const form = byId('settings');
  if (form.contains(document.activeElement)) return;
  if (!form.callServer.length) form.callServer.append(...state.callServers.map((kind) => new Option(kind)));
  form.callServer.value = state.callServer;
  form.version.value = state.version;
}

byId('settings').addEventListener('change', ({ target }) => {
  void act('setCompany', { [target.name]: target.value });
});
byId('settings').addEventListener('submit', (event) => event.preventDefault());

// --- Messages

const push = byId('push');
const notices = await (await fetch('/control/notices')).json();
push.notice.append(...notices.map(([label], at) => new Option(label, at)));
push.notice.addEventListener('change', showNotice);
function showNotice() {
  push.message.value = JSON.stringify(notices[push.notice.value][1], null, 2);
}
showNotice();

/** Everybody who can read a message now. */
function drawReaders() {
  const readers = [...new Set(state.sessions.map(({ person }) => person))];
  const chosen = push.to.value;
  if (drawn.get('readers') === readers.join()) return;
  drawn.set('readers', readers.join());
  push.to.replaceChildren(new Option('Everybody', ''), ...readers.map((reader) => new Option(reader)));
  push.to.value = readers.includes(chosen) ? chosen : '';
}

push.addEventListener('submit', (event) => {
  event.preventDefault();
  if (!state.sessions.length) return say('Nobody is connected.');
  try {
    void act('push', { to: push.to.value || undefined, message: JSON.parse(push.message.value) });
  } catch {
    say('The message is no JSON.');
  }
});

// --- Trouble

const trouble = byId('trouble');
trouble.kind.addEventListener('change', showFields);
function showFields() {
  for (const field of trouble.querySelectorAll('[data-for]')) {
    field.hidden = !field.dataset.for.split(' ').includes(trouble.kind.value);
  }
}
showFields();

const kinds = {
  delay: () => ({ delay: Number(trouble.delay.value) }),
  silent: () => ({ silent: true }),
  cut: () => ({ cut: true }),
  hold: () => ({ hold: true }),
  refuse: () => {
    const status = Number(trouble.status.value);
    return { answer: { status, body: JSON.stringify({ code: status, message: 'Refused on purpose' }) } };
  },
  login: () => ({
    at: 'attach',
    times: 1,
    answer: { body: JSON.stringify({ code: trouble.code.value, message: {} }) },
  }),
};

trouble.addEventListener('submit', (event) => {
  event.preventDefault();
  const common = { at: trouble.at.value || undefined, times: Number(trouble.times.value) || undefined };
  void act('trouble', { ...common, ...kinds[trouble.kind.value]() });
});
byId('drop').addEventListener('click', () => act('dropLinks'));

function troubleRow({ number, trouble: { at, delay, silent, cut, hold }, left }) {
  const what = delay
    ? `${delay} ms late`
    : silent
      ? 'No answer'
      : cut
        ? 'Connections break'
        : hold
          ? 'Answers wait'
          : 'Refused';
  const often = left ? ` · ${left} more` : '';
  return el(
    'li',
    {},
    el('span', {}, `${what}: ${at ?? 'everywhere'}${often}`),
    el('button', { onclick: () => act('endTrouble', { number }) }, 'End'),
  );
}

// --- What arrived

const maxShown = 300;

function addArrivals(arrivals) {
  last = arrivals.at(-1).number;
  for (const { name } of arrivals) places.add(name);
  byId('places').replaceChildren(...[...places].map((place) => new Option(place)));
  byId('arrivals').prepend(...arrivals.slice(-maxShown).reverse().map(arrivalRow));
  for (const old of [...byId('arrivals').children].slice(maxShown)) old.remove();
  filter();
}

function arrivalRow({ time, server, name, url, headers = {}, body, status }) {
  const lines = Object.entries(headers).map(([key, value]) => `${key}: ${value}`);
  const content = [url, lines.join('\n'), pretty(body)].filter(Boolean).join('\n\n');
  return el(
    'li',
    {},
    el(
      'details',
      {},
      el(
        'summary',
        {},
        el('time', { className: 'quiet' }, new Date(time).toLocaleTimeString('en-GB')),
        el('b', {}, name),
        el('span', { className: status >= 400 ? 'failed' : 'quiet' }, String(status ?? server)),
      ),
      el('pre', {}, content),
    ),
  );
}

function pretty(body) {
  try {
    return JSON.stringify(JSON.parse(body), null, 2);
  } catch {
    return body;
  }
}

function filter() {
  const wanted = byId('filter').value.toLowerCase();
  for (const row of byId('arrivals').children) {
    row.hidden = !row.querySelector('summary').textContent.toLowerCase().includes(wanted);
  }
}
byId('filter').addEventListener('input', filter);
byId('clear').addEventListener('click', () => byId('arrivals').replaceChildren());

// --- People

async function findPeople() {
  const text = byId('find').value;
  const people = await (await fetch(`/control/people?find=${encodeURIComponent(text)}`)).json();
  if (text === byId('find').value) draw('found', people, personRow, 'Nobody is called that.');
}
byId('find').addEventListener('input', findPeople);

function personRow(person) {
  const { id, firstName, lastName, title, extension, hasPicture, status, now } = person;
  const name = `${firstName} ${lastName}`;
  const face = hasPicture
    ? el('img', { className: 'face', src: `/control/picture/${id}`, alt: '' })
    : el('span', { className: 'face' }, firstName[0] + lastName[0]);
  const [look, word] = markOf(person);
  return el(
    'li',
    {},
    el(
      'button',
      { onclick: () => edit(person) },
      face,
      el('span', {}, el('strong', {}, name), el('small', {}, `${extension} · ${now.message ?? title}`)),
      el('span', { className: `mark ${look}`, title: `${word} (${status})` }),
    ),
  );
}

function markOf({ now, status }) {
  if (now.phone === 'offline' || !now.signedIn) return ['gone', 'No client signed in'];
  if (now.phone !== 'idle') return ['busy', now.phone === 'ringing' ? 'Phone rings' : 'In a call'];
  if (status === 'Do not disturb') return ['busy', status];
  if (now.calendar) return ['busy', 'In an appointment'];
  return now.away ? ['away', 'Away'] : ['', 'Free'];
}

function edit(person) {
  const { login, firstName, lastName, title, extension, now, statuses, provider, code } = person;
  const remove = () => {
    void act('removePerson', { person: login });
    dialog.close();
  };
  const other = state.sessions.find((session) => session.person !== login)?.person ?? state.account.user;
  const change = (options) => act('changePerson', { person: login, ...options });
  const field = (label, name, value) =>
    el(
      'label',
      { className: 'wide' },
      label,
      el('input', { value, onchange: ({ target }) => change({ record: { [name]: target.value } }) }),
    );
  const choice = (label, name, options, value) => {
    const select = el('select', {
      onchange: ({ target }) =>
        change({ now: { [name]: name === 'statusId' ? Number(target.value) : target.value } }),
    });
    select.append(...options.map(([text, key]) => new Option(text, key, false, key === value)));
    return el('label', { className: 'wide' }, label, select);
  };
  const check = (label, checked, next) =>
    el(
      'label',
      {},
      el('input', {
        type: 'checkbox',
        checked,
        onchange: ({ target }) => change({ now: next(target.checked) }),
      }),
      label,
    );
  const text = el('input', { placeholder: `Write to ${other}`, ariaLabel: `Write to ${other}` });
  const phones = ['idle', 'ringing', 'in a call', 'offline'].map((phone) => [phone, phone]);

  const dialog = byId('person');
  dialog.replaceChildren(
    el(
      'form',
      {
        method: 'dialog',
        onsubmit: (event) => {
          if (!text.value) return;
          event.preventDefault();
          void act('write', { from: login, to: other, text: text.value });
          text.value = '';
        },
      },
      el('h2', {}, `${firstName} ${lastName}`),
      el(
        'p',
        { className: 'quiet' },
        `${login} · ${provider === 'Ferrun' ? 'signs in at the cloud' : 'signs in here'}`,
        code && ` · deployment code ${code}`,
      ),
      el(
        'div',
        { className: 'row' },
        field('First name', 'firstName', firstName),
        field('Last name', 'lastName', lastName),
      ),
      el(
        'div',
        { className: 'row' },
        field('Title', 'title', title),
        field('Extension', 'extension', extension),
      ),
      el(
        'div',
        { className: 'row' },
        choice(
          'Status',
          'statusId',
          statuses.map(({ id, name }) => [name, id]),
          now.statusId,
        ),
        choice('Phone', 'phone', phones, now.phone),
      ),
      el(
        'label',
        {},
        'Personal message',
        el('input', {
          value: now.message ?? '',
          onchange: ({ target }) => change({ now: { message: target.value } }),
        }),
      ),
      el(
        'div',
        { className: 'checks' },
        check('Signed in', now.signedIn, (signedIn) => ({ signedIn })),
        check('Away', now.away, (away) => ({ away })),
        check('In an appointment', Boolean(now.calendar), (on) => ({ calendar: on ? 2 : null })),
      ),
      login !== other &&
        el(
          'div',
          { className: 'row' },
          el('span', { className: 'wide' }, text),
          el(
            'button',
            { type: 'button', onclick: () => act('call', { from: login, to: other }) },
            `Call ${other}`,
          ),
        ),
      el(
        'div',
        { className: 'row' },
        el('button', { type: 'button', onclick: remove }, 'Remove from the company'),
        el('button', { className: 'main wide', type: 'button', onclick: () => dialog.close() }, 'Done'),
      ),
    ),
  );
  dialog.showModal();
}

await refresh();
setInterval(refresh, 1000);
