import { expect, test } from 'vitest';
import { LogBuffer } from './log-buffer.ts';

const text = (bytes: Uint8Array) => new TextDecoder('utf-8', { fatal: true }).decode(bytes);

test('the newest lines stay, in as many bytes as allowed', () => {
  const log = new LogBuffer(6400, 'of the last page\n');
  log.add('first');
  expect(text(log.bytes())).toBe('of the last page\nfirst\n');

  for (let line = 0; line < 5000; line++) log.add(`é ${line}`);
  const kept = log.bytes();
  expect(kept.length).toBeLessThanOrEqual(6400);
  expect(kept.length).toBeGreaterThan(6000);
  expect(text(kept)).toMatch(/^é \d+\n/);
  expect(text(kept).endsWith('é 4998\né 4999\n')).toBe(true);
  expect(text(log.bytes(20))).toBe('é 4998\né 4999\n');

  log.add('x'.repeat(100_000));
  expect(text(log.bytes())).toContain('é 4999\nx');
});
