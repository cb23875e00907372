/*
 * Checks from the client's side what troubles do to requests, sockets and the record of arrivals.
 * Each test starts its own company and makes a trouble before the request that should meet it, so
 * a trouble still running at the end doesn't reach the next test.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { startCompany, type Running } from '../start.ts';
import { ask, Device, servlet } from '../strict-client.ts';

let company: Running;
beforeEach(async () => {
  company = await startCompany();
});
afterEach(() => company.close());

const keystore = () => ask(company.port, 'GET /kvt/rest/api/v1/keystore', { as: 'ann:pw1' });

test('a held operation goes on when it is released; others don’t wait', async () => {
  const release = company.troubles.make({ at: 'getStatuses', hold: true });
  let answered = false;
  const held = servlet(company.port, 'getStatuses').then((reply) => {
    answered = true;
    return reply;
  });
  expect((await servlet(company.port, 'getVersion')).result).toBeDefined();
  expect(answered).toBe(false);
  release();
  expect((await held).result.status).toBeInstanceOf(Array);
});

test('the next requests are refused, then all is well again', async () => {
  // Matches by the server's name, not the operation's. The second request brings the count from 2
  // to 0 and removes the trouble, so the third gets the real answer.
  company.troubles.make({ at: 'service', times: 2, answer: { status: 503, body: 'busy' } });
  const replies = [await keystore(), await keystore(), await keystore()];
  expect(replies.map(({ status }) => status)).toEqual([503, 503, 200]);
  expect(company.arrivals.of('GET /kvt/rest/api/v1/keystore').map(({ status }) => status)).toEqual([
    503, 503, 200,
  ]);
});

test('answers come late, not at all, or the connection breaks', async () => {
  const end = company.troubles.make({ delay: 80 });
  const started = performance.now();
  await keystore();
  expect(performance.now() - started).toBeGreaterThan(75);
  // Without this, the delay would go on and could by itself let the 80 ms of silence below win the
  // race.
  end();

  company.troubles.make({ silent: true, times: 1 });
  expect(await Promise.race([keystore(), pause(80, 'silence')])).toBe('silence');
  company.troubles.make({ cut: true, times: 1 });
  await expect(keystore()).rejects.toThrow('socket hang up');
  expect((await keystore()).status).toBe(200);
});

test('a lost answer doesn’t undo the request', async () => {
  // With `after`, the operation runs first and only its answer is lost. The trouble has no end,
  // but it names this operation alone, so the status can still be read.
  company.troubles.make({ at: 'setCurrentStatusIMInlineText', after: true, cut: true });
  const change = servlet(company.port, 'setCurrentStatusIMInlineText', { imInlineText: 'Back at 3' });
  await expect(change).rejects.toThrow('socket hang up');
  expect((await servlet(company.port, 'getCurrentStatus')).result.imInlineText).toBe('Back at 3');
});

test('an answer that trickles in says its length first, and arrives whole', async () => {
  const body = 'x'.repeat(1001);
  // 1001 bytes in 20 pieces make 19 of 51 bytes and a last one of 32, with 2 ms after each. The
  // request needs no login, as the given answer replaces the operation.
  company.troubles.make({ at: 'service', trickle: 40, answer: { body } });
  const reply = await fetch(`http://127.0.0.1:${company.port}/kvt/rest/api/v1/keystore`);
  expect(reply.headers.get('Content-Length')).toBe('1001');
  expect(await reply.text()).toBe(body);
});

test('a stopped server breaks all links, and comes back under its old address', async () => {
  const device = await new Device(company.port).start();
  await company.stop();
  // Polled, as the client may notice the broken link only after `stop` has finished.
  await expect.poll(() => device.isClosed).toBe(true);
  await expect(keystore()).rejects.toThrow('ECONNREFUSED');
  await company.listen();
  expect((await keystore()).status).toBe(200);
  const again = new Device(company.port);
  expect((await again.attach('ann', 'pw1', 1)).WspCommand).toBe('attached');
  again.close();
});
