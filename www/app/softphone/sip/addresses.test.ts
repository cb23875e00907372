import JsSIP from 'jssip';
import { expect, test } from 'vitest';
import { mendAddresses } from './addresses.ts';

test.each([
  ['"Ann Reed" <sip:2001@uc.test>', 'Ann Reed', '2001'],
  ['Ann <sip:+4930123@uc.test;user=phone>', 'Ann', '+4930123'],
  ['sip:2001@uc.test', undefined, '2001'],
  ['Zoë Müller <sip:2001@uc.test>', 'Zoë Müller', '2001'],
  ['Reed, Ann "HR" <sip:2001@uc.test>', 'Reed, Ann "HR"', '2001'],
  ['Reception: 1st floor <tel:+4930123>', 'Reception: 1st floor', '+4930123'],
  ['<sip:#30 123@uc.test>', undefined, '#30 123'],
  ['<sip:@uc.test>', undefined, 'anonymous'],
  ['<sip:josé%20@uc.test>', undefined, 'josé '],
])('whoever calls as %s is understood', (from, name, user) => {
  const read = mendAddresses(`INVITE sip:1@uc.test SIP/2.0\r\nFrom: ${from};tag=one\r\n\r\n`);
  const address = JsSIP.Grammar.parse(/From: (.*)/.exec(read)![1]!, 'From');
  expect([address.display_name, address.uri?.user, address.getParam?.('tag')]).toEqual([name, user, 'one']);
});
