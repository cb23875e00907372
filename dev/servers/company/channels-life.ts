/*
 * Fills the collaboration service with a ready-made past of four channels, and later lets played
 * colleagues add to it. The seeding writes through a copy of the service that shares its maps but
 * has its own lists and id counter, then corrects the unread counts and lists the channels at
 * once. Later posts go through the service itself, so open pages hear of them immediately and the
 * lists follow after the usual lag.
 */
import {
  addFile,
  addMember,
  addTodo,
  categoriesOf,
  comment,
  foundChannel,
  memberOf,
  publish,
  record,
  type Channel,
  type Collaboration,
} from './channels.ts';
import { isReal } from './calls/index.ts';
import type { Company } from './company.ts';
import type { Person } from './people.ts';
import { pick } from './random.ts';

const HOUR = 3_600_000;

const salesTalk = [
  'Quist Logistik wants a quote for forty seats.',
  'I can take that. By Thursday?',
  'Thursday is fine. They also asked about the desk phones.',
  'The harbour office has renewed for two years.',
  'Well done, everybody!',
  'Who has the slides from the fair?',
  'They are in the shared folder, under Autumn.',
  'The pilot in Lyon starts next week.',
  'I have moved the forecast call to ten.',
  'Thanks, that suits me better.',
];

/** Switches team channels on, and gives Ann some. */
export function seedChannels(company: Company): void {
  const service = company.collaboration;
  service.isOn = true;
  const [ann, bob, carla, dev, elin] = [...company.people.values()];
  // With fewer than five people the service stays on, but without any channels.
  if (!ann || !bob || !carla || !dev || !elin) return;
  const ago = (hours: number) => Date.now() - hours * HOUR;
  // Without lists that follow: the seeded past needs to be listed only once, at the end.
  const past: Collaboration = { ...service, listed: new Map() };
  // The copy shares the channel map, so a channel founded through it is in the real service at
  // once.
  const found = (name: string, owner: Person, others: Person[]): Channel => {
    const channel = foundChannel(past, owner, name, ago(200));
    for (const person of others) addMember(channel, person, 'BOARD_MEMBER', ago(200));
    return channel;
  };

  const sales = found('Sales', ann, [bob, carla, dev]);
  // Runs from the oldest text to the newest, 31 to 2 hours ago, because a deed dated before the
  // channel's last change is moved to just after it. The file at 7.5 hours thus fits between posts
  // 23 and 24, at 8 and 7 hours.
  for (let post = 0; post < 30; post++) {
    if (post === 24)
      record(
        past,
        sales,
        carla,
        addFile(sales, 'Forecast.csv', Buffer.from('quarter,seats\nQ1,420\n')),
        ago(7.5),
      );
    if (post === 27) record(past, sales, ann, addTodo(sales, 'Send the quote to Quist'), ago(4.5));
    record(
      past,
      sales,
      [bob, ann, carla, dev][post % 4]!,
      comment(salesTalk[post % salesTalk.length]!),
      ago(31 - post),
    );
  }
  const launch = found('Launch', bob, [ann, elin]);
  record(past, launch, bob, comment('The press text is ready for a last look.'), ago(5));
  record(past, launch, elin, comment('I have booked the room for Friday.'), ago(4));
  const lunch = found('Lunch', carla, [ann, bob, dev, elin]);
  record(past, lunch, carla, comment('Noodles at half past twelve?'), ago(28));
  const review = found('Design review', elin, [dev]);
  record(past, review, elin, comment('The new icons are up.'), ago(60));
  addMember(review, ann, 'BOARD_INVITED', ago(50));

  categoriesOf(service, ann).push({ id: 1, name: 'Customers' }, { id: 2, name: 'Team' });
  // Recording has counted every seeded deed as unread for the other members.
  for (const channel of service.channels.values()) for (const member of channel.members) member.unread = 0;
  memberOf(sales, ann)!.category = 1;
  Object.assign(memberOf(launch, ann)!, { category: 2, unread: 2 });
  memberOf(lunch, ann)!.category = 2;
  // Comes after the categories and unread counts, since a listed channel has copies of its
  // members.
  for (const channel of service.channels.values()) publish(service, channel, 0);
  // The copy counted the ids by itself. Without this, a service that started at 100 would give
  // B101 again and replace Sales.
  service.lastId = past.lastId;
}

const smallTalk = ['Any news on this?', 'I am on it.', 'Sounds good to me.', 'Shall we talk after lunch?'];

/** Has a colleague without a client post something. */
export function postInChannel(company: Company): void {
  const service = company.collaboration;
  // One seat for each membership, so a colleague in two channels is twice as likely to be in the
  // list.
  const seats = [...service.channels.values()].flatMap((channel) =>
    channel.members
      .filter(({ person, status }) => status === 'BOARD_MEMBER' && !isReal(company, person))
      .map(({ person }) => ({ channel, person })),
  );
  if (seats.length === 0) return;
  const { channel, person } = pick(Math.random, seats);
  record(service, channel, person, comment(pick(Math.random, smallTalk)));
}
