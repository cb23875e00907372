/*
 * Carries out what the control page asks for in cloud conversations, and disturbs how their
 * changes are published. A request names the acting person, a stream or chat partner, and a deed.
 * From these converse gets the person's grant and a room, and hands both to one entry of the deeds
 * table as a scene. The entries work on the shared rooms of the company's cloud, so a deed shows
 * up for whoever reads those rooms. A lookup here that finds nothing ends in a Refusal instead of
 * changing anything.
 */
import { typeOf } from '../company/showcase/samples.ts';
import { buildSettings } from '../../../www/start/settings.ts';
import { never } from '../cloud/clock.ts';
import type { Room, Rooms } from '../cloud/rooms.ts';
import type { Grant } from '../cloud/tokens.ts';
import { accountOf } from '../company/account.ts';
import { notify } from '../company/notify.ts';
import { grantFor } from '../company/cloud.ts';
import type { Company } from '../company/company.ts';
import { customer, deskName } from '../company/help-desk/index.ts';
import type { Person } from '../company/people.ts';
import { Refusal } from '../front/messages.ts';

interface Scene {
  rooms: Rooms;
  room: Room;
  by: Grant;
  what: string;
  /** The user id of the person whom `what` names. */
  other(): string;
}

/**
 * Narrows a lookup's result for the caller: undefined becomes a Refusal with 409, while anything
 * else, null included, is passed on.
 */
function present<T>(found: T | undefined, what: string): T {
  if (found === undefined) throw new Refusal(409, `There is no ${what}`);
  return found;
}

const newest = ({ room }: Scene) => present(room.messages.at(-1), 'message');
/**
 * Searches from the end for a message by the acting person, so edit and delete can't hit somebody
 * else's. Who has written nothing in the room is refused.
 */
const newestOwn = ({ room, by }: Scene) =>
  present(
    room.messages.findLast(({ createdBy }) => createdBy === by.userId),
    'own message',
  );

/**
 * The changed member and the acting person are separate: "read" changes the actor's own
 * membership, "block" that of the person named by `what`. Both must lead to a member of the room,
 * or the deed is refused.
 */
function changeMember({ rooms, room, by }: Scene, userId: string, changes: object): void {
  rooms.changeMember(room, present(room.members.get(userId), 'such member'), by, changes);
}

/**
 * What a person can do in a conversation. Editing and deleting concern their latest message, everything else the
 * latest message of all.
 */
const deeds = {
  write: ({ rooms, room, by, what }) => rooms.post(room, by, { body: what }),
  burst({ rooms, room, by, what }) {
    // An empty text and one that is no number both give 30 lines, as does "0"; "5" gives five. A
    // negative number posts nothing.
    for (let count = 1; count <= (Number(what) || 30); count++)
      rooms.post(room, by, { body: `Line ${count}` });
  },
  invite({ rooms, room, by, what }) {
    const targetUrl = `https://${buildSettings.meetingHosts[0]}/join/4711`;
    const card = { title: what || 'Meeting', buttons: [{ action: 'open-link', title: 'Join', targetUrl }] };
    // The card travels as JSON text in the body, so only the content type tells it from an
    // ordinary message.
    rooms.post(room, by, { body: JSON.stringify(card), contentType: typeOf('action-card') });
  },
  edit: (scene) => scene.rooms.edit(scene.room, newestOwn(scene), scene.by, { body: scene.what }),
  delete: (scene) => scene.rooms.remove(scene.room, newestOwn(scene)),
  // Takes `what` only if it is a single pictographic code point. A word, an empty text or an emoji
  // with a skin tone, which has two code points, becomes a thumbs up.
  react: (scene) =>
    scene.rooms.react(
      scene.room,
      newest(scene),
      scene.by,
      /^\p{Extended_Pictographic}$/u.test(scene.what) ? scene.what : '👍',
    ),
  translate: (scene) => scene.rooms.translate(scene.room, newest(scene), 'en-US', scene.what),
  type: ({ rooms, room, by }) => rooms.type(room, by.userId),
  // Reading moves the person's mark to the creation date of the newest message, so an empty room
  // is refused. "unread" needs no message.
  read: (scene) => changeMember(scene, scene.by.userId, { lastReadMessageDate: newest(scene).createdOn }),
  unread: (scene) => changeMember(scene, scene.by.userId, { lastReadMessageDate: never }),
  add: ({ rooms, room, by, other }) => rooms.admit(room, other(), by),
  remove: ({ rooms, room, by, other }) => rooms.dismiss(room, other(), by),
  block: (scene) => changeMember(scene, scene.other(), { status: 'BLOCKED' }),
  rename: ({ rooms, room, what }) => rooms.rename(room, what),
  hide: (scene) => changeMember(scene, scene.by.userId, { conversationVisibility: 'HIDDEN' }),
  close: ({ rooms, room }) => rooms.delete(room),
} satisfies Record<string, (scene: Scene) => unknown>;

export interface Deed {
  from: string;
  /** A stream's name, or the other person of a chat. */
  where: string;
  deed: keyof typeof deeds;
  what?: string;
}

export function conversationActions(company: Company, personOf: (name: string) => Person) {
  const { rooms, publisher, tokens } = company.cloud;
  return {
    converse({ from, where, deed, what = '' }: Deed): void {
      const by = grantFor(personOf(from));
      // A stream's name wins over a person's. Only if no room of the acting person is called
      // `where` is it taken as the name of a chat partner.
      const stream = rooms.of(by.userId).find(({ record }) => record.name === where);
      const room = stream ?? rooms.chatOf([personOf(where).guid], by).room;
      // The type of `deed` doesn't hold for what arrives in a request. Checking own keys also
      // refuses inherited names such as "toString".
      if (!Object.hasOwn(deeds, deed)) throw new Refusal(404, `Nobody can ${deed}`);
      // `other` is a function because `what` is often a message's text: it is looked up as a
      // person only by the deeds that ask for one.
      deeds[deed]({ rooms, room, by, what, other: () => personOf(what).guid });
    },

    /** Asks a question as the customer of the help desk. */
    askAsCustomer({ text }: { text: string }): void {
      const room = rooms.of(customer.userId).find(({ record }) => record.name === deskName);
      rooms.post(present(room, 'help desk'), customer, { body: String(text) });
    },

    // The page sends one switch at a time. What is left out stays as it was: { isHasty: true }
    // keeps the lag and touches nothing else on the publisher.
    setPublications({
      lag = rooms.lag,
      ...switches
    }: {
      lag?: number;
      toDrop?: number;
      isDoubling?: boolean;
      isHasty?: boolean;
    }): void {
      rooms.lag = lag;
      Object.assign(publisher, switches);
    },

    /** Moves a person's chat to the cloud, or back to the company's server. */
    switchCloud({ person, on }: { person: string; on: boolean }): void {
      // The account is changed before the notice goes out, so a client that asks again on hearing
      // it finds the new value.
      accountOf(company, personOf(person)).info.ferrunEnabledOnServer = on;
      notify(company, personOf(person), 2050, { ferrunEnabled: on });
    },

    /** Gives a person the cloud token of another one. Without `of`, they get their own again. */
    handOutToken({ person, of }: { person: string; of?: string }): void {
      accountOf(company, personOf(person)).getsTokenOf = of ? personOf(of) : undefined;
    },

    revokeCloudTokens: () => tokens.revokeAccess(),

    cutCloudSockets: () => publisher.cut(),

    forgetSubscriptions({ person }: { person: string }): void {
      for (const { subscriptionId } of publisher.subscriptionsOf(personOf(person).guid))
        publisher.remove(subscriptionId);
    },
  };
}
