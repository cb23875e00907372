import type { Device } from '../control/devices.ts';
import { usualPasswordRules } from './passwords.ts';
import { randomUUID } from 'node:crypto';
import type { Platform } from '../cloud/cloud.ts';
import type { Account } from './account.ts';
import type { Call, Phone } from './calls/index.ts';
import type { Room } from './chat.ts';
import { cloudOf } from './cloud.ts';
import type { DirectoryFile } from './directory-file.ts';
import { makeOutsiders, makePeople, type Outsider, type Person } from './people.ts';
import type { PushRegistration } from './push.ts';
import type { Session } from './sessions.ts';
import type { Recording, VoiceMailType } from './mailbox.ts';
import { Whereabouts } from './places.ts';
import { makeCollaboration, type Collaboration } from './channels.ts';
import { makeRingGroups, type RingGroup } from './ring-groups.ts';
import { makeConferencing, type Conferencing } from './meets.ts';

export const callServers = [
  'VORLUND_8820',
  'VORLUND_7710',
  'KOLBREK_Q8820',
  'KOLBREK_TQ_SEVEN',
  'KOLBREK_Q770',
] as const;
export type CallServer = (typeof callServers)[number];

export const chatModes = ['server', 'cloud', 'both'] as const;
type ChatMode = (typeof chatModes)[number];

interface Mail {
  to: string;
  subject: string;
  text: string;
}

/** A code that an administrator gave out, so that a client can fetch a person's configuration. */
export interface Deployment {
  person: Person;
  pin?: string;
  wrongPins: number;
}

/** Whose configuration a token buys, and for which softphone: without a number, for the first. */
export interface Configured {
  person: Person;
  number?: string | undefined;
}

/**
 * Who gets links for their devices: nobody, or everybody. "varied" gives Ann a second softphone, Farid none, and
 * leaves Lena undeployed.
 */
type SelfDeployment = 'nobody' | 'everybody' | 'varied';

/** Everything that the servers know. It lives in memory and begins anew with each start. */
export interface Company {
  /** Names this run, so that a client's time stamp from an earlier one is recognised as foreign. */
  run: string;
  /** By contact id, in the order of the directory. */
  people: Map<string, Person>;
  /** By login name and by address. */
  names: Map<string, Person>;
  /** By the digits of each of their numbers. */
  numbers: Map<string, Person>;
  outsiders: Outsider[];
  accounts: Map<string, Account>;
  sessions: Set<Session>;
  /** By client id and type. */
  pushRegistrations: Map<string, PushRegistration>;
  calls: Map<string, Call>;
  /** The stand-ins of phones and desktops that the control page can reach. */
  devices: Set<Device>;
  /** The phones that are registered for a person, and what answers numbers that are nobody's. */
  phones: Map<Person, Set<Phone>>;
  machines: Map<string, Phone>;
  /** A request about a call is carried out before it is answered, so that its event may arrive first. */
  eventsFirst: boolean;
  /** Who hears first of a call to a softphone, the app's session or the softphone itself; and by how many ms. */
  firstReport: 'server' | 'softphone';
  reportGap: number;
  /** How SIP writes a colleague's number. */
  sipNumbers: 'extension' | 'full' | 'prefixed' | 'anonymous';
  /** The most seconds for which a registration is granted. */
  longestRegistration: number;
  /** What a mobile dials to call through the office. */
  accessNumbers: string[];
  /** Numbers calls and their events, in the order in which they happen. */
  callClock: number;
  rooms: Map<string, Room>;
  /** So many of the clients' next chat texts get lost. */
  textsToSwallow: number;
  /** Grows with each change of the directory; the maps say which change touched whom last. */
  revision: number;
  changed: Map<string, number>;
  removed: Map<string, number>;
  /** The whole directory in one file, written when it is first asked for. */
  directoryFile?: DirectoryFile;
  /** Files that wait to be fetched, each once, by the last part of their address. */
  downloads: Map<string, Buffer>;
  /** Voice messages that a client asked to hear, by the secret in their address. */
  recordings: Map<string, { person: Person; recording: Recording }>;
  voiceMailType: VoiceMailType;
  /** Places that the administrator gave everybody, in millionths of a degree. */
  locations: (Record<string, unknown> & { id: number })[];
  ringGroups: RingGroup[];
  /** Whether people may hide their presence, and what the administrator last set for everybody. */
  privacy: { enterprise: string; everybody?: string };
  /** By which alarms run: so many ms ahead, and the minute since 1970 up to which they have. */
  clock: { ahead: number; lastMinute: number };
  callServer: CallServer;
  /** Everybody has a softphone besides the desk phone. */
  softphones: boolean;
  /** Everybody is an agent, and a group's calls are a queue's. */
  callCentre?: boolean;
  /** Where people chat. With the cloud, all but one have an account there. */
  chat: ChatMode;
  /** Where the computer is, and what the providers of emergency locations know. */
  whereabouts: Whereabouts;
  /** The client service server's release. */
  version: string;
  /** The client that the server offers to browsers. */
  clientVersion: string;
  features: string[];
  adminSettings?: object;
  /** How long a call rings before a status forwards it, in ms: 20 s when left out. */
  noAnswerAfter?: number;
  /** The version of everybody's configuration; a client with a lower one fetches it anew. */
  configurationVersion: number;
  /** Milliseconds until the server answers a presence subscription. */
  presenceDelay: number;
  /** Deployment codes, and the tokens by which a client fetches its configuration. */
  deployments: Map<string, Deployment>;
  configurationTokens: Map<string, Configured>;
  /** Tokens from links for a person's next device, each good for one use until its time (ms). */
  deviceTokens: Map<string, Configured & { ends: number }>;
  /** Seconds for which such a link is good. */
  linkLife: number;
  selfDeployment: SelfDeployment;
  /** The cloud platform, which keeps its tokens and conversations itself. */
  cloud: Platform;
  /** The service that has the team channels. */
  collaboration: Collaboration;
  /** The site's conferencing server. */
  conferencing: Conferencing;
  /** Tokens from e-mails by which a forgotten password can be set once. */
  resets: Map<string, Person>;
  /** What went out by e-mail. */
  mails: Mail[];
  passwordRules: typeof usualPasswordRules;
  reports: Report[];
  /** A line for the server's output. */
  log(line: string): void;
}

export interface Founding {
  people?: number;
  seed?: number;
  /** With a call server that takes softphones in the browser, and one for everybody. */
  softphones?: boolean;
  chat?: ChatMode;
  /** Everybody's mobile can call through the office. */
  callThrough?: boolean;
  /** Everybody is a call centre's agent, and a group's calls are a queue's, which can't be declined. */
  callCentre?: boolean;
  /** Accounts have a provider of emergency locations. It serves those with a softphone. */
  emergencyLocation?: boolean;
  selfDeployment?: SelfDeployment;
  clientVersion?: string;
  log?: (line: string) => void;
}

export function foundCompany(founding: Founding): Company {
  const {
    people = 12,
    seed,
    softphones = false,
    chat = 'server',
    clientVersion = '',
    log = () => {},
  } = founding;
  const everybody = makePeople(people, seed);
  const outsiders = makeOutsiders();
  for (const person of everybody) person.isOffCloud = chat !== 'server' && person.login === 'hugo';
  return {
    run: randomUUID().slice(0, 8),
    people: new Map(everybody.map((person) => [person.id, person])),
    names: new Map(
      everybody.flatMap((person) => [
        [person.login, person],
        [person.address, person],
      ]),
    ),
    numbers: new Map(everybody.flatMap((person) => numbersOf(person).map((number) => [number, person]))),
    outsiders,
    accounts: new Map(),
    sessions: new Set(),
    pushRegistrations: new Map(),
    calls: new Map(),
    devices: new Set(),
    phones: new Map(),
    machines: new Map(),
    eventsFirst: false,
    firstReport: 'server',
    reportGap: 0,
    sipNumbers: 'extension',
    longestRegistration: 3600,
    accessNumbers: founding.callThrough ? ['+49305550'] : [],
    ...(founding.callThrough && { adminSettings: { enableCallThrough: true } }),
    callClock: 1000,
    rooms: new Map(),
    textsToSwallow: 0,
    revision: 1,
    changed: new Map(),
    removed: new Map(),
    downloads: new Map(),
    recordings: new Map(),
    voiceMailType: 'Selvane',
    locations: [
      {
        id: 10_001,
        name: 'Berlin office',
        latitude: 52_520_000,
        longitude: 13_405_000,
        radius: 200,
        units: 'METERS',
      },
      {
        id: 10_002,
        name: 'London office',
        latitude: 51_507_000,
        longitude: -128_000,
        radius: 500,
        units: 'FEET',
      },
    ],
    ringGroups: makeRingGroups(everybody),
    privacy: { enterprise: 'enabled' },
    clock: { ahead: 0, lastMinute: Math.floor(Date.now() / 60_000) },
    callServer: softphones ? 'VORLUND_7710' : 'VORLUND_8820',
    softphones,
    callCentre: founding.callCentre,
    chat,
    whereabouts: new Whereabouts(founding.emergencyLocation ?? false),
    version: '9.6.1.0',
    clientVersion,
    features: [
      'Presence',
      'Chat',
      'SmartStatus',
      'DeskPhone',
      'DesktopWeb',
      'VisualVoiceMail',
      ...(softphones ? ['SoftPhone', 'SIPMobile'] : []),
    ],
    configurationVersion: 7,
    presenceDelay: 200,
    deployments: makeDeployments(everybody),
    configurationTokens: new Map(),
    deviceTokens: new Map(),
    linkLife: 300,
    selfDeployment: founding.selfDeployment ?? 'everybody',
    cloud: cloudOf(
      everybody.filter(({ isOffCloud }) => !isOffCloud),
      outsiders,
    ),
    collaboration: makeCollaboration(),
    conferencing: makeConferencing(),
    resets: new Map(),
    mails: [],
    passwordRules: { ...usualPasswordRules },
    reports: [],
    log,
  };
}

/** The first dozen have codes, every third of them with a PIN. */
function makeDeployments(people: Person[]): Map<string, Deployment> {
  return new Map(
    people.slice(0, 12).map((person, index) => {
      const pin = index % 3 === 1 ? '2468' : undefined;
      return [String(5_550_000_001 + index), { person, pin, wrongPins: 0 }];
    }),
  );
}

/** The code with which one of the first dozen sets a device up. */
export function deploymentOf(company: Company, person: Person): { code: string; pin: string | undefined } {
  const [code, { pin }] = [...company.deployments].find(([, each]) => each.person === person)!;
  return { code, pin };
}

/** The person with this login name or address, in any case. */
export function findPerson(company: Company, name: string): Person | undefined {
  return company.names.get(name.toLowerCase());
}

/** The person whose number this is, however it is written. */
export function findByNumber(company: Company, number: string): Person | undefined {
  const digits = digitsOf(number);
  const person = company.numbers.get(digits);
  // The index keeps the numbers that somebody had before.
  return person && company.people.has(person.id) && numbersOf(person).includes(digits) ? person : undefined;
}

/** The person on whose desk a call to this number rings. */
export function findDesk(company: Company, number: string): Person | undefined {
  const person = findByNumber(company, number);
  return person && digitsOf(person.mobile) !== digitsOf(number) ? person : undefined;
}

const digitsOf = (number: string) => number.replace(/[^\d*#]/g, '');

export function numbersOf(person: Person): string[] {
  return [person.extension, directNumber(person), person.mobile].map(digitsOf);
}

export function directNumber(person: Person): string {
  return `+4930555${person.extension}`;
}

export function extensionLength(company: Company): number {
  return company.people.values().next().value?.extension.length ?? 4;
}

/** A problem that a user has sent in. */
export interface Report {
  from: string;
  fields: Record<string, string>;
  files: { name: string; bytes: Buffer }[];
}
