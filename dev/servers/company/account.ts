import { createHash } from 'node:crypto';
import { buildSettings } from '../../../www/start/settings.ts';
import type { CallThrough } from './calls/index.ts';
import type { Claim } from './claims.ts';
import type { Company } from './company.ts';
import type { Recording } from './mailbox.ts';
import { notify } from './notify.ts';
import { numberInId, type Person } from './people.ts';
import { send } from './sessions.ts';
import type { Terminal } from './terminal.ts';
import { pick, randomRow } from './random.ts';
import { seedShortcuts, type KeystoreEntry } from './keystore.ts';

type Fields = Record<string, unknown>;

export interface Destination extends Fields {
  id: number;
  label: string;
  number: string;
  type: string;
}

export interface Status extends Fields {
  id: number;
  name: string;
  imInlineText?: string;
  deviceSettings: { deviceSetting: string[] };
  availabilities: { availability: string[] };
  destinationIds: { destinationId: number[] };
  forwardList: { forward: { destinationId: number; type: string }[] };
}

/** Sets a status at a time of day in its zone, on the days whose bits are set: the lowest is Sunday. */
export interface Alarm {
  id: number;
  activeFlag: boolean;
  daysToTrigger: number;
  hour: number;
  min: number;
  statusId: number;
  timezone: string;
}

interface CallEntry {
  id: string;
  type: 'INCOMING' | 'OUTGOING' | 'MISSED';
  firstName: string;
  lastName: string;
  phoneNumber: string;
  contactId?: string;
  device: string;
  /** In ISO 8601, with three decimals for the seconds. */
  duration: string;
  date: string;
  sessionUuid: string;
  unread: boolean;
  companyName: string;
  departmentName: string;
}

/** A group of contacts, made by the person or by the administrator. */
export interface Group {
  id: number;
  name: string;
  type: string;
  isEditable: boolean;
  members: Set<string>;
}

/** What the server stores for a person besides the directory. Made when first needed, as most people never log in. */
export interface Account {
  /** Fields that were set on the account's record. They replace those of the company. */
  info: Fields;
  destinations: Destination[];
  statuses: Status[];
  calendar: Fields;
  terminal: Terminal;
  alarms: Alarm[];
  groups: Group[];
  /** Counts up, so that no id is used twice. */
  lastGroupId: number;
  keystore: Map<string, KeystoreEntry>;
  /** The newest first. */
  calls: CallEntry[];
  voicemail: Recording[];
  pin: string;
  /** The number of wrong PINs in a row. */
  wrongPins: number;
  /** How many of the next sessions find the voicemail server busy. */
  busyAnswers: number;
  /** The logins that may see the person's presence while it is private, and those that have asked for it. */
  allowed: Set<string>;
  asked: Map<string, number>;
  /** The names that the user has given devices, by device id. */
  labels: Map<string, Fields>;
  /** Whether the person is present in ring groups at all. */
  inRingGroups: boolean;
  /** Which softphone has claimed a destination's registration. */
  claims: Map<number, Claim>;
  /** Whether the softphone's line is missing at the call server. */
  isLineGone?: boolean;
  callThrough?: CallThrough;
  formerPasswords: string[];
  /** Whether the person has the smallest feature profile. */
  isBasic?: boolean;
  /** A fault to try: the server gives out this other person's cloud token. */
  getsTokenOf?: Person | undefined;
}

const deskId = 501;
const softphoneId = 503;

/** The person's account, made when it is first needed. */
export function accountOf(company: Company, person: Person): Account {
  const known = company.accounts.get(person.id);
  if (known) return known;
  const made = makeAccount(company, person);
  company.accounts.set(person.id, made);
  return made;
}

function makeAccount(company: Company, person: Person): Account {
  const next = randomRow(numberInId(person));
  const others = [...company.people.values()].filter((other) => other !== person);
  const team = others.filter((other) => other.department === person.department).slice(0, 12);
  const isAnn = person.login === 'ann';
  const hasRingGroup = isAnn && company.softphones;
  // Hugo has never told a client his PIN, and Iris has none.
  const pin = person.login === 'iris' ? buildSettings.noVoicemailPin : '1234';
  return {
    info: ['hugo', 'iris'].includes(person.login) ? {} : { vmPassword: pin },
    destinations: [
      {
        id: deskId,
        // Most people leave a phone the name that it came with.
        label: isAnn ? 'Desk' : person.extension,
        number: person.extension,
        type: 'DeskPhone',
        destTypes: { attribute: ['deskphone'] },
        dialableFrom: true,
        publish: true,
        ...(company.softphones && { prgIndex: 1, prgDN: person.extension }),
      },
      { id: 502, label: 'Mobile', number: person.mobile, type: 'Other', publish: false },
      ...makeSoftphones(company, person),
      ...(isAnn ? [{ id: 504, label: 'Voicemail', number: '6000', type: 'Voicemail', publish: false }] : []),
      ...(hasRingGroup
        ? [{ id: 505, label: 'All my phones', number: `7${person.extension}`, type: 'PRG', publish: false }]
        : []),
      ...(company.accessNumbers.length ? [makeHotDesk(person)] : []),
    ].map((destination) => (company.softphones ? { prgIndex: 0, ...destination } : destination)),
    statuses: [...standardStatuses(company.softphones), ...(isAnn ? [managedStatus()] : [])],
    calendar: {
      serversideCalstatusEnabled: 1,
      calstatusEnabled: 0,
      advisoryEnabled: 0,
      calserverType: person.login === 'bob' ? 'Google' : 'MSExchange',
      credValid: false,
    },
    terminal: { cordlessLine: 0, lastLine: 0 },
    alarms: [],
    groups: [
      group(7, 'My team', team),
      group(8, 'Lunch', others.slice(1, 6)),
      { ...group(9, 'First aiders', others.slice(7, 10)), isEditable: false },
      { ...group(10, 'Told of logins', others.slice(0, 1)), type: 'LOGIN_NOTIFY' },
    ],
    lastGroupId: 10,
    keystore: person.login === 'ann' ? seedShortcuts(others) : new Map(),
    calls: others.length ? pastCalls(next, person, others) : [],
    voicemail: others.length ? pastVoicemail(next, person, others) : [],
    pin,
    wrongPins: 0,
    busyAnswers: 0,
    allowed: new Set(),
    asked: new Map(),
    labels: new Map(),
    inRingGroups: true,
    claims: new Map(),
    formerPasswords: [],
  };
}

function makeSoftphones(
  { softphones, selfDeployment }: Company,
  { login, extension }: Person,
): Destination[] {
  const isVaried = selfDeployment === 'varied';
  if (!softphones || (isVaried && login === 'farid')) return [];
  const first = {
    ...makeSoftphone(softphoneId, 'Softphone', `8${extension}`),
    prgIndex: 2,
    prgDN: extension,
  };
  return isVaried && login === 'ann' ? [first, makeSoftphone(507, 'Tablet', `9${extension}`)] : [first];
}

function makeSoftphone(id: number, label: string, number: string): Destination {
  return {
    id,
    label,
    number,
    type: 'SoftPhone',
    destTypes: { attribute: ['sip'] },
    dialableFrom: true,
    publish: false,
    sipUserName: number,
    zrgSipUserName: number,
    // The same at each start, as browsers keep the configuration of an earlier one.
    zrgSipPassword: createHash('sha256').update(`softphone ${number}`).digest('base64url').slice(0, 16),
  };
}

/** The person's mobile as a phone at the call server. */
function makeHotDesk({ mobile }: Person): Destination {
  const label = 'Mobile through the office';
  return { id: 506, label, number: mobile, prgDN: mobile, type: 'EHDU', dialableFrom: true, publish: false };
}

/**
 * Gives the person's phones the numbers that go with their new extension, and tells their clients: of the phones, and
 * of the new configuration, which has the softphone's account.
 */
export function renumber(company: Company, person: Person, before: string): void {
  const isOld = (value: unknown) => typeof value === 'string' && [value, value.slice(1)].includes(before);
  const clients = [...company.configurationTokens.values()].filter((each) => each.person === person);
  for (const record of [...accountOf(company, person).destinations, ...clients])
    for (const [field, value] of Object.entries(record))
      if (isOld(value)) Object.assign(record, { [field]: String(value).replace(before, person.extension) });
  notify(company, person, 2003);
  const configFileID = ++company.configurationVersion;
  for (const session of company.sessions)
    if (session.person === person) send(session, { source: 'wsp', service: 'configuration', configFileID });
}

export function softphonesOf(company: Company, person: Person): Destination[] {
  return accountOf(company, person).destinations.filter(({ type }) => type === 'SoftPhone');
}

/** The person's softphone with this number or, without a number, the first one. */
export function softphoneOf(company: Company, person: Person, number?: string): Destination | undefined {
  return softphonesOf(company, person).find((line) => number === undefined || line.number === number);
}

function group(id: number, name: string, people: Person[]): Group {
  return { id, name, type: 'SUBSCRIBER', isEditable: true, members: new Set(people.map((each) => each.id)) };
}

const everything = ['AvailableCall', 'AvailableIM', 'AvailableVideo'];

/**
 * The statuses with which every account begins. The first one rings a phone, as clients take a list without such
 * a status for broken.
 */
export function standardStatuses(softphones = false): Status[] {
  const own = softphones ? [deskId, softphoneId] : [deskId];
  return [
    status(1, 'In office', everything, own),
    status(2, 'On the road', ['AvailableCall', 'AvailableIM'], [502]),
    status(3, 'Busy', ['AvailableCall', 'AvailableIM'], own),
    status(4, 'Do not disturb', ['AvailableIM'], [deskId], ['DoNotDisturb']),
  ];
}

/** A status that the organisation manages. */
const managedStatus = (): Status => ({ ...status(20, 'Service desk', ['AvailableCall']), isEditable: false });

function status(id: number, name: string, availability: string[], ring = [deskId], settings: string[] = []) {
  const forward = ['ForwardBusyInt', 'ForwardBusyExt', 'ForwardNoAnsInt', 'ForwardNoAnsExt'];
  return {
    id,
    name,
    imStatus: 'Idle',
    callSourceId: 0,
    isEditable: true,
    destinationIds: { destinationId: ring },
    deviceSettings: { deviceSetting: settings },
    availabilities: { availability },
    forwardList: { forward: forward.map((type) => ({ destinationId: 0, type })) },
  };
}

const minute = 60_000;

const nobody = { firstName: '', lastName: '', contactId: undefined, departmentName: '' };

/** Callers from outside: with a name, with a number only, with a hidden number, and without anything. */
const strangers: Partial<CallEntry>[] = [
  {
    ...nobody,
    firstName: 'Nora',
    lastName: 'Quist',
    companyName: 'Quist Logistik',
    phoneNumber: '+46315550142',
  },
  { ...nobody, phoneNumber: '+442079460123' },
  { ...nobody, phoneNumber: '****' },
  { ...nobody, phoneNumber: '' },
];

/** The first of the others appears again and again. For Ann, that is Bob. */
const closest = (others: Person[]) => others[0]!;

/** The history of a busy person in a large company, which is long. */
function pastCalls(next: () => number, person: Person, others: Person[]): CallEntry[] {
  const count = Math.min(6000, Math.max(24, Math.floor(others.length / 5)));
  // The longest pause between two calls. Clients keep a little more than two months.
  const longestGap = Math.min(240, (2 * 50 * 24 * 60) / count) * minute;
  let time = Date.now() - 10 * minute;
  return Array.from({ length: count }, (_, index) => {
    time -= next() * longestGap;
    const type = pick(next, ['INCOMING', 'OUTGOING', 'OUTGOING', 'MISSED'] as const);
    const seconds = type === 'MISSED' ? 0 : Math.floor(next() ** 3 * 2400) + 5;
    const anybody = pick(next, others);
    const other = index % 8 === 7 ? closest(others) : anybody;
    const entry = callEntry(
      `h${index}`,
      type,
      person,
      other,
      other.extension,
      new Date(time),
      seconds,
      index < 3,
    );
    return {
      ...entry,
      ...(index % 5 === 4 && {
        ...strangers[index % strangers.length],
        type: type === 'OUTGOING' ? 'INCOMING' : type,
      }),
    };
  });
}

/** An entry of the call history. `other` is missing if the number belongs to nobody in the company. */
export function callEntry(
  id: string,
  type: CallEntry['type'],
  person: Person,
  other: Person | undefined,
  phoneNumber: string,
  date: Date,
  seconds: number,
  fresh: boolean,
): CallEntry {
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60];
  const [hours, minutes] = [parts[0] ? `${parts[0]}H` : '', parts[1] ? `${parts[1]}M` : ''];
  return {
    id,
    type,
    firstName: other?.firstName ?? '',
    lastName: other?.lastName ?? '',
    phoneNumber,
    contactId: other?.id,
    device: person.extension,
    duration: `PT${hours}${minutes}${seconds % 60}.000S`,
    date: date.toISOString(),
    sessionUuid: `${person.id}-${id}`,
    unread: fresh && type === 'MISSED',
    companyName: '',
    departmentName: other?.department ?? '',
  };
}

function pastVoicemail(next: () => number, person: Person, others: Person[]): Recording[] {
  const recordings = Array.from({ length: 7 }, (_, index): Recording => {
    const anybody = pick(next, others);
    const caller = index === 1 ? closest(others) : anybody;
    return {
      recordingID: `${person.id}-v${index + 1}`,
      callerID: caller.extension,
      callerDisplayName: `${caller.firstName} ${caller.lastName}`,
      receivedDate: new Date(Date.now() - (index + next()) * 1200 * minute).toISOString(),
      read: index < 2 ? 0 : 1,
      length: 4 + Math.floor(next() * 20),
    };
  });
  const forwarded = recordings.pop()!;
  recordings[4]!.child = [forwarded];
  Object.assign(recordings[5]!, { fax: true, length: 0 });
  return recordings;
}
