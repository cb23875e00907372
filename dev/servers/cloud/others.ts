import type { Platform } from './cloud.ts';
import { listOf } from './lists.ts';
import { badRequest, jsonOf, notFound, Refusal, type Routes } from './wire.ts';

/** The presence that people set for themselves. */
export function presenceRoutes({ people }: Platform): Routes {
  const set = new Map<string, { status: string; reason: string }>();
  const presentityOf = (principalId: string) => {
    if (!people.some(({ userId }) => userId === principalId)) throw notFound('Presentity');
    const presence = set.get(principalId) ?? { status: 'Available', reason: '' };
    return { principalId, presence, principalPresence: presence };
  };
  return {
    'GET /presentities'(call) {
      const ids = call.query.get('items')?.split(',') ?? people.map(({ userId }) => userId);
      return listOf(call, ids.filter((id) => people.some(({ userId }) => userId === id)).map(presentityOf));
    },
    'GET /presentities/:': (_, id) => presentityOf(id!),
    'PUT /presentities/:'(call, id) {
      if (id !== call.caller.userId) throw new Refusal(403, 'Forbidden', 'The presence is somebody else’s');
      const { status, reason = '' } = jsonOf(call);
      if (!status) throw badRequest('status');
      set.set(id, { status, reason });
      return presentityOf(id);
    },
  };
}

/** Recordings of calls and voicemails. */
export function mediaRoutes(platform: Platform): Routes {
  return {
    'GET /recordings/:'(call, recordingId) {
      const recording = platform.recordings.get(recordingId!);
      if (!recording) throw notFound('Recording');
      const record = { recordingId, length: recording.bytes.length };
      if (call.query.get('$expand') !== 'media') return record;
      return { ...record, _embedded: { media: { url: platform.linkTo(recording) } } };
    },
  };
}

/** The webhooks of bots. */
export function webhookRoutes({ webhooks }: Platform): Routes {
  return {
    'POST /webhooks/:'(call, name) {
      const webhook = webhooks.get(name!);
      if (!webhook) throw notFound('Webhook');
      webhook(call);
      return {};
    },
  };
}

/** The gateway to the agents' suggestions. */
export function gatewayRoutes({ rooms, assist }: Platform): Routes {
  return {
    'POST /conversations/:/projects/:/feedback/:'(call, conversationId, project, recordId) {
      const room = rooms.enter(conversationId!, call.caller);
      const { correctnessLevel, mask } = jsonOf(call);
      const levels = ['FULLY_CORRECT', 'PARTIALLY_CORRECT', 'NOT_CORRECT'];
      if (!levels.includes(correctnessLevel)) throw badRequest('correctnessLevel');
      if (String(mask?.paths) !== 'answer_feedback.correctness_level') throw badRequest('mask');
      assist.checkProject(project);
      assist.rate(room, recordId!, call.caller, correctnessLevel);
      return {};
    },
    'PUT /conversations/:/messages/:'(call, conversationId, id) {
      const room = rooms.enter(conversationId!, call.caller);
      const message = room.messages.find(({ messageId }) => messageId === id);
      if (!message) throw notFound('Message');
      assist.checkProject(jsonOf(call).projectId);
      const { contentType, body, tag } = jsonOf(call).body ?? {};
      if (!tag) throw badRequest('body.tag');
      return rooms.edit(room, message, call.caller, { contentType, body, tag });
    },
  };
}
