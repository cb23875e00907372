import { expect, test } from 'vitest';
import { logFailure } from '../cloud/failures.ts';
import { slots } from '../core/slots.ts';
import { platformWith } from '../core/platform.fixture.ts';
import { CommsFailError } from './errors.ts';

test('a failure says what and where; what the server wrote stands in its data only', () => {
  const failure = new CommsFailError({ status: 409, statusText: '', body: 'Dear Ann' });
  expect(failure).toBeInstanceOf(Error);
  expect(failure.stack).toMatch(/COMMS_FAILED: .*409[^]*errors\.test\.ts/);
  expect(failure.stack).not.toContain('Dear Ann');
  expect(JSON.parse(JSON.stringify(failure))).toEqual({ errorType: -2, data: failure.data });
  expect(`${failure}`).toContain('Dear Ann');

  const lines: string[] = [];
  slots.PLATFORM_PLUGIN = platformWith({ log: (_level, _tag, text) => lines.push(text) });
  logFailure('No token')(failure);
  expect(lines).toEqual(['No token: status 409']);
});
