import mqtt, { type MqttClient } from 'mqtt';
import { afterAll, afterEach, expect, test } from 'vitest';
import { startCompany } from '../start.ts';
import { ask } from '../strict-client.ts';
import { changeContact } from './directory.ts';

const servers = await startCompany();
afterAll(() => servers.close());

const clients: MqttClient[] = [];
afterEach(() => {
  for (const client of clients.splice(0)) client.end(true);
});

/** Sends a request to the notifications service, as Ann or somebody else. */
async function request(what: string, body?: object, login = 'ann') {
  const [method, path] = what.split(' ');
  const { accessToken } = (
    await ask(servers.port, 'GET /kvt/rest/api/v1/me/ferrun/token', { as: `${login}:pw1` })
  ).json;
  const headers = { authorization: `Bearer ${accessToken}` };
  return ask(servers.port, `${method} /cloud/notifications/2017-09-01${path}`, { headers, body });
}

const subscribe = (deviceId: string, login?: string) =>
  request('POST /subscriptions', { deviceId, transport: 'websocket', topic: 'platform-api-admin' }, login);
const newAddress = async (): Promise<string> =>
  (await request('POST /connections', { transport: 'websocket' })).json.websocketUrl;

/** Connects a client, and tells whether that has worked. */
async function connect(clientId: string, address?: string): Promise<{ client: MqttClient; end: string }> {
  const client = mqtt.connect(address ?? (await newAddress()), {
    clientId,
    reconnectPeriod: 0,
    protocolVersion: 4,
  });
  clients.push(client);
  const end = await new Promise<string>((resolve) => {
    for (const event of ['connect', 'error', 'close'] as const) client.once(event, () => resolve(event));
  });
  return { client, end };
}

test('a socket’s address is good once', async () => {
  const address = await newAddress();
  expect((await connect('device', address)).end).toBe('connect');
  expect((await connect('device', address)).end).not.toBe('connect');
});

test.each(['a#b', 'a+b', '$a', 'x'.repeat(128)])('no client is called %s', async (id) => {
  expect((await subscribe(id)).status).toBe(400);
  expect((await connect(id)).end).not.toBe('connect');
});

test('a client hears only of its own subscriptions, and the next of its name takes its place', async () => {
  const own = (await subscribe('dev/ice')).json.subscriptionId;
  const foreign = (await subscribe('dev/ice', 'bob')).json.subscriptionId;
  const { client } = await connect('dev/ice');
  expect(await client.subscribeAsync(`dev/ice/${own}`)).toMatchObject([{ qos: 0 }]);
  await expect(client.subscribeAsync(`dev/ice/${foreign}`)).rejects.toThrow('Subscribe error');
  await expect(client.subscribeAsync('dev/ice/#')).rejects.toThrow('Subscribe error');

  const next = () =>
    new Promise<string>((resolve) => client.once('message', (_, payload) => resolve(payload.toString())));
  const heard = next();
  servers.actions.changePerson({ person: 'bob', record: { firstName: 'Robert' } });
  expect(JSON.parse(await heard)).toMatchObject({
    method: 'PUT',
    content: { old: { firstName: 'Bob' }, new: { firstName: 'Robert' } },
    subscription: { subscriptionId: own },
  });

  const { cloud } = servers.company;
  const told = next();
  const [contact] = cloud.contacts;
  changeContact(cloud, contact!, () => (contact!.name = 'Zoe'));
  expect(JSON.parse(await told).content.new).toMatchObject({ contactId: contact!.contactId, name: 'Zoe' });

  // Somebody who has used another host changes their picture.
  const shown = next();
  const content = { photoUrl: 'http://bob.localhost:1/cloud/media/x' };
  cloud.publisher.publish({ topic: 'platform-api-admin', method: 'PUT', subject: '/', content }, () => true);
  expect(JSON.parse(await shown).content.photoUrl).toBe(`http://127.0.0.1:${servers.port}/cloud/media/x`);

  const end = new Promise<void>((resolve) => client.once('close', () => resolve()));
  expect((await connect('dev/ice')).end).toBe('connect');
  await end;
});

test('subscriptions are prolonged until they end', async () => {
  const { subscriptionId, createdOn, modifiedOn } = (await subscribe('device')).json;
  expect(modifiedOn).toBe(createdOn);
  const put = (time: number) =>
    request(`PUT /subscriptions/${subscriptionId}`, { expiryDateTime: new Date(time).toISOString() });
  await put(Date.now() + 60_000);
  const renewed = await request(`GET /subscriptions/${subscriptionId}`);
  expect(renewed.json).toMatchObject({ subscriptionId, topic: 'platform-api-admin', createdOn });
  expect(renewed.json.modifiedOn > createdOn).toBe(true);
  await put(Date.now() - 1);
  expect((await put(Date.now() + 60_000)).status).toBe(404);
});
