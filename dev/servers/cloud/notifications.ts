import { isClientId } from './broker.ts';
import type { Platform } from './cloud.ts';
import { now } from './clock.ts';
import { listOf } from './lists.ts';
import { badRequest, created, done, jsonOf, notFound, type Call, type Routes } from './wire.ts';

/** Small, so that a client with a handful of subscriptions has to fetch several pages. */
const pageSize = 5;

/** The service at which clients subscribe to changes. */
export function notificationRoutes({ publisher, rooms }: Platform): Routes {
  const own = ({ caller }: Call, id: string) => {
    const found = publisher
      .subscriptionsOf(caller.userId)
      .find(({ subscriptionId }) => subscriptionId === id);
    if (!found) throw notFound('Subscription');
    return found;
  };

  return {
    'POST /connections'(call) {
      if (jsonOf(call).transport !== 'websocket') throw badRequest('transport');
      const address = call.address.replace(/^http/, 'ws');
      return created({ websocketUrl: `${address}/mqtt?key=${publisher.makeKey(call.caller)}` });
    },
    'GET /subscriptions': (call) => listOf(call, publisher.subscriptionsOf(call.caller.userId), { pageSize }),
    'POST /subscriptions'(call) {
      const { deviceId, transport, topic, ...others } = jsonOf(call);
      if (!deviceId || !transport || !topic) throw badRequest('deviceId, transport or topic');
      if (transport === 'websocket' && !isClientId(deviceId)) throw badRequest('deviceId');
      refuseBroken(others.subjectFilter);
      refuseBroken(others.methodFilter);
      const createdOn = now();
      const subscription = {
        ...others,
        deviceId,
        transport,
        topic,
        subscriptionId: crypto.randomUUID(),
        createdOn,
        modifiedOn: createdOn,
      };
      publisher.add(call.caller, subscription);
      // What clients have said themselves isn't repeated.
      const { subscriptionId } = subscription;
      return created({ subscriptionId, createdOn, modifiedOn: createdOn });
    },
    'GET /subscriptions/:': (call, id) => own(call, id!),
    'PUT /subscriptions/:'(call, id) {
      const { expiryDateTime } = jsonOf(call);
      if (Number.isNaN(Date.parse(expiryDateTime))) throw badRequest('expiryDateTime');
      Object.assign(own(call, id!), { expiryDateTime, modifiedOn: now() });
      return done;
    },
    'DELETE /subscriptions/:'(call, id) {
      publisher.remove(own(call, id!).subscriptionId);
      return done;
    },
    'POST /publications'(call) {
      const { topic, method, subject, content } = jsonOf(call);
      if (!topic || !method || !subject) throw badRequest('topic, method or subject');
      const { accountId } = call.caller;
      const [, conversationId] = /\/conversations\/([^/]+)/.exec(subject) ?? [];
      const members = conversationId && rooms.enter(conversationId, call.caller).members;
      publisher.publish({ topic, method, subject, content }, (owner) =>
        members ? members.has(owner.userId) : owner.accountId === accountId,
      );
      return created({});
    },
  };
}

function refuseBroken(filter: unknown): void {
  try {
    if (filter !== undefined) RegExp(String(filter));
  } catch {
    throw badRequest('A filter is no regular expression');
  }
}
