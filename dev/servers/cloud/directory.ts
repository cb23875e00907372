/*
 * Serves the people of the caller's account and the contacts as directory records, and announces
 * changes to them. Reads go from the platform's lists through `userOf` or `entityOf`, which build
 * fresh records, then through `picked` and `listOf`. Writes go through `changeUser` or
 * `changeContact`, which take a record before and after the change and publish both.
 */
import type { Platform } from './cloud.ts';
import { listOf } from './lists.ts';
import { findPeople, type Contact, type Person } from './people.ts';
import { done, notFound, Refusal, type Call, type Routes } from './wire.ts';

/** Smaller than clients' batches: one that doesn't say how many it wants gets no more. */
const pageSize = 5;

/** The part of the administration service that is the company's directory. */
export function directoryRoutes(platform: Platform): Routes {
  const { people, contacts, photos } = platform;

  const personOf = (call: Call, id: string) => {
    // The search covers only the caller's account, so somebody from another account is "not
    // found", the same as an unknown id.
    const [person] = findPeople(colleagues(call), id === 'me' ? call.caller.userId : id);
    if (!person) throw notFound('User');
    return person;
  };
  const colleagues = ({ caller }: Call) => people.filter(({ accountId }) => accountId === caller.accountId);
  const users = (call: Call) => colleagues(call).map((person) => userOf(platform, person));

  // The lookup comes first: an unknown id gets 404, and only an existing colleague other than the
  // caller gets 403.
  const own = (call: Call, id: string) => {
    const person = personOf(call, id);
    if (person.userId === call.caller.userId) return person;
    throw new Refusal(403, 'Forbidden', 'The photo is somebody else’s');
  };

  return {
    'GET /users'(call) {
      // Only people who were asked for by their ids get a record.
      const isById = (call.query.get('itemKeys') ?? 'userId') === 'userId';
      // Choosing by user id works on the bare people, which spares building records, and photo
      // links, for the rest. Other keys, such as `name`, may exist only on the finished record, so
      // then everybody gets one and the choice is made below.
      const some = isById ? picked(call, colleagues(call), ['userId']) : colleagues(call);
      const records = some.map((person) => userOf(platform, person));
      return listOf(call, picked(call, records, ['userId']), { searched: ['name'], pageSize });
    },
    'GET /users/:': (call, id) => userOf(platform, personOf(call, id!)),
    'HEAD /users/:'(call, id) {
      personOf(call, id!);
      return done;
    },
    'PUT /users/:/photo'(call, id) {
      const type = call.headers['content-type'] ?? '';
      if (!type.startsWith('image/')) throw new Refusal(415, 'UnsupportedMediaType', 'A photo is an image');
      const person = own(call, id!);
      // Each upload stores a new object, and `linkTo` knows files by identity. So even the same
      // image sent twice gets a new address, and the old and new records differ in `photoUrl`.
      changeUser(platform, person, () => photos.set(person.userId, { type, bytes: call.body }));
      return {};
    },
    'DELETE /users/:/photo'(call, id) {
      const person = own(call, id!);
      // Checked before `changeUser`, which would otherwise publish a change where nothing had
      // changed.
      if (!photos.has(person.userId)) throw notFound('Photo');
      changeUser(platform, person, () => photos.delete(person.userId));
      return done;
    },
    'GET /entities'(call) {
      const colleague = ({ userId, name, email, photoUrl }: User) => ({
        entityId: userId,
        userId,
        entityType: 'user',
        name,
        email,
        avatar: photoUrl,
      });
      // Users are limited to the caller's account, but contacts are shared by all accounts. Both
      // have an `entityId`, so one list of ids can pick from the two kinds.
      const entities = [...users(call).map(colleague), ...contacts.map(entityOf)];
      return listOf(call, picked(call, entities, ['entityId']), { searched: ['name', 'email'], pageSize });
    },
  };
}

type User = ReturnType<typeof userOf>;

/**
 * Builds a new object at each call, so a record taken earlier keeps its values when the person or
 * the photo changes later. Without a photo, `photoUrl` is empty and `avatars` has no sizes; with
 * one, all sizes lead to the same file.
 */
function userOf(platform: Platform, person: Person) {
  const { userId, loginId, email, firstName, lastName, phone, mobile, extension } = person;
  const photo = platform.photos.get(userId);
  const photoUrl = photo ? platform.linkTo(photo) : '';
  const name = `${firstName} ${lastName}`;
  return {
    userId,
    loginId,
    email,
    firstName,
    lastName,
    name,
    displayName: name,
    nickName: firstName,
    phone,
    phoneVerified: Boolean(phone),
    mobile,
    mobileVerified: Boolean(mobile),
    extension,
    photoUrl,
    avatars: photo ? { small: photoUrl, large: photoUrl, 50: photoUrl, 150: photoUrl } : {},
  };
}

const entityOf = ({ contactId, name, email }: Contact) => ({
  entityId: contactId,
  contactId,
  entityType: 'contact',
  name,
  email,
  avatar: '',
});

/** Changes a user, and tells the colleagues what the record was and what it is now. */
export function changeUser(platform: Platform, person: Person, change: () => unknown): void {
  // The old record must be built before `change` runs, as `change` alters the person or the photos
  // in place. `change` has to finish synchronously: a promise from it isn't awaited, and the new
  // record would be built too early.
  const old = userOf(platform, person);
  change();
  tell(platform, `users/${person.userId}`, { new: userOf(platform, person), old }, person.accountId);
}

/** `changeUser` for somebody outside the company. */
export function changeContact(platform: Platform, contact: Contact, change: () => unknown): void {
  const old = entityOf(contact);
  change();
  // No account is passed, so this reaches the owners of every account, in line with contacts being
  // shared.
  tell(platform, `contacts/${contact.contactId}`, { new: entityOf(contact), old });
}

/**
 * The method is PUT even when a photo was deleted, because the content is the whole user or
 * contact as it now stands.
 */
function tell({ publisher }: Platform, path: string, content: object, accountId?: string): void {
  const change = { topic: 'platform-api-admin', method: 'PUT', subject: `/2017-09-01/${path}`, content };
  publisher.publish(change, (owner) => !accountId || owner.accountId === accountId);
}

/** The records whose ids the request lists. All of them if it lists none. */
function picked<T extends object>({ query }: Call, records: T[], keys: string[]): T[] {
  // Ids match in any letter case: `items=U1,u2` finds "u1" and "U2". Spaces after commas are
  // dropped in `itemKeys` but kept in `items`. The request's `itemKeys` replace the default keys,
  // and a match on one key is enough.
  const items = query.get('items')?.toLowerCase().split(',');
  const wanted = query.get('itemKeys')?.split(/, */) ?? keys;
  if (!items) return records;
  return records.filter((record) =>
    wanted.some((key) => items.includes(String((record as Record<string, unknown>)[key]).toLowerCase())),
  );
}
