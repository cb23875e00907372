import type { Platform } from './cloud.ts';
import { listOf } from './lists.ts';
import { findPeople, type Person } from './people.ts';
import { done, notFound, Refusal, type Call, type Routes } from './wire.ts';

/** The administration service, as far as it is the company's directory. */
export function directoryRoutes(platform: Platform): Routes {
  const { people, contacts, photos } = platform;

  const userOf = (person: Person) => {
    const photoUrl = photos.get(person.userId) && platform.linkTo(photos.get(person.userId)!);
    const { userId, loginId, email, firstName, lastName, phone, extension } = person;
    const name = `${firstName} ${lastName}`;
    const avatars = photoUrl && { small: photoUrl, large: photoUrl };
    return {
      userId,
      loginId,
      email,
      firstName,
      lastName,
      name,
      displayName: name,
      phone,
      extension,
      photoUrl,
      avatars,
    };
  };

  const personOf = (call: Call, id: string) => {
    const [person] = findPeople(colleagues(call), id === 'me' ? call.caller.userId : id);
    if (!person) throw notFound('User');
    return person;
  };
  const colleagues = ({ caller }: Call) => people.filter(({ accountId }) => accountId === caller.accountId);

  const ownPhoto = (call: Call, id: string) => {
    const { userId } = personOf(call, id);
    if (userId === call.caller.userId) return userId;
    throw new Refusal(403, 'Forbidden', 'The photo is somebody else’s');
  };

  return {
    'GET /users': (call) =>
      listOf(call, picked(call, colleagues(call).map(userOf), ['userId']), { searched: ['name'] }),
    'GET /users/:': (call, id) => userOf(personOf(call, id!)),
    'HEAD /users/:'(call, id) {
      personOf(call, id!);
      return done;
    },
    'PUT /users/:/photo'(call, id) {
      const type = call.headers['content-type'] ?? '';
      if (!type.startsWith('image/')) throw new Refusal(415, 'UnsupportedMediaType', 'A photo is an image');
      photos.set(ownPhoto(call, id!), { type, bytes: call.body });
      return done;
    },
    'DELETE /users/:/photo'(call, id) {
      if (!photos.delete(ownPhoto(call, id!))) throw notFound('Photo');
      return done;
    },
    'GET /entities'(call) {
      const users = colleagues(call).map(({ userId, firstName, lastName, email }) => ({
        entityId: userId,
        userId,
        entityType: 'user',
        name: `${firstName} ${lastName}`,
        email,
      }));
      const others = contacts.map(({ contactId, name, email }) => ({
        entityId: contactId,
        contactId,
        entityType: 'contact',
        name,
        email,
      }));
      return listOf(call, picked(call, [...users, ...others], ['entityId']), { searched: ['name', 'email'] });
    },
  };
}

/** Those whose ids the request lists, if it lists any. */
function picked<T extends object>({ query }: Call, records: T[], keys: string[]): T[] {
  const items = query.get('items')?.split(',').map(decodeURIComponent);
  const wanted = query.get('itemKeys')?.split(/, */) ?? keys;
  if (!items) return records;
  return records.filter((record) =>
    wanted.some((key) => items.includes(String((record as Record<string, unknown>)[key]))),
  );
}
