import { expect, test } from 'vitest';
import { parseParties } from '../../calls/cti/parties.ts';
import { readCtiEvent } from '../../calls/model/cti-event.ts';
import { PSP_IDS } from '../native/ids.ts';
import { named } from '../native/message.ts';
import { identityIn } from './party.ts';

const heard = (identity: string) => identityIn({ getHeaders: () => [identity] });

test.each<[string, (name: string) => string | undefined]>([
  ['the SIP phone', (name) => heard(`"${name}" <sip:2002@uc.test>`)?.pAssertedIdentityName],
  ['the call server', (name) => readCtiEvent(JSON.stringify({ GROUP_NAME: name }))?.GROUP_NAME],
  ['a conference', (name) => parseParties({ PARTIES: `PARTY[2002|${name}|]` })[0]?.srcLabel],
  ['the native stack', (name) => named({ [PSP_IDS.Properties.CallRemoteName]: name }).CallRemoteName],
])('a caller’s name is as long as anybody reads: %s', (_, read) => {
  expect(read('Bob "B" Hale'.replaceAll('"', ''))).toBe('Bob B Hale');
  expect(read('W'.repeat(1500))).toBe(`${'W'.repeat(1000)}…`);
});

test('an identity with thousands of open quotes is read at once', () => {
  const start = performance.now();
  heard('"\\'.repeat(60_000));
  // Uncut, it takes far longer on any machine.
  expect(performance.now() - start).toBeLessThan(3000);
});
