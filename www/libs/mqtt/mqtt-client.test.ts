import { createServer, type AddressInfo } from 'node:net';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { startCompany } from '../../../dev/servers/start.ts';
import { MqttClient } from './mqtt-client.ts';

const { company, port, close } = await startCompany();
afterAll(close);
afterEach(() => vi.unstubAllGlobals());

const [ann] = company.people.values();
const key = () => company.cloud.publisher.makeKey({ userId: ann!.guid, accountId: 'a1', role: 'USER' });

/** Connects, and records what the client reports. */
function connect(address = `ws://localhost:${port}/cloud/notifications/mqtt?key=${key()}`) {
  const told: string[] = [];
  const client = new MqttClient(address, 'device');
  client.onConnectionLost = () => void told.push('lost');
  client.trace = ({ message }) => void told.push(message);
  client.connect({
    useSSL: false,
    timeout: 5,
    keepAliveInterval: 60,
    mqttVersion: 4,
    onSuccess: () => void told.push('connected'),
    onFailure: () => void told.push('failed'),
  });
  return { client, told };
}

test('a closed connection tells of its end once', async () => {
  const { client, told } = connect();
  await expect.poll(() => told).toContain('connected');
  client.disconnect();
  await expect.poll(() => told).toContain('lost');
  client.disconnect();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(told.filter((line) => !line.includes(' '))).toEqual(['connected', 'lost']);
});

test('a connection that is refused, or given up before it stands, has failed', async () => {
  const refused = connect(`ws://localhost:${port}/cloud/notifications/mqtt?key=spent`);
  const silent = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => silent.once('listening', resolve));
  const given = connect(`ws://127.0.0.1:${(silent.address() as AddressInfo).port}`);
  given.client.disconnect();
  await expect.poll(() => [refused.told, given.told]).toEqual([['failed'], ['failed']]);
  silent.close();
});

test('a hidden tab, whose timers run once a minute, sends a ping every minute', async () => {
  const timers = new Map<number, () => void>();
  let count = 0;
  vi.stubGlobal('setInterval', (tick: () => void) => {
    timers.set(++count, tick);
    return count;
  });
  vi.stubGlobal('clearInterval', (timer: number) => timers.delete(timer));
  const { client, told } = connect();
  await expect.poll(() => told).toContain('connected');
  for (let minute = 1; minute <= 3; minute++) {
    for (const tick of timers.values()) tick();
    await expect.poll(() => told.filter((line) => line === 'received pingresp')).toHaveLength(minute);
  }
  client.disconnect();
});
