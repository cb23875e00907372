import { accountOf, type Destination } from '../account.ts';
import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import { statusOf } from '../presence.ts';
import { remoteDeviceId } from '../terminal.ts';
import { deskOf, remoteExtension, type Phone } from './phone.ts';
import type { Identity } from './records.ts';

// Decides by people's current status where calls to them go.

/** A phone outside. It has no events, and somebody has to answer it there. */
const outside = (number: string): Phone => ({ number, silent: true });

export type Route = Phone[] | 'mailbox';

/** The phones for a status's ids. 0 means the desk phone, and the personal ring group means its members. */
function routeTo(company: Company, person: Person, ids: readonly number[]): Route {
  const { destinations } = accountOf(company, person);
  const named = destinations.filter(
    ({ id, type }) => ids.includes(id) || (type === 'DeskPhone' && ids.includes(0)),
  );
  const isMember = ({ prgIndex }: Destination) =>
    Number(prgIndex) > 0 && named.some(({ type }) => type === 'PRG');
  const ringing = destinations.filter((each) => named.includes(each) || isMember(each));
  const has = (wanted: string) => ringing.some(({ type }) => type === wanted);
  if (has('Voicemail')) return 'mailbox';
  const mobiles = ringing.filter(({ type }) => type === 'Other').map(({ number }) => outside(number));
  const isSoftphoneWanted = has('SoftPhone') || (has('DeskPhone') && !company.softphones);
  // First, as the app recognises by this leg that both reports are about the same call.
  const softphones = isSoftphoneWanted ? (company.phones.get(person) ?? []) : [];
  return [...softphones, ...(has('DeskPhone') ? [deskOf(person)] : []), ...mobiles];
}

export function routeOf(company: Company, person: Person): Route {
  const status = statusOf(company, person);
  if (status.unconditionalCtiDeviceId === remoteDeviceId)
    return [outside(String(status.selectedRemoteExtension ?? remoteExtension))];
  return routeTo(company, person, status.destinationIds.destinationId);
}

const TO_MAILBOX = -1;

/** Where to divert the call; undefined if the status leaves that to the call server, or wants none. */
export function forwardOf(
  company: Company,
  person: Person,
  when: 'Busy' | 'NoAns',
  caller: Identity,
): Route | undefined {
  const type = `Forward${when}${caller.person ? 'Int' : 'Ext'}`;
  const id =
    statusOf(company, person).forwardList.forward.find((each) => each.type === type)?.destinationId ?? 0;
  if (id === TO_MAILBOX) return 'mailbox';
  const route = id > 0 ? routeTo(company, person, [id]) : [];
  return route.length ? route : undefined;
}

/** The person as those see them whom they call. */
export function callerOf(company: Company, person: Person): Identity {
  const { cliNumber, cliNumberType } = statusOf(company, person);
  if (cliNumberType === 'restricted') return { number: person.extension, person, withheld: true };
  return { number: String(cliNumber || person.extension), person };
}
