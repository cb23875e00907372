// Posts files, places and cards to a stream, or a message of any type.
import { act, byId } from './dom.js';

const form = byId('showcase');
const where = () => ({ from: form.from.value, stream: form.stream.value });

// An empty choice means a raw message, whose fields are then shown. The submit handler below makes
// the same test, so the two must agree.
form.sample.addEventListener('change', () => (byId('raw').hidden = Boolean(form.sample.value)));
form.addEventListener('submit', (event) => {
  event.preventDefault();
  if (form.sample.value) void act('postSample', { ...where(), sample: form.sample.value });
  else void act('postRaw', { ...where(), contentType: form.contentType.value, body: form.body.value });
});
byId('lose-file').addEventListener('click', () => act('loseFile', where()));
byId('expire').addEventListener('click', () => act('expireTokens'));
// Any choice other than "allowed" forbids edits. Clients notice only when they next start.
form.edits.addEventListener('change', () => act('allowEdits', { allowed: form.edits.value === 'allowed' }));
