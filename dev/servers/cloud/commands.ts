/*
 * Runs chat commands by id and starts the workflows that other commands stand for. Both route
 * tables look the command up in the platform's list, let `roomFor` check the inputs and find the
 * conversation, and then act on the rooms. A direct command calls the rooms before it replies,
 * while a workflow is answered first and posts its message later.
 */
import type { Command, Platform } from './cloud.ts';
import { listOf } from './lists.ts';
import type { Room } from './rooms.ts';
import type { Grant } from './tokens.ts';
import { badRequest, jsonOf, notFound, Reply, type Routes } from './wire.ts';

type Inputs = Record<string, string | undefined>;

/** How long a workflow runs, in ms. */
const workTime = 300;

/** The conversation for a command. Refused if a required input is missing, or the caller is no member. */
function roomFor(
  { rooms }: Platform,
  { commandId, parameters }: Command,
  inputs: Inputs,
  caller: Grant,
): Room {
  // An empty string counts as missing, just like an absent input. The refusal names only the first
  // gap.
  const missing = parameters.find(({ parameterId, required }) => required && !inputs[parameterId]);
  if (missing) throw badRequest(`The command needs "${missing.parameterId}"`);
  // Somebody who joins is not yet a member, so `join` takes another way into the room than the
  // rest.
  return rooms[commandId === 'join' ? 'visit' : 'enter'](String(inputs.conversationId), caller);
}

/** The chat service's commands. */
export function commandRoutes(platform: Platform): Routes {
  const { rooms, commands, people } = platform;

  function userOf(id: string | undefined): string {
    if (people.some(({ userId }) => userId === id)) return id!;
    throw badRequest(`${id} is no user's id`);
  }

  function admit(room: Room, userId: string, caller: Grant): void {
    if (!room.record.stream) throw badRequest('The members of a chat are fixed');
    // Inviting a present member, or joining twice, is no error: nothing changes and the reply is
    // still `{}`.
    if (!room.members.has(userId)) rooms.admit(room, userId, caller);
  }

  function dismiss(room: Room, userId: string, caller: Grant): void {
    // Unlike `admit`, this refuses when there is nothing to change, such as kicking somebody who
    // isn't in the stream.
    if (!room.record.stream || !room.members.has(userId)) throw badRequest('No member of a stream');
    rooms.dismiss(room, userId, caller);
  }

  // Keyed by command id. A listed command without an entry here is refused as a workflow, and what
  // an effect returns becomes the reply.
  const effects: Record<string, (room: Room, inputs: Inputs, caller: Grant) => unknown> = {
    invite: (room, { who }, caller) => admit(room, userOf(who), caller),
    join: (room, _, caller) => admit(room, caller.userId, caller),
    kick: (room, { who }, caller) => dismiss(room, userOf(who), caller),
    leave: (room, _, caller) => dismiss(room, caller.userId, caller),
    rename: (room, { name }) => rooms.rename(room, name!),
    who: (room) => ({ userIds: [...room.members.keys()] }),
    remind: (room, { who, when }, caller) =>
      void rooms.post(room, caller, { body: `Reminder for @${userOf(who)}${when ? `: ${when}` : ''}` }),
  };

  function commandOf(id: string): Command {
    const command = commands.find(({ commandId }) => commandId === id);
    if (!command) throw notFound('Command');
    return command;
  }

  return {
    'GET /commands': (call) => listOf(call, commands, { searched: ['commandId'] }),
    'GET /commands/:': (_, id) => commandOf(id!),
    'POST /commands/:'(call, id) {
      const [command, effect, inputs] = [commandOf(id!), effects[id!], jsonOf(call)];
      if (!effect) throw badRequest('The command is a workflow');
      const room = roomFor(platform, command, inputs, call.caller);
      return effect(room, inputs, call.caller) ?? {};
    },
  };
}

/** The workflows that commands start: each opens a ticket. */
export function activityRoutes(platform: Platform): Routes {
  // One count for all activities. It is raised before use, so the first ticket is 1001.
  let tickets = 1000;
  return {
    'POST /activities/:/workers'(call, activityId) {
      // An activity is known only by the command whose presets hold its id under "workflow". That
      // command's parameters then decide which inputs are required.
      const command = platform.commands.find(({ referenceCommandParameters: presets }) =>
        presets?.some(({ parameterId, value }) => parameterId === 'workflow' && value === activityId),
      );
      if (!command) throw notFound('Activity');
      const { inputs } = jsonOf(call);
      if (!inputs) throw badRequest('inputs');
      const room = roomFor(platform, command, inputs, call.caller);
      const body = `Ticket #${++tickets} is in the ${inputs.queue} queue: ${inputs.title}`;
      // The checks come before this, so that a refusal still reaches the caller. `unref` lets the
      // process end while the timer is pending, and then the message is never posted.
      setTimeout(() => platform.rooms.post(room, call.caller, { body }), workTime).unref();
      return new Reply(202);
    },
  };
}
