import { callIn } from '../company/calls/index.ts';
import type { Company } from '../company/company.ts';
import { notify } from '../company/notify.ts';
import type { Person } from '../company/people.ts';
import { askForPresence, setPrivacyForAll } from '../company/privacy.ts';
import { present } from '../company/ring-groups.ts';
import { Refusal } from '../front/messages.ts';
import { runAlarms } from '../service/alarms.ts';

/** The actions for the clock, places, privacy and groups. */
export const reachActions = (company: Company, personOf: (name: string) => Person) => ({
  /** Moves the clock to a time, or forward by minutes. Alarms in between run. Gives the new time. */
  moveClock({ to, minutes = 0 }: { to?: string; minutes?: number }): string {
    const ahead = (to ? Date.parse(to) - Date.now() : company.clock.ahead) + minutes * 60_000;
    if (Number.isNaN(ahead)) throw new Refusal(400, 'That is no time');
    company.clock.ahead = ahead;
    runAlarms(company);
    return new Date(Date.now() + ahead).toISOString();
  },

  /** Adds one of the company's places, or moves the one of that name. In degrees and metres. */
  setPlace({
    name,
    lat,
    lng,
    radius = 200,
  }: {
    name: string;
    lat: number;
    lng: number;
    radius?: number;
  }): void {
    const { locations } = company;
    const known = locations.find((location) => location.name === name);
    const id = known?.id ?? Math.max(10_000, ...locations.map((location) => location.id)) + 1;
    const place = {
      id,
      name,
      latitude: Math.round(lat * 1e6),
      longitude: Math.round(lng * 1e6),
      radius,
      units: 'METERS',
    };
    if (known) Object.assign(known, place);
    else locations.push(place);
    for (const person of new Set([...company.sessions].map((each) => each.person)))
      notify(company, person, 2004);
  },

  setPrivacy: ({ on }: { on: boolean }) => setPrivacyForAll(company, on ? 'enabled' : 'disabled'),
  askForPresence: ({ from, to }: { from: string; to: string }) =>
    askForPresence(company, personOf(from), personOf(to)),

  /** Makes a call from outside to a group's number. */
  callGroup: ({ group }: { group: string }) => void callIn(company, { number: '+442079460123' }, group),
  setMember({ person, group, isMember }: { person: string; group: string; isMember: boolean }): void {
    const members = company.ringGroups.find(({ number }) => number === group)?.members;
    if (!members) throw new Refusal(404, `No group has the number ${group}`);
    if (isMember) members.set(personOf(person), present());
    else members.delete(personOf(person));
    notify(company, personOf(person), 2064, { groupNumber: group });
  },
});
