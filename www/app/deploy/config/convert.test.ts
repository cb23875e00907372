import { expect, test } from 'vitest';
import { convertConfig } from './convert.ts';

const leaf = (value: unknown) => ({ access: '28', value });

test("the server's tree becomes that of the settings", () => {
  const tree = {
    general: { 'time format': '24h', use_softphone: 0, list: ['a'], nothing: null },
    accounts: {
      'name of account': {
        zam: { user_name: 'ann', password: '', is_guest: true },
        quorrel: { quorrel_sip_user_name: '2001', quorrel_: 'x', other: 'y' },
      },
    },
  };
  expect(convertConfig(tree)).toEqual({
    general: { time_format: leaf('24h'), use_softphone: leaf(0), list: { 0: leaf('a') }, nothing: {} },
    accounts: {
      name_of_account: {
        zam: { user_name: leaf('ann'), password: leaf(''), is_guest: true },
        quorrel: { sip_user_name: leaf('2001'), quorrel_: leaf('x'), other: leaf('y') },
      },
    },
  });
});

test.each(['__proto__', '__proto  ', 'constructor'])('the key "%s" reaches no other record', (key) => {
  const general = convertConfig(JSON.parse(`{"general":{"${key}":{"toString":"x"},"a":"1"}}`)).general;
  expect(Object.keys(general!)).toEqual(['a']);
  expect(Object.getPrototypeOf(general)).toBe(Object.prototype);
});
