// The administrator's settings, today's code for the extended settings, and the users' reports.
import { act, byId, draw, el } from './dom.js';

const admin = byId('admin');
admin.addEventListener('change', () => {
  // Settings with an empty choice are left out, so they are absent rather than false. The server
  // replaces the whole set with what is sent here, so all the others must be sent each time, not
  // just the changed one.
  const said = [...new FormData(admin)].filter(([, value]) => value);
  void act('setAdminSettings', Object.fromEntries(said.map(([name, value]) => [name, value === 'on'])));
});

const form = byId('accounts');
/**
 * Read anew at each event, so that an action goes to whoever is chosen at that moment.
 */
const person = () => form.person.value;
byId('demand-password').addEventListener('click', () => act('demandNewPassword', { person: person() }));
form.calendar.addEventListener('change', () =>
  act('allowCalendar', { person: person(), allowed: form.calendar.value === 'on' }),
);
form.selfDeployment.addEventListener('change', () =>
  act('allowSelfDeployment', { person: person(), allowed: form.selfDeployment.value === 'on' }),
);
form.cloudUpdates.addEventListener('change', () =>
  act('allowCloudUpdates', { person: person(), allowed: form.cloudUpdates.value === 'on' }),
);
form.linkLife.addEventListener('change', () => act('setLinkLife', { seconds: form.linkLife.valueAsNumber }));
form.shortest.addEventListener('change', () =>
  act('setPasswordRules', { minimumLength: form.shortest.valueAsNumber }),
);

export function drawReports({ dayCode, reports }) {
  byId('day-code').textContent = dayCode;
  // A file is addressed by its position in the report's list, counted from 0. The name serves only
  // as the label and for the download, so the order must match the server's.
  const links = (files, report) =>
    files.flatMap((name, file) => [
      ' ',
      el('a', { href: `/control/report/${report}/${file}`, download: name }, name),
    ]);
  draw(
    'reports',
    reports,
    ({ from, brief, files }, report) => el('li', {}, `${from}: ${brief}`, ...links(files, report)),
    'None yet',
  );
}
