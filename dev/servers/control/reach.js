// Moves the company's clock and places, and changes privacy and groups.
import { act, byId } from './dom.js';

const form = byId('reach');
/**
 * The action answers with the new time in ISO form, and the page shows it in the browser's own
 * time zone.
 */
const moveClock = async (how) =>
  (byId('clock').textContent = new Date(await act('moveClock', how)).toLocaleString());

/**
 * The keys are the values of the form's submit buttons, so a new button needs an entry here. Each
 * deed picks the fields it wants by name.
 */
const deeds = {
  hour: () => moveClock({ minutes: 60 }),
  day: () => moveClock({ minutes: 24 * 60 }),
  // An empty field does nothing. A date with a time but no zone counts as local, so at UTC+1 09:00
  // is sent as 08:00Z.
  time: ({ time }) => time && moveClock({ to: new Date(time).toISOString() }),
  place: ({ name, lat, lng }) => act('setPlace', { name, lat: Number(lat), lng: Number(lng) }),
  privacyOn: () => act('setPrivacy', { on: true }),
  privacyOff: () => act('setPrivacy', { on: false }),
  ask: ({ from, person }) => act('askForPresence', { from, to: person }),
  call: ({ group }) => act('callGroup', { group }),
  join: ({ person, group }) => act('setMember', { person, group, isMember: true }),
  leave: ({ person, group }) => act('setMember', { person, group, isMember: false }),
};

form.addEventListener('submit', (event) => {
  event.preventDefault();
  void deeds[event.submitter.value](Object.fromEntries(new FormData(form)));
});
