// Exchanges the code in the address for a token, and shows who has asked for what.
const query = new URLSearchParams(location.search);
const settings = await (await fetch('/meetings-app/settings')).json();
const page = location.origin + location.pathname;
const isLaunch = page === `${settings.base}launch`;
const show = (selector, textContent) =>
  Object.assign(document.querySelector(selector), { textContent, hidden: false });

const wishes = {
  home: 'Here are your meetings.',
  adhoc: 'You want to meet now',
  scheduled: 'You want to plan a meeting',
  screenshare: 'You want to share your screen',
};

async function ask(address, init) {
  const response = await fetch(address, init);
  const answer = await response.json();
  if (!response.ok) throw new Error(answer.message);
  return answer;
}

/** Signs in, and gives the user's id and a function for users' names. */
async function signIn(code) {
  const body = new URLSearchParams({
    grant_type: 'authorization_code',
    code,
    client_id: settings.clientId,
    redirect_uri: isLaunch ? page : settings.base,
  });
  const token = await ask(`${settings.authentication}/token`, { method: 'POST', body });
  const headers = { Authorization: `Bearer ${token.access_token}` };
  const { principalId } = await ask(`${settings.authentication}/token`, { headers });
  const nameOf = async (id) =>
    (await ask(`${settings.directory}/users/${encodeURIComponent(id)}`, { headers })).name;
  return { me: principalId, nameOf };
}

async function wish({ me, nameOf }) {
  if (!isLaunch) return `You want to join ${page.slice(settings.base.length)}.`;
  const state = new URLSearchParams(decodeURIComponent(query.get('state') ?? ''));
  const type = query.get('launchType') ?? state.get('launchType');
  if (type === 'home') return wishes.home;
  const listed = (name) => query.get(name)?.split(',') ?? [];
  const colleagues = listed('participants').filter((id) => id !== me);
  const others = [...(await Promise.all(colleagues.map(nameOf))), ...listed('emailAddresses')];
  const company = others.length > 0 ? ` with ${others.join(', ')}` : '';
  const place = query.has('parentConversationId') ? ' in a conversation' : '';
  return `${wishes[type] ?? 'You want something unknown'}${company}${place}.`;
}

for (const [name, value] of query) {
  const row = Object.entries({ dt: name, dd: name === 'code' ? '…' : value });
  for (const [tag, textContent] of row)
    document.querySelector('dl').append(Object.assign(document.createElement(tag), { textContent }));
}

try {
  // Without a sign-in, the id in the address only says who would be asked for their password.
  const guest = { me: query.get('loginId'), nameOf: (id) => id };
  const user = query.has('code') ? await signIn(query.get('code')) : guest;
  show('h1', user === guest ? 'Welcome' : `Hello, ${await user.nameOf(user.me)}`);
  show('#wish', await wish(user));
} catch (error) {
  show('[role=alert]', `You could not be signed in. ${error.message}.`);
}
