import { isMinServer } from '../../server/settings/versions/compare.ts';
import { isReachableForChat } from '../../items/person/presence.ts';
import type { Person } from '../../items/records.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { getPrimEmail } from '../../store/contacts/helper.ts';

/** Who can be picked. */
export interface PickRules {
  /** Offers only people who can be written to. */
  chatSelect?: boolean;
  /** Leaves out whoever is on the home page already. */
  shortcutSelect?: boolean;
  /** On old servers, offers only people who have the channels service. */
  channelSelect?: boolean;
  requireEmail?: boolean;
  /** Whether the typed text itself can be chosen. It has to pass the test. */
  allowRawValues?: boolean;
  validateRawValues?: (text: string) => boolean;
}

/** A typed text, such as a mail address, in the place of a contact. */
export interface RawValue {
  id: string;
  firstName: string;
  lastName: string;
  value: string;
  rawValue: true;
}

/** The address alone, of what people copy out of a mail: "Joe Doe <joe@example.com>", or one with a comma behind it. */
const addressIn = (text: string): string =>
  /<(.+)>/.exec(text)?.[1] ?? text.replace(/^mailto:|[.,;]+$/gi, '');

export function rawValueOf(
  typed: string,
  { allowRawValues, validateRawValues }: PickRules,
): RawValue | undefined {
  const text = validateRawValues ? addressIn(typed) : typed;
  if (!allowRawValues || !text || !(validateRawValues?.(text) ?? true)) return undefined;
  return { id: `raw_value_${text}`, firstName: text, lastName: '', value: text, rawValue: true };
}

/** Why somebody can't be picked, for the log; empty when they can. */
export function refusalOf(person: Person, rules: PickRules): string {
  const who = `Selected contact ${person.firstName} ${person.lastName}`;
  const isUnselectable = rules.shortcutSelect
    ? SHORTCUTS.checkForShortcut(person.id, SHORTCUTS.CONTACT)
    : rules.chatSelect && (person._isPersonal || !isReachableForChat(person));
  if (isUnselectable) return 'Contact cannot be selected';
  if (rules.channelSelect && !person.channelsServiceEnabled && !isMinServer('7.3.'))
    return `${who} Davava disabled`;
  return rules.requireEmail && !getPrimEmail(person) ? `${who} has no email` : '';
}
