// Makes trouble on purpose.
import { act, byId, el } from './dom.js';

const form = byId('trouble');
form.kind.addEventListener('change', showFields);
// Fits the fields to the kind chosen at the start, before any change event.
showFields();

/** Shows the fields for the chosen kind of trouble. */
function showFields() {
  // The attribute lists kinds with spaces between them, so a field for "delay audio-slow" shows
  // for both.
  for (const field of form.querySelectorAll('[data-for]')) {
    field.hidden = !field.dataset.for.split(' ').includes(form.kind.value);
  }
}

const AUDIO = 'GET /kvt/fs/voicemail/message.mp3';

const badAudio = (type, body) => ({
  at: AUDIO,
  answer: { headers: { 'Content-Type': type }, body },
});

/**
 * Keys are the values of the kind field. What a kind returns is spread over the common fields, so
 * the place set by the audio and login kinds wins over the one in the form.
 */
const kinds = {
  delay: () => ({ delay: Number(form.delay.value) }),
  silent: () => ({ silent: true }),
  cut: () => ({ cut: true }),
  hold: () => ({ hold: true }),
  refuse() {
    const status = Number(form.status.value);
    return { answer: { status, body: JSON.stringify({ code: status, message: 'Refused on purpose' }) } };
  },
  'audio-slow': () => ({ at: AUDIO, trickle: Number(form.delay.value) }),
  'audio-empty': () => badAudio('audio/mpeg', ''),
  'audio-page': () => badAudio('text/html', '<p>Please log in</p>'),
  'audio-noise': () => badAudio('audio/mpeg', 'These bytes are no sound.'),
  // Spoils just one login, whatever number the form has. The code is sent as text, unlike the
  // status of a refusal.
  login: () => ({
    at: 'attach',
    times: 1,
    answer: { body: JSON.stringify({ code: form.code.value, message: {} }) },
  }),
};

form.addEventListener('submit', (event) => {
  event.preventDefault();
  // Empty fields become undefined, and so does a count of 0.
  const common = {
    at: form.at.value || undefined,
    times: Number(form.times.value) || undefined,
    after: form.elements.after.checked || undefined,
  };
  void act('trouble', { ...common, ...kinds[form.kind.value]() });
});
byId('drop').addEventListener('click', () => act('dropLinks'));

export function troubleRow({ number, trouble: { at, delay, silent, cut, hold, trickle }, left }) {
  const words = [
    delay && `${delay} ms late`,
    trickle && `Trickles in for ${trickle} ms`,
    silent && 'No answer',
    cut && 'Connections break',
    hold && 'Answers wait',
  ];
  // The first word that applies wins. Trouble with none of these marks, such as a login code or a
  // false audio page, is shown as "Refused".
  const what = words.find(Boolean) || 'Refused';
  return el(
    'li',
    {},
    el('span', {}, `${what}: ${at ?? 'everywhere'}${left ? ` · ${left} more` : ''}`),
    el('button', { onclick: () => act('endTrouble', { number }) }, 'End'),
  );
}
