import { LOG } from '../../core/log.ts';
import { PSP_IDS, PSP_NAMES } from './ids.ts';
import { shortText } from '../../core/text/long-text.ts';
import { fromJson } from '../../core/utils/records.ts';

type PropertyName = keyof typeof PSP_IDS.Properties;
const structured = ['CallList', 'CallLocalAudioStats', 'CallRemoteAudioStats'] as const;
const ofSomebody = /^Call.*(Name|Number|Identity|IdentityId)$/;
type Structured = (typeof structured)[number];

/** What the app sends, by name. */
export type Request = Partial<Record<PropertyName, unknown>>;
/** What the stack has sent, by name. */
export type Properties = Partial<
  Record<Exclude<PropertyName, Structured>, string> & Record<Structured, object>
>;

export interface PspMessage {
  messageId: number;
  properties?: Record<string, unknown>;
}

/** A report of the native part to the app's side of the stack, or of that to the front. */
export interface PspCallback {
  type: string;
  code?: number;
  // oxlint-disable-next-line no-explicit-any -- each code has a record of its own, and it comes from outside
  msg?: any;
}

/** Gives a record other keys. Values that are no objects become texts; objects pass untouched. */
export function map(table: Readonly<Record<string, unknown>>, record: object): Record<string, unknown> {
  const mapped: Record<string, unknown> = {};
  for (const [key, value] of Object.entries(record)) {
    if (!Object.hasOwn(table, key)) LOG.e('PSP', `unknown id ${key}`);
    else if (value != null) mapped[String(table[key])] = typeof value === 'object' ? value : String(value);
  }
  return mapped;
}

/** Drops values of the wrong type: records in place of texts, and the reverse. */
export function named(properties?: object): Properties {
  const isSound = ([name, value]: [string, unknown]) =>
    (typeof value === 'object') === structured.includes(name as Structured);
  const read = Object.entries(map(PSP_NAMES.Properties, properties ?? {})).filter(isSound);
  const cut = ([name, value]: [string, unknown]) => [
    name,
    ofSomebody.test(name) ? shortText(String(value)) : value,
  ];
  return Object.fromEntries(read.map(cut));
}

/** A configuration comes as text, and is spliced in as it stands. */
export function messageText(messageId: number, properties?: Request | string): string {
  if (!properties) return JSON.stringify({ messageId });
  if (typeof properties === 'string') return `{"messageId":${messageId}, "properties":${properties}}`;
  return JSON.stringify({ messageId, properties: map(PSP_IDS.Properties, properties) });
}

export function readMessage(message: string | PspMessage): PspMessage {
  const read = typeof message === 'string' ? fromJson(message) : message;
  if (read === undefined) throw new Error('A message of the stack is no JSON');
  return read as PspMessage;
}

export const isFalse = (flag: unknown): boolean => /^false$/i.test(String(flag));

/** Hides an unpublished number. Its host is cut off first, as the log knows such numbers without one. */
function hideUnpublished(key: string, value: unknown): unknown {
  return LOG.obfuscate(key, typeof value === 'string' ? value.split('@')[0] : value);
}

/** A message as the log may have it: without configurations, contacts, tokens, digits and unpublished numbers. */
export function messageForLog({ messageId, properties }: PspMessage): string {
  const name = PSP_NAMES.Events[messageId];
  if (name === 'ConfigRedirectServerReceived' || name === 'ConfigDirectoryDownload') return name;
  const { CallDtmfSequence, String: pendingDigits } = PSP_IDS.Properties;
  const shown = { ...properties };
  for (const id of name === 'CallDtmf' ? [CallDtmfSequence, pendingDigits] : [CallDtmfSequence]) {
    if (id in shown) shown[id] = `${String(shown[id]).length} keys`;
  }
  const text = JSON.stringify({ messageId, properties: shown }, hideUnpublished);
  return name === 'ConfigRedirectServerFailed' ? text.replace(/[\da-f]{32}/, '[secret configToken]') : text;
}
