// Has a colleague start a meet and act in it, and sets the conferencing server's switches.
import { act, byId } from './dom.js';

const form = byId('meet');
form.addEventListener('submit', (event) => {
  event.preventDefault();
  void act(event.submitter.value, Object.fromEntries(new FormData(form)));
});
byId('conferencing').addEventListener('change', ({ target }) =>
  act('setConferencing', { [target.name]: target.type === 'checkbox' ? target.checked : target.value }),
);
