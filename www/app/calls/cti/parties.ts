import { shortText } from '../../core/text/long-text.ts';
import { PRIVATE_NUMBER } from '../../core/text/unpublished-numbers.ts';
import { getDisplayString } from '../../core/text/names.ts';
import { USER } from '../../server/user/index.ts';
import { PHONE_CACHE } from '../../store/numbers/phone-index.ts';
import type { ConfParticipant } from '../model/call.ts';
import type { CtiCallEvent } from '../model/cti-event.ts';

/**
 * The others in a conference, from entries like "PARTY[2002|Bob Hale|]". The third field marks a private number. A name
 * may hold the same signs, as in "Bob Hale [Berlin]".
 */
export function parseParties({ PARTIES = '', THIS_DEVICE_NUM: own }: CtiCallEvent): ConfParticipant[] {
  return PARTIES.split('PARTY[').flatMap((entry) => {
    const [number = '', ...rest] = entry.slice(0, entry.lastIndexOf(']')).split('|').map(shortText);
    const privacy = rest.pop();
    if (!rest.length || number === own) return [];
    const isPrivate = privacy === PRIVATE_NUMBER && USER.account.pbxType === 'VORLUND_7710';
    return participant(isPrivate ? PRIVATE_NUMBER : number, shortText(rest.join('|')));
  });
}

function participant(displayNumber: string, srcLabel: string): ConfParticipant {
  const contact = PHONE_CACHE.getContact(displayNumber);
  const displayLabel = getDisplayString(contact?.firstName, contact?.lastName, srcLabel || displayNumber);
  return { displayLabel, displayNumber, contact, srcLabel };
}

/** Who has left the conference. Servers don't always write a number as they did before. */
export function findDropped(
  participants: readonly ConfParticipant[],
  number: string,
  { DI2_DROPPED_DEVICE_NAME: name, DI2_DROPPED_DEVICE_PRIV_DN: privacy }: CtiCallEvent,
): ConfParticipant | undefined {
  const hasNumber = ({ displayNumber }: ConfParticipant) => displayNumber === number;
  const hasName = ({ srcLabel }: ConfParticipant) => Boolean(name) && srcLabel === name;
  if (number === PRIVATE_NUMBER || privacy === '1')
    return participants.find((each) => hasName(each) && hasNumber(each));
  const digits = digitsOf(number);
  const hasDigits = ({ displayNumber }: ConfParticipant) =>
    digits !== '' && digitsOf(displayNumber) === digits;
  return participants.find(hasNumber) ?? participants.find(hasName) ?? participants.find(hasDigits);
}

const digitsOf = (number: string) => number.replace(/\D/g, '');
