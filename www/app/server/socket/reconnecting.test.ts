import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { RavOroSocket } from './reconnecting.ts';
import { settle, until } from './session.fixture.ts';

Object.assign(globalThis, { WebSocket });

let server: WebSocketServer;
let url: string;
let socket: RavOroSocket;
let events: string[];

const listen = async (port = 0) => {
  server = new WebSocketServer({ host: '127.0.0.1', port });
  await new Promise((resolve) => server.once('listening', resolve));
  url = `ws://127.0.0.1:${(server.address() as { port: number }).port}`;
};
const stop = async () => {
  for (const client of server.clients) client.terminate();
  await new Promise((resolve) => server.close(resolve));
};
const count = (name: string) => events.filter((event) => event === name).length;

beforeEach(async () => {
  await listen();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date'] });
  vi.spyOn(console, 'log').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  events = [];
  socket = new RavOroSocket(
    url,
    () => events.push('open'),
    () => events.push('close'),
    (_event, message) => events.push(JSON.stringify(message)),
  );
  await until(() => socket.isOpen());
});
afterEach(async () => {
  socket.close();
  vi.useRealTimers();
  vi.restoreAllMocks();
  await stop();
});

/** Waits until the next attempt has begun and gives the seconds that it took. */
async function wait(): Promise<number> {
  const start = Date.now();
  await vi.advanceTimersToNextTimerAsync();
  return (Date.now() - start) / 1000;
}

test('the delays grow while no attempt opens, and start over once one does', async () => {
  const port = Number(new URL(url).port);
  await stop();
  const waits: number[] = [];
  for (let attempt = 1; attempt <= 21; attempt++) {
    await until(() => count('close') === attempt);
    waits.push(await wait());
  }
  expect(waits).toEqual([0, ...Array(12).fill(5), 10, 15, 30, 60, 120, 210, 300, 300]);

  await until(() => count('close') === 22);
  await listen(port);
  await wait();
  await until(() => socket.isOpen());
  for (const client of server.clients) client.terminate();
  await until(() => count('close') === 23);
  expect(await wait()).toBe(0);
});

test('an attempt that opens after a newer one has begun is given up', async () => {
  socket.open();
  socket.open();
  await until(() => count('open') === 2);
  await until(() => server.clients.size === 2);
  expect([count('open'), count('close')]).toEqual([2, 0]);
});

test.each([
  ['{"a":1}', ['{"a":1}']],
  ['%7B%22a%22%3A%22%C3%A9%22%7D', ['{"a":"é"}']],
  ['no JSON', []],
  ['%E9', []],
])('the text %s arrives as %o', async (text, expected) => {
  const [client] = server.clients;
  client!.send(text);
  client!.send('"next"');
  await until(() => events.includes('"next"'));
  expect(events).toEqual(['open', ...expected, '"next"']);
});

test('owners that fail end neither the messages nor the attempts', async () => {
  const failing = () => {
    throw new Error('owner');
  };
  const other = new RavOroSocket(url, undefined, failing, failing);
  await until(() => other.isOpen());
  for (const client of server.clients) client.send('1');
  await settle();
  for (const client of server.clients) client.terminate();
  await until(() => !other.ws);
  await vi.advanceTimersByTimeAsync(0);
  await until(() => other.isOpen());
  other.close();
});

test('a link in use is kept alive while it is open', async () => {
  const received: string[] = [];
  server.clients.forEach((client) => client.on('message', (data) => received.push(String(data))));
  socket.startReconnectMode({ command: 1000 });
  await vi.advanceTimersByTimeAsync(179_999);
  await settle();
  expect(received).toEqual([]);
  await vi.advanceTimersByTimeAsync(180_001);
  await until(() => received.length === 2);
  expect(received).toEqual(['{"command":1000}', '{"command":1000}']);
});

test('a socket closed by its owner stays closed, without a callback', async () => {
  socket.close();
  socket.open();
  socket.send('x');
  await settle();
  await vi.advanceTimersByTimeAsync(600_000);
  expect([events, server.clients.size]).toEqual([['open'], 0]);
});
