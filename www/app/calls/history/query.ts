import { comparableNumber } from '../../core/text/search.ts';
import { obfuscatedNumber } from '../../store/contacts/helper.ts';
import { rangesOf, wordsOf } from '../word-query.ts';
import type { CallLogItem } from './entry.ts';

/** What somebody typed to find a call. */
export class CallQuery {
  readonly query: readonly string[];

  constructor(text?: string) {
    this.query = wordsOf(text);
  }

  /** Whether every word is found. What matched in the first name is marked in the call. */
  matches(call: CallLogItem): boolean {
    const { phoneNumber, device, firstName, lastName } = call;
    const fields = [obfuscatedNumber(phoneNumber), obfuscatedNumber(device), firstName, lastName];
    const text = fields.map(comparableNumber).join(' ');
    const isMatch = this.query.every((word) => text.includes(word));
    const ranges = isMatch ? rangesOf(this.query, firstName) : [];
    call.highlightSection = ranges.length > 0 ? { firstName: ranges } : {};
    return isMatch;
  }
}
