import { hasClient, isReachable, say, showTyping, textOf, write } from './chat.ts';
import type { Company } from './company.ts';
import type { Person } from './people.ts';
import { pick } from './random.ts';

const replies = [
  'Sounds good',
  'Give me ten minutes, then I’m all yours',
  'Just saw it. Thank you!',
  'Can we talk about it after lunch?',
  'On it',
  'Ha, I was about to ask you the same',
];

/** When a colleague begins to type and when they send, in ms after a text. A colleague who is away needs longer. */
const TYPES = 1000;
const SENDS = 3000;
const AWAY = 20_000;

export function answerMessages(company: Company): void {
  for (const room of company.rooms.values()) {
    const { last, members } = room;
    if (!last || !hasClient(company, last.from)) continue;
    const played = [...members].filter((member) => member.now.signedIn && !hasClient(company, member));
    const colleague = played.find(({ now }) => !now.away) ?? played[0];
    if (!colleague) continue;
    const waited = Date.now() - last.time - (colleague.now.away ? AWAY : 0);
    if (waited < TYPES) continue;
    for (const read of room.unread.splice(0)) read();
    showTyping(company, room, colleague, waited < SENDS ? 'TYPING' : 'IDLE');
    if (waited >= SENDS) say(company, room, colleague, textOf(room, colleague, pick(Math.random, replies)));
  }
}

/** The greetings for a newcomer: how many ms after the first login, and from how many colleagues. */
const greetings = [
  { after: 3000, colleagues: 1, text: (name: string) => `Hi ${name}, good to see you here :) Got a minute?` },
  { after: 20_000, colleagues: 2, text: () => 'Lunch at half past twelve, you two?' },
];

/** Makes the function that greets everybody who has come since its last call. */
export function greeter(company: Company): () => void {
  const newcomers = new Map<Person, { since: number; heard: number }>();
  return () => {
    for (const { person, services, link } of company.sessions) {
      if (!link || !services.has('chat') || !isReachable(company, person)) continue;
      const newcomer = newcomers.get(person) ?? { since: Date.now(), heard: 0 };
      newcomers.set(person, newcomer);
      const greeting = greetings[newcomer.heard];
      if (!greeting || Date.now() - newcomer.since < greeting.after) continue;
      newcomer.heard++;
      const [author, ...others] = playedColleagues(company, greeting.colleagues);
      if (author) write(company, author, [person, ...others], greeting.text(person.firstName));
    }
  };
}

/** The first people in the directory to whom one can write. */
function playedColleagues(company: Company, count: number): Person[] {
  const isThere = (person: Person) => person.now.signedIn && !hasClient(company, person);
  return [...company.people.values()].slice(1, 12).filter(isThere).slice(0, count);
}
