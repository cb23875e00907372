import { randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import {
  addFile,
  addTodo,
  comment,
  enter,
  fullName,
  holderOf,
  isGuest,
  memberOf,
  publish,
  record,
  type Channel,
  type Collaboration,
  type Deed,
  type Feed,
} from '../company/channels.ts';
import type { Person } from '../company/people.ts';
import { parse, Refusal } from '../front/messages.ts';

type Frame = Record<string, string | undefined>;

/** What a member can do on a channel's page. */
const deeds: Record<string, (channel: Channel, frame: Frame) => Deed> = {
  post: (_, { text }) => comment(String(text)),
  todo: (channel, { text }) => addTodo(channel, String(text)),
  file(channel, { name, base64 }) {
    if (!base64) throw new Refusal(400, 'The file is empty');
    return addFile(channel, String(name), Buffer.from(base64, 'base64'));
  },
  complete(channel, { place }) {
    const todo = channel.todos[Number(place)];
    if (!todo) throw new Refusal(404, 'There is no such to-do');
    todo.isDone = true;
    return { verb: 'complete', object: { objectType: 'todo', displayName: todo.name } };
  },
};

/**
 * The socket of one of the service's pages. Its first frame has the token, and the channel that the page shows; a
 * page without one only hears what happens in all of the user's.
 */
export function serveLive(service: Collaboration, origin: string, socket: WebSocket): void {
  const send = (type: string, fields: object) => socket.send(JSON.stringify({ type, ...fields }));
  let opening: Frame | undefined;

  /** Checks token and membership before each act, as either may have ended. */
  const guarded = (act: (person: Person) => void) => {
    const person = holderOf(service, opening?.token);
    try {
      if (!person) throw new Refusal(401, 'invalid_token');
      act(person);
    } catch (error) {
      const { status = 400, message } = error as Refusal;
      if (person) send('error', { error_code: status, error_message: message });
      else send('invalid_token', { session_id: randomUUID() });
      // A single act that is refused ends nothing.
      if (person && status === 400) return;
      service.watchers.delete(watch);
      socket.close();
    }
  };

  const show = (person: Person) => {
    if (service.faults.sdk === 'error') throw new Refusal(500, 'The page is out of order');
    const { channel, member } = enter(service, opening?.binder, person, 'member');
    member.unread = 0;
    publish(service, channel);
    send('channel', pageOf(channel, person, origin));
  };

  const watch = (channel?: Channel, feed?: Feed) =>
    guarded((person) => {
      if (opening?.binder && (!channel || channel.id === opening.binder)) show(person);
      const member = memberOf(channel, person);
      if (!member || !feed) return;
      const message = `${feed.actor.displayName}: ${feed.object?.content_text ?? feed.verb}`;
      const type = feed.actor.unique_id === person.address ? 'publish_feed' : 'receive_feed';
      send(type, { binder_id: channel!.id, feed_unread_count: member.unread, message });
    });

  socket.on('message', (data) => {
    const isFirst = !opening;
    const frame = frameOf(String(data));
    opening ??= frame;
    if (isFirst) {
      service.watchers.add(watch);
      return watch();
    }
    guarded((person) => {
      if (!Object.hasOwn(deeds, frame.type ?? '')) throw new Refusal(400, 'Nobody knows what that is');
      const { channel } = enter(service, opening?.binder, person, 'member');
      record(service, channel, person, deeds[frame.type!]!(channel, frame));
    });
  });
  socket.on('close', () => service.watchers.delete(watch));
  socket.on('error', () => socket.close());
}

export function frameOf(text: string): Frame {
  try {
    return Object(parse(text));
  } catch {
    return {};
  }
}

function pageOf({ id, feeds, todos, files, members }: Channel, reader: Person, origin: string): object {
  return {
    id,
    me: reader.address,
    mayInvite: !isGuest(reader),
    feeds,
    todos,
    files: files.map(({ key, name }) => ({ name, download_url: `${origin}/svc/files/${key}` })),
    members: members.map(({ person, status }) => ({
      unique_id: person.address,
      name: fullName(person),
      status,
    })),
  };
}
