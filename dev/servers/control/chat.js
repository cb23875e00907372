// Lets colleagues chat, and makes trouble for chats.
import { act, byId } from './dom.js';

const form = byId('chat');
form.addEventListener('submit', (event) => {
  event.preventDefault();
  const { from, to, text, count } = Object.fromEntries(new FormData(form));
  void act(event.submitter.value, { from, to, text, count: Number(count) });
});
