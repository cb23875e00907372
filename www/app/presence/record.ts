import { isEqual } from 'es-toolkit';
import { shortText } from '../core/text/long-text.ts';
import { asList, asText, isObject, isRecord } from '../core/utils/records.ts';

/** The bus message of each change of the user's own presence. */
export const USER_PRESENCE_CHANGED = 'userPresenceChanged' as const;

/** What the call server says of a phone: its states in lower case, separated by commas. */
export interface DeviceReport {
  number: string;
  status?: string;
}

/** Somebody's presence, as the server last told it. Members that nobody here reads are kept as well. */
export interface PresenceRecord {
  /** The person's login. */
  id: string;
  source?: string;
  notification?: PresenceNotification;
}

export interface PresenceNotification {
  availabilities?: { availability?: readonly string[] };
  /** In any case: idle, ringing, offhook, in a call, dnd or offline. */
  telephonyState?: string;
  imState?: string;
  statusName?: string;
  /** What the person says to everybody. */
  inlineText?: string;
  /** A kind of calendar entry, a blank, and a time in ms. */
  calendarAdv?: string;
  /** "true" when the person hides it. */
  presencePrivacyValue?: string;
  /** Only the user's own presence has this and the next field. */
  devices?: { deviceStatus?: readonly DeviceReport[] };
  primaryDestination?: string;
}

const texts = [
  'telephonyState',
  'imState',
  'statusName',
  'inlineText',
  'calendarAdv',
  'presencePrivacyValue',
  'primaryDestination',
] as const;

/** Reads a record from the server, without its invalid fields. Undefined if it names nobody. */
export function readRecord(message: unknown): PresenceRecord | undefined {
  const id = isRecord(message) && asText(message.id);
  if (!id) return undefined;
  const record = { ...message, id } as PresenceRecord;
  if (isRecord(message.notification)) record.notification = readNotification(message.notification);
  else delete record.notification;
  return record;
}

function readNotification(sent: Record<string, unknown>): PresenceNotification {
  const read = { ...sent };
  for (const name of texts) {
    const value = sent[name];
    if (isObject(value) || value === undefined || value === null) delete read[name];
    else read[name] = String(value);
  }
  if (read.statusName) read.statusName = shortText(read.statusName as string);
  if ('availabilities' in sent) {
    const kinds = listIn(sent.availabilities, 'availability');
    read.availabilities = { availability: kinds.filter((kind) => typeof kind === 'string') };
  }
  if ('devices' in sent) {
    const reports = listIn(sent.devices, 'deviceStatus').filter(isRecord);
    read.devices = {
      deviceStatus: reports.map((report) => ({
        ...report,
        number: asText(report.number),
        status: asText(report.status).toLowerCase().replace(/\s/g, ''),
      })),
    };
  }
  return read;
}

const listIn = (holder: unknown, name: string): readonly unknown[] =>
  asList(isRecord(holder) ? holder[name] : holder);

/** Whether the server has refused or ended the subscription. Any other record has at least two fields. */
export function isRefusal({ notification = {} }: PresenceRecord): boolean {
  const { message } = notification as { message?: { message?: unknown } };
  return message?.message === 'Subscription terminated' || Object.keys(notification).length < 2;
}

/** Compares two records without their sequence number, which differs in each push. */
export function isSameRecord(a: PresenceRecord, b: PresenceRecord): boolean {
  return isEqual({ ...a, wspSeq: 0 }, { ...b, wspSeq: 0 });
}
