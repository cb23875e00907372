import { comparableNumber } from '../../core/text/search.ts';
import { rangesOf, wordsOf } from '../word-query.ts';
import type { VoicemailMessage } from './message.ts';

/** What somebody typed to find a message. */
export class VmQuery {
  readonly query: readonly string[];

  constructor(text?: string) {
    this.query = wordsOf(text);
  }

  /** Whether every word is in the caller's name, or in the number of one who has none. What matched is marked. */
  matches(message: VoicemailMessage): boolean {
    const field = message.callerDisplayName ? 'callerDisplayName' : 'callerID';
    const text = message[field] ?? '';
    const said = comparableNumber(text);
    const isMatch = this.query.every((word) => said.includes(word));
    message.highlightSection = isMatch ? { [field]: rangesOf(this.query, text) } : {};
    return isMatch;
  }
}
