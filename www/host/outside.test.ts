import { expect, test } from 'vitest';
import { mailAddress } from './outside.ts';

test.each<[mail: Parameters<typeof mailAddress>, address: string]>([
  [['a@x.example', null, null], 'mailto:a@x.example'],
  [['a@x.example,b@x.example', '', 'Hi'], 'mailto:a@x.example,b@x.example?body=Hi'],
  [
    ['a@x.example?bcc=c@x.example', 'A & B', 'one\ntwo'],
    'mailto:a@x.example%3Fbcc%3Dc@x.example?subject=A%20%26%20B&body=one%0D%0Atwo',
  ],
])('%j', (mail, address) => {
  expect(mailAddress(...mail)).toBe(address);
});
