import {
  allLegs,
  answer,
  deflect,
  dialIn,
  hangUp,
  hasPickupGroups,
  isReal,
  legsOf,
  otherParties,
  type Leg,
} from './calls/index.ts';
import { answerMessages, greeter } from './chat-life.ts';
import { answerOnCloud } from './cloud-life.ts';
import type { Company } from './company.ts';
import type { Person } from './people.ts';
import { change } from './presence.ts';
import { pick } from './random.ts';
import { postInChannel } from './channels-life.ts';

type Habit = (company: Company, person: Person) => void;

/** What colleagues do now and then. */
const habits: Habit[] = [
  (company, person) => change(company, person, { away: !person.now.away }),
  (company, person) => change(company, person, { away: false, signedIn: true, phone: 'idle' }),
];

/** The same for what makes a colleague busy or unreachable. */
const absences: Habit[] = [
  (company, person) => change(company, person, { statusId: pick(Math.random, [1, 1, 2, 3, 4]) }),
  (company, person) => change(company, person, { calendar: person.now.calendar ? undefined : 2 }),
  pretendCall,
];

/** The newcomer and the people whom they call and consult first. These never become unreachable. */
const withinReach = ['ann', 'bob', 'dev'];

/** How long a pretended call lasts, in ms. */
const PRETENDED_CALL = 30_000;
/** The people who are busy without a real call, and until when. */
const pretenders = new WeakMap<Company, Map<Person, number>>();

function pretendCall(company: Company, person: Person): void {
  change(company, person, { phone: 'in a call' });
  pretenders.get(company)!.set(person, Date.now() + PRETENDED_CALL);
}

/** Ends the pretended calls of people who have signed in, as they have no call to hang up. */
function endPretendedCalls(company: Company): void {
  const busy = pretenders.get(company)!;
  for (const [person, until] of busy) {
    if (Date.now() < until && !isReal(company, person)) continue;
    busy.delete(person);
    if (!legsOf(company, person).length) change(company, person, { phone: 'idle' });
  }
}

/** Lets colleagues come and go, take calls and answer messages. Returns the function that ends this. */
export function startLife(company: Company, every = 1000): () => void {
  const greet = greeter(company);
  pretenders.set(company, new Map());
  const timer = setInterval(() => {
    endPretendedCalls(company);
    pickUpPhones(company);
    dialInFromMobiles(company);
    answerMessages(company);
    answerOnCloud(company);
    greet();
    if (Math.random() < 0.2) changeSomebody(company);
    if (Math.random() < 0.005) postInChannel(company);
  }, every);
  timer.unref();
  return () => clearInterval(timer);
}

function changeSomebody(company: Company): void {
  // People whose presence is on somebody's screen are chosen first.
  const watched = [...company.sessions].flatMap(({ watching }) => [...watching.keys()]);
  const people = watched.length
    ? watched.map((login) => company.names.get(login))
    : [...company.people.values()];
  const person = pick(Math.random, people);
  if (!person || legsOf(company, person).length || isReal(company, person)) return;
  const choice = withinReach.includes(person.login) ? habits : [...habits, ...absences];
  pick(Math.random, choice)(company, person);
}

/** How long a call rings before it goes to the mailbox, in seconds. */
const UNTIL_MAILBOX = 20;

function pickUpPhones(company: Company): void {
  for (const leg of allLegs(company)) {
    const { party, phone } = leg;
    const isOwn = phone.remote || !isReal(company, party.person);
    const seconds = (Date.now() - (party.answered ?? party.since).getTime()) / 1000;
    const isUnanswered = leg.state === 'ringing' && !party.answered && party.dialled === undefined;
    if (isUnanswered && party.person && seconds > UNTIL_MAILBOX) deflect(company, leg);
    else if (!isOwn || ringsRealMember(company, leg)) continue;
    else if (leg.state === 'ringing' && seconds > ringTimeOf(company, leg)) answer(company, leg);
    else if (seconds > patienceOf(company, leg)) hangUp(company, leg);
  }
}

/**
 * How long a colleague takes to answer, in seconds. For calls among colleagues it is longer, so that their group
 * can pick them up.
 */
function ringTimeOf(company: Company, { party, phone }: Leg): number {
  const isOffered = hasPickupGroups(company) && !phone.remote && !isReal(company, party.peer.person);
  return isOffered ? UNTIL_MAILBOX - 2 : 3;
}

function dialInFromMobiles(company: Company): void {
  for (const { callThrough } of company.accounts.values()) {
    if (callThrough && Date.now() - callThrough.asked > 2000) dialIn(company, callThrough.session.person);
  }
}

/** Whether a group's call rings for somebody with a client. Colleagues leave it to them. */
function ringsRealMember(company: Company, { party: { call } }: Leg): boolean {
  return Boolean(call.unrung) && call.parties.slice(1).some(({ person }) => isReal(company, person));
}

/**
 * After how many seconds a colleague hangs up, so that nobody lets it ring for ever, or talks to a mailbox or a
 * colleague for long.
 */
function patienceOf(company: Company, { party }: Leg): number {
  if (!party.answered) return 30;
  if (party.call.parties.some(({ person }) => isReal(company, person))) return Infinity;
  return otherParties(party).some(({ mailboxOf }) => mailboxOf) ? 8 : 60;
}
