import { dialStringForLog } from '../../core/text/dialled.ts';
import { post } from '../../core/bus.ts';
import { holdoff } from '../../core/utils/holdoff.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { asList, asText, isRecord, isTrue, stringifyError } from '../../core/utils/records.ts';
import { msSince } from '../../core/utils/waiting.ts';
import { SERVICES } from '../../server/services/index.ts';
import { ContactHelper } from './helper.ts';
import { ContactQuery } from './query.ts';
import type { ExternalContact } from './types.ts';
import type { ExternalMapping } from './search-entries.ts';

const TAG = 'Contacts';

/** What a search gives in place of a list. */
export const SEARCH_PENDING = -1;
export const SEARCH_FAILED = -2;
export const SEARCH_TOO_MANY = -3;

type Found = ExternalContact[] | typeof SEARCH_PENDING | typeof SEARCH_FAILED | typeof SEARCH_TOO_MANY;

/**
 * How long somebody must have stopped typing before the server is asked, as it then searches other companies'
 * directories; and how long answers and failures are remembered. In ms.
 */
const PAUSE = 3000;
const EXPIRATION = 15 * 60_000;
const FAILURE_EXPIRATION = 5000;

/** How many answers are remembered, and the shortest text that is searched for. */
const MOST_ANSWERS = 6;
const SHORTEST = 2;

interface Answer {
  /** Null when the search has failed. */
  contacts: ExternalContact[] | null;
  /** The server has found more people than it sent. */
  isCut: boolean;
  /** Taken from the answer to a shorter text, not from the server. */
  isNarrowed: boolean;
  /** When the answer came, in ms since 1970. */
  time: number;
  /** How long the answer holds, in ms. */
  life: number;
}

const NOBODY: Answer = { contacts: [], isCut: false, isNarrowed: false, time: 0, life: Infinity };

/** Answers by the text that was searched for, the oldest first. */
const answers = new Map<string, Answer>();
const running = new Set<string>();
/** The text for which the server will be asked once the pause is over. */
let pending = '';
const pause = new holdoff(nullFunc);

/**
 * People of other companies. The server is only asked if the caller wants that, and after a pause unless it can't wait;
 * a finished search is told of on the bus.
 */
export function getExternalContacts(query: string, max = 0, asksServer = false, immediately = false): Found {
  const shown = dialStringForLog(query);
  LOG.d(TAG, `getExternalContacts(${shown}, ${max}) queryServer: ${asksServer}, immediately: ${immediately}`);
  const isShort = query.trim().length < SHORTEST;
  const answer = isShort ? NOBODY : (lookUp(query) ?? narrow(query));
  if (answer) {
    pending = '';
    return readAnswer(answer, max);
  }
  if (query === pending || running.has(query)) return SEARCH_PENDING;
  if (!asksServer) return [];
  if (immediately) void search(query);
  else searchLater(query);
  return SEARCH_PENDING;
}

function searchLater(query: string): void {
  pending = query;
  pause.delay(PAUSE, () => {
    // Cancelled: a later text was answered without the server.
    if (pending !== query) return;
    pending = '';
    void search(query);
  });
}

function readAnswer({ contacts, isCut }: Answer, max: number): Found {
  if (isCut) return SEARCH_TOO_MANY;
  return contacts ? contacts.slice(0, max || undefined) : SEARCH_FAILED;
}

function lookUp(query: string): Answer | undefined {
  const answer = answers.get(query);
  if (!answer || msSince(answer.time) <= answer.life) return answer;
  answers.delete(query);
  return undefined;
}

/**
 * Filters the cached answer to a shorter text: whoever matches a text also matches its beginning. The server may match
 * in other ways than the app, such as without accents, so it is asked if nobody would be left.
 */
function narrow(query: string): Answer | undefined {
  for (const shorter of [...answers.keys()].toReversed()) {
    const answer = query.startsWith(shorter) ? lookUp(shorter) : undefined;
    if (!answer?.contacts || answer.isCut) continue;
    const contacts = new ContactQuery(query).filter([...answer.contacts]);
    if (answer.contacts.length > 0 && contacts.length === 0) return undefined;
    if (answer.isNarrowed) answers.delete(shorter);
    const narrowed = { ...answer, contacts, isNarrowed: true };
    answers.set(query, narrowed);
    return narrowed;
  }
  return undefined;
}

async function search(query: string): Promise<void> {
  LOG.d(TAG, `queryExternalContacts(${dialStringForLog(query)}) exec`);
  running.add(query);
  const answer = await ask(query);
  running.delete(query);
  answers.delete(query);
  answers.set(query, answer);
  for (const oldest of answers.keys()) {
    if (answers.size <= MOST_ANSWERS) break;
    answers.delete(oldest);
  }
  const { contacts } = answer;
  post('extcontacts', { type: 'list', query, success: contacts !== null, count: contacts?.length ?? 0 });
}

async function ask(query: string): Promise<Answer> {
  try {
    const { contacts, mapping, sizeLimitExceeded } = (await SERVICES.getExternalContacts(query)) as Partial<
      Record<string, unknown>
    >;
    const hits = asList(contacts).filter(isRecord);
    LOG.d(TAG, `queryExternalContacts(${dialStringForLog(query)}) - contacts found: ${hits.length}`);
    if (mapping && typeof mapping === 'object') {
      const found = hits.map((hit, index) => contactOf(hit, mapping, `${query}_#${index}`));
      return {
        ...NOBODY,
        contacts: found,
        isCut: isTrue(sizeLimitExceeded),
        time: Date.now(),
        life: EXPIRATION,
      };
    }
    LOG.d(TAG, `queryExternalContacts(${dialStringForLog(query)}) - mapping is missing`);
  } catch (error) {
    LOG.e(TAG, `queryExternalContacts(${dialStringForLog(query)}) failed: ${stringifyError(error)}`);
  }
  return { ...NOBODY, contacts: null, time: Date.now(), life: FAILURE_EXPIRATION };
}

/** The mapping says under which key the hits hold each field. */
function contactOf(hit: Record<string, unknown>, mapping: ExternalMapping, id: string): ExternalContact {
  const value = (key?: string) => (key && Object.hasOwn(hit, key) ? hit[key] : undefined);
  const contact = { isExternal: true, id: `External_${id}`, pictureUrl: asText(value(mapping.pictureUrl)) };
  const hasChannels = value(mapping.channelsServiceEnabled);
  if (hasChannels !== undefined) Object.assign(contact, { channelsServiceEnabled: hasChannels });
  ContactHelper.setContactSearchString(hit, contact as ExternalContact, mapping);
  return contact as ExternalContact;
}
