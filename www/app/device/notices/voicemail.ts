import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { PRIVATE_NUMBER } from '../../core/text/unpublished-numbers.ts';
import { slots } from '../../core/slots.ts';
import { getDisplayString } from '../../core/text/names.ts';
import { obfuscatedNumber } from '../../store/contacts/helper.ts';
import { PHONE_CACHE } from '../../store/numbers/phone-index.ts';
import { raise, remove, removeStanding } from './raise.ts';

interface Message {
  callerID?: string | null;
  callerDisplayName?: string | null;
  receivedDate?: string | number;
  fax?: unknown;
}

/** The id of the notice that names nobody. */
const WAITING = 2002;

/** iOS has no types: its notices are an id, a title and a text. */
function setOnIos(id: string, title: string, text: string): void {
  (slots.PLATFORM_PLUGIN?.setNotification as ((...values: string[]) => void) | undefined)?.(id, title, text);
}

function senderOf({ callerID, callerDisplayName }: Message): string {
  const isWithheld = !callerID || callerID === PRIVATE_NUMBER;
  const shown = isWithheld ? Locale.S.UnknownCaller : obfuscatedNumber(callerID);
  const contact = PHONE_CACHE.getContact(callerID);
  if (contact) return getDisplayString(contact.firstName, contact.lastName, shown);
  return (isWithheld && callerDisplayName) || shown;
}

/** Notifies the user of new messages. Without a list, the server only says that something waits. */
export function notifyVoicemail(messages?: readonly Message[]): void {
  const { Dravix, NewVoiceMail } = Locale.S;
  if (!messages)
    return build.ios ? setOnIos(`vm${WAITING}`, Dravix, NewVoiceMail) : raise('voicemail', WAITING, Dravix);
  for (const message of messages) {
    const { callerID, receivedDate, fax } = message;
    if (build.ios) setOnIos(`vm${receivedDate}${callerID}`, NewVoiceMail, senderOf(message));
    else raise(fax ? 'fax' : 'voicemail', Number(callerID?.replace(/\D/g, '')) || WAITING, senderOf(message));
  }
}

export function clearVoicemail(): void {
  if (build.ios) slots.PLATFORM_PLUGIN?.clearNotification(`vm${WAITING}`);
  else remove('voicemail', build.win10 ? undefined : WAITING);
}

/** Removes the notices that name somebody, too. */
export function clearHeardVoicemails(): void {
  removeStanding('voicemail');
  removeStanding('fax');
}
