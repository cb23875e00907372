// Has colleagues act in a team channel, and switches faults of the collaboration service on.
import { act, byId } from './dom.js';

const form = byId('channel');
form.addEventListener('submit', (event) => {
  event.preventDefault();
  void act('postInChannel', Object.fromEntries(new FormData(form)));
});
byId('channel-faults').addEventListener('change', ({ target }) =>
  act('setChannelFaults', { [target.name]: target.type === 'checkbox' ? target.checked : target.value }),
);
byId('meet-type').addEventListener('change', ({ target }) => act('setMeetType', { meetType: target.value }));
byId('end-channel-tokens').addEventListener('click', () => act('endChannelTokens'));
byId('announce-channel-tokens').addEventListener('click', () => act('announceChannelTokens'));
