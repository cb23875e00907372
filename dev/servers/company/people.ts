import { cast, departments, firstNames, lastNames, locations, partners } from './names.ts';
import { pick, randomRow } from './random.ts';

/** The domain of the company's e-mail addresses and servers. */
export const domain = 'uc.test';

/** The company's name among the tenants of the call server. */
export const tenant = 't1';

/**
 * The other node of the call server. The ids of its people have its key, and their extensions begin with its
 * prefix.
 */
export const peerNode = { key: 'north', prefix: '2' };

export const isAtPeerNode = ({ id }: Person) => id.includes('#');

/** The number in the person's id. Each person has a different one. */
export const numberInId = ({ id }: Person) => Number(id.replace(/\D/g, ''));

/** Who checks a person's password: the client service server, or the cloud platform's sign-in page. */
type Provider = 'ZAM' | 'Ferrun';

export interface Person {
  /** The contact id in the directory. */
  id: string;
  /** The login name. */
  login: string;
  /** E-mail address, presence login and SIP user at once. */
  address: string;
  firstName: string;
  lastName: string;
  department: string;
  title: string;
  location: string;
  extension: string;
  mobile: string;
  /** Numbers that the person has added and published. */
  publishedNumbers?: { label: string; number: string }[];
  provider: Provider;
  /** The person's id on the cloud platform. */
  guid: string;
  /** Whether the cloud platform doesn't know the person. */
  isOffCloud?: boolean;
  password: string;
  /** The picture: the number from which a portrait is painted, or the JPEG that the person has uploaded. */
  picture?: number | Buffer;
  pictureChanged: Date;
  now: Doing;
}

/** What a person is doing now, as colleagues see it. */
export interface Doing {
  statusId: number;
  /** Whether one of the person's clients is signed in. */
  signedIn: boolean;
  /** Whether the person is signed in but not at the computer. */
  away: boolean;
  phone: 'idle' | 'ringing' | 'in a call' | 'offline';
  /** The calendar's entry for the rest of this hour: 2 means an appointment, 4 out of office. */
  calendar?: 2 | 4;
  message?: string;
}

/** The date of all pictures that were never changed. */
const founded = new Date('2026-01-05T08:00:00Z');

/** Makes the people of a company; the same seed gives the same people. */
export function makePeople(count: number, seed = 1): Person[] {
  const next = randomRow(seed);
  const logins = new Map<string, number>();
  // With four digits, extensions reach 9999. Larger companies need five.
  const firstExtension = count > 7000 ? 20_001 : 2001;
  return Array.from({ length: count }, (_, index): Person => {
    const star = cast[index];
    const group = pick(next, departments);
    const [firstName, lastName, department, title, location, picture] = star ?? [
      pick(next, firstNames),
      pick(next, lastNames),
      group.name,
      pick(next, group.titles),
      pick(next, locations),
      // Some people have no picture.
      next() < 0.6 ? Math.floor(next() * 2 ** 31) : undefined,
    ];
    const login = unique(star ? plain(firstName) : `${plain(firstName)}.${plain(lastName)}`, logins);
    const provider = login === 'carla' ? 'Ferrun' : 'ZAM';
    return {
      id: `c${login === 'jonas' ? `${peerNode.key}#` : ''}${100 + index}`,
      login,
      address: `${login}@${domain}`,
      firstName,
      lastName,
      department,
      title,
      location,
      extension: String(firstExtension + index),
      mobile: `+49171555${String(10_000 + index)}`,
      provider,
      guid: guidOf(index),
      password: 'pw1',
      picture,
      pictureChanged: founded,
      // The first person waits for their user, and the second is free to be called.
      now: index < 2 ? { statusId: 1, signedIn: index === 1, away: false, phone: 'idle' } : doing(next),
    };
  });
}

const guidOf = (index: number) => `5eed0000-0000-4000-8000-${index.toString(16).padStart(12, '0')}`;

/** A random state. Most people are at work and free. */
function doing(next: () => number): Doing {
  return {
    statusId: next() < 0.8 ? 1 : 1 + Math.floor(next() * 4),
    signedIn: next() < 0.85,
    away: next() < 0.15,
    phone: 'idle',
    calendar: next() < 0.1 ? 2 : undefined,
    message: next() < 0.15 ? pick(next, messages) : undefined,
  };
}

export interface Outsider {
  gn: string;
  sn: string;
  company: string;
  mail: string;
  /** A directory may know several numbers of a kind. */
  tel: string[];
}

/** People of other companies. Only the search of other directories finds them. */
export function makeOutsiders(count = 60, seed = 7): Outsider[] {
  const next = randomRow(seed);
  return Array.from({ length: count }, (_, index) => {
    const [gn, sn, company] = [pick(next, firstNames), pick(next, lastNames), pick(next, partners)];
    const host = `${plain(company)}.example`;
    const tel = [`+4930555${7000 + index}`, `+4917155570${10 + index}`];
    return { gn, sn, company, mail: `${plain(gn)}.${plain(sn)}@${host}`, tel };
  });
}

const messages = [
  'Back at 3',
  'On the train',
  'Writing. Call if it burns',
  'Lunch at noon? :-)',
  'In the lab today',
];

function unique(login: string, taken: Map<string, number>): string {
  const times = (taken.get(login) ?? 0) + 1;
  taken.set(login, times);
  return times === 1 ? login : `${login}${times}`;
}

/** The name with plain letters only, for a login: "Łukasz De Luca" gives "lukaszdeluca". */
function plain(name: string): string {
  return name
    .toLowerCase()
    .replace(/[łøı]/g, (letter) => ({ ł: 'l', ø: 'o', ı: 'i' })[letter]!)
    .normalize('NFD')
    .replace(/[^a-z]/g, '');
}
