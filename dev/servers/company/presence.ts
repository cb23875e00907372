import { accountOf, softphoneOf, standardStatuses, type Status } from './account.ts';
import { remoteExtension } from './calls/phone.ts';
import { findPerson, type Company } from './company.ts';
import type { Doing, Person } from './people.ts';
import { send, type Session } from './sessions.ts';

const standard = standardStatuses();

/** The statuses that the person can choose from. */
export function statusesOf(company: Company, person: Person): Status[] {
  return company.accounts.get(person.id)?.statuses ?? standard;
}

export function statusOf(company: Company, person: Person): Status {
  const statuses = statusesOf(company, person);
  return statuses.find(({ id }) => id === person.now.statusId) ?? statuses[0] ?? standard[0]!;
}

export const isDnd = (status: Status) => status.deviceSettings.deviceSetting.includes('DoNotDisturb');

/** A person's presence as a watcher gets it: always the complete record. */
export function presenceRecord(
  company: Company,
  person: Person,
  watcher: Person,
  details = false,
): Record<string, unknown> {
  if (hidesFrom(company, person, watcher)) {
    return {
      availabilities: { availability: [] },
      telephonyState: 'offline',
      imState: 'Offline',
      statusName: '',
      presencePrivacyValue: 'true',
    };
  }
  const { now } = person;
  const status = statusOf(company, person);
  const record = {
    availabilities: { availability: availability(now, status) },
    telephonyState: now.phone === 'idle' && isDnd(status) ? 'dnd' : now.phone,
    imState: !now.signedIn ? 'Offline' : now.away ? 'Away' : 'Idle',
    statusName: status.name,
    inlineText: now.message ?? '',
    ...(now.calendar && { calendarAdv: `${now.calendar} ${endOfHour()}` }),
  };
  if (!details || person !== watcher) return record;
  const numbers = accountOf(company, person).destinations.map(({ number }) => number);
  if (company.callServer === 'KOLBREK_TQ_SEVEN') numbers.push(remoteExtension);
  const registered = [...(company.phones.get(person) ?? [])].map(({ number }) => number);
  const isOff = (number: string) => softphoneOf(company, person, number) && !registered.includes(number);
  const statusOfPhone = (number: string) =>
    isOff(number) && !company.softphonesOnline ? 'Offline' : 'Online, idle';
  return {
    ...record,
    devices: { deviceStatus: numbers.map((number) => ({ number, status: statusOfPhone(number) })) },
    primaryDestination: 'deskphone',
  };
}

/** Calls are possible in all states of the phone but one, as a client takes a person without them for offline. */
function availability(now: Doing, status: Status): string[] {
  const chosen = now.signedIn ? status.availabilities.availability : [];
  const free = !now.away && now.phone === 'idle' && !now.calendar;
  return [
    ...(now.phone === 'offline' ? [] : ['AvailableCall']),
    ...chosen.filter((kind) => kind === 'AvailableIM' || (kind === 'AvailableVideo' && free)),
  ];
}

/** "enabled" if the person hides their presence. At the start, only Kim does. */
export function privacyOf(company: Company, person: Person): unknown {
  const own = company.accounts.get(person.id)?.info.presencePrivacyAccountSettings;
  return own ?? company.privacy.everybody ?? (person.login === 'kim' ? 'enabled' : 'disabled');
}

function hidesFrom(company: Company, person: Person, watcher: Person): boolean {
  const isPrivate = company.privacy.enterprise === 'enabled' && privacyOf(company, person) === 'enabled';
  return isPrivate && person !== watcher && !company.accounts.get(person.id)?.allowed.has(watcher.address);
}

const endOfHour = () => new Date().setMinutes(60, 0, 0);

/**
 * Shows a person's presence to a session from now on, and sends the present state. Refused if the session already
 * watches too many.
 */
export function watch(company: Company, session: Session, login: string, details: boolean): void {
  const person = findPerson(company, login);
  const accepted = person && (session.watching.has(login) || session.watching.size < session.limit);
  if (accepted) session.watching.set(login, details);
  setTimeout(() => {
    if (accepted) sendPresence(company, session, person, details);
    else sendRecord(session, login, { message: { message: 'Subscription terminated' } });
  }, company.presenceDelay).unref();
}

/** Sends a person's present state to everybody who watches them. */
export function presenceChanged(company: Company, person: Person): void {
  for (const session of company.sessions) {
    const details = session.watching.get(person.address);
    if (details !== undefined) sendPresence(company, session, person, details);
  }
}

export function change(company: Company, person: Person, now: Partial<Doing>): void {
  Object.assign(person.now, now);
  presenceChanged(company, person);
}

function sendPresence(company: Company, session: Session, person: Person, details: boolean): void {
  const record = presenceRecord(company, person, session.person, details);
  // People and the states of their phones are told in capitals, which mean the same.
  const telephonyState = String(record.telephonyState).toUpperCase();
  sendRecord(session, person.address.toUpperCase(), { ...record, telephonyState });
}

function sendRecord(session: Session, id: string, notification: object): void {
  send(session, { source: 'pres', id, notification });
}
