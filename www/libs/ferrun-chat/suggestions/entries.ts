import { uniqBy } from 'es-toolkit';
import { oldestFirst, timeOf, type Message } from '../records/message.ts';
import { metadataOf, type Results, type SuggestionMetadata } from './results.ts';

/** A suggestion in the list. A change makes a new record, by which a card knows that it has to draw itself again. */
export interface SuggestionEntry {
  readonly messageId: string;
  readonly createdOn: string;
  readonly body: SuggestionMetadata;
  /** The body as it came, with fields that aren't known here: archiving writes it back. */
  readonly bodyText: string;
  readonly archived: boolean;
  readonly isStartOfDay: boolean;
  readonly articleExpanded: boolean;
  readonly faqExpanded: boolean;
  /** The answers. Missing until a panel is opened. */
  readonly results?: Results | 'loading' | 'failed';
}

/** Throws for a body that is no JSON record. */
export const entryOf = ({ messageId, createdOn, body, tag }: Message): SuggestionEntry => ({
  messageId,
  createdOn,
  body: metadataOf(body),
  bodyText: body,
  archived: String(tag).toLowerCase() === 'archived',
  isStartOfDay: false,
  articleExpanded: false,
  faqExpanded: false,
});

/** The element id of its card's first line. */
export const cardIdOf = ({ body, archived }: SuggestionEntry): string =>
  `${body.parentMessageId}-${archived ? 'archive' : 'active'}`;

/** Joins two lists, oldest first and each suggestion once. One that is held already stays as it is. */
export function merged(
  held: readonly SuggestionEntry[],
  more: readonly SuggestionEntry[],
): SuggestionEntry[] {
  return withDayLines(uniqBy([...held, ...more], ({ messageId }) => messageId).sort(oldestFirst));
}

/** Marks the first card of each day, which shows the date. */
export function withDayLines(entries: readonly SuggestionEntry[]): SuggestionEntry[] {
  let dayEnd = -Infinity;
  return entries.map((entry) => {
    const time = timeOf(entry.createdOn);
    const isStartOfDay = !entry.archived && time >= dayEnd;
    if (isStartOfDay) dayEnd = new Date(time).setHours(24, 0, 0, 0) || 0;
    return isStartOfDay === entry.isStartOfDay ? entry : { ...entry, isStartOfDay };
  });
}
