import type { MqttClient } from '../www/libs/ferrun-sdk.bundle/runtime/mqtt-socket.ts';
import { createNotify } from '../www/libs/ferrun-sdk.bundle/runtime/notify.ts';
import { TopicFocusedNotify } from '../www/libs/ferrun-sdk.bundle/runtime/topic.ts';

/** The time in which the cloud's channel passes all publications on, in ms. Each is for one of the listeners. */
async function spread(publications: number, listeners: number): Promise<number> {
  const client: MqttClient = {
    clientId: 'device',
    connect: ({ onSuccess }) => onSuccess(),
    subscribe: (_, { onSuccess }) => onSuccess(),
    unsubscribe: (_, { onSuccess }) => onSuccess(),
    disconnect() {},
  };
  const body = { websocketUrl: 'wss://n' };
  const notify = createNotify({
    url: 'https://n',
    http: { request: async () => ({ statusCode: 201, headers: {}, body }) },
    websocket: { deviceId: 'device', mqttClientFactory: () => client },
  });
  await notify.connectMqttSocket();

  const topic = new TopicFocusedNotify({ notify, topic: 't' });
  let heard = 0;
  for (let at = 0; at < listeners; at++) {
    topic.asChangedObservable({ subscription: `s${at}` }).subscribe(() => void heard++);
  }
  const messages = Array.from({ length: publications }, (_, at) => ({
    payloadString: JSON.stringify({
      topic: 't',
      method: 'POST',
      subject: `/2017-09-01/conversations/c1/messages/m${at}`,
      content: { messageId: `m${at}`, body: 'Hello' },
      subscription: { subscriptionId: `s${at % listeners}` },
    }),
  }));
  const start = performance.now();
  for (const message of messages) client.onMessageArrived!(message);
  const took = performance.now() - start;
  if (heard !== publications) throw new Error('Something was not heard');
  return took;
}

export const stage = { spread };
Object.assign(globalThis, { stage });
