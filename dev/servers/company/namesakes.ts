/*
 * Fills a company with a private cloud room, a channel and a meet that carry Bob's name. The chat
 * setting decides about the room, and without collaboration there is neither channel nor meet. Bob
 * starts each of them and Ann is added afterwards, as there must be something for her to join.
 */
import { addMember, categoriesOf, comment, foundChannel, publish, record } from './channels.ts';
import { date, markRead } from './cloud-conversations.ts';
import { grantFor } from './cloud.ts';
import type { Company } from './company.ts';
import { attendeeOf, invite, startMeet } from './meets.ts';
import type { Person } from './people.ts';

const WEEK = 7 * 86_400_000;

/** Adds things that are called after Bob, so that Ann's search for him finds something in each section. */
export function seedNamesakes(company: Company): void {
  const [ann, bob] = [company.names.get('ann')!, company.names.get('bob')!];
  if (company.chat !== 'server') addStream(company, ann, bob);
  if (!company.collaboration.isOn) return;
  addChannel(company, ann, bob);
  const meet = startMeet(company, bob, {
    name: 'Coffee with Bob',
    isAdhoc: false,
    modes: { audio: true, web: true },
  });
  // startMeet has just added Bob as the first attendee, but as not joined. With this, whoIsIn
  // counts him although he has no page open.
  attendeeOf(meet, bob)!.hasJoined = true;
  invite(company, meet, bob, ann);
}

function addStream({ cloud: { rooms } }: Company, ann: Person, bob: Person): void {
  const room = rooms.stream('Ask Bob', 'PRIVATE', grantFor(bob));
  rooms.join(room, ann.guid, grantFor(bob));
  date(rooms.post(room, grantFor(bob), { body: 'Questions about prices go here.' }), Date.now() - WEEK);
  markRead(room);
}

function addChannel({ collaboration: service }: Company, ann: Person, bob: Person): void {
  const time = Date.now() - WEEK;
  const channel = foundChannel(service, bob, 'Handover to Bob', time);
  record(service, channel, bob, comment('I take over the harbour accounts in spring.'), time);
  // The id comes from the service's shared counter, so it has to be raised before use. Ann's
  // membership below refers to the category by this id alone.
  const category = { id: ++service.lastId, name: 'With Bob' };
  categoriesOf(service, ann).push(category);
  addMember(channel, ann, 'BOARD_MEMBER', time).category = category.id;
  // Once more, as the first changes have queued older copies for the lists.
  publish(service, channel);
}
