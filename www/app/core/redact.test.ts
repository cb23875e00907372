import { expect, test } from 'vitest';
import { hideSecrets, obfuscate, redact } from './redact.ts';

const hash = (secret: string) => `#${secret}#`;
const stars = '***********';

test.each<[name: string, value: unknown, shown: unknown]>([
  ['newPassword', 'x', '#x#'],
  ['sip_password', 'x', '#x#'],
  ['PIN', 1234, '#1234#'],
  ['pinCode', '1234', '1234'],
  ['authorization', 'Basic x', '#Basic x#'],
  ['accessToken', 'x', '#x#'],
  ['token_type', 'x', 'x'],
  ['password', '', ''],
  ['password', null, null],
  ['pin', 0, 0],
  ['code', 'x', '#x#'],
  ['code', 404, 404],
  ['email', { value: 'x', access: 15, checkType: 'string' }, { value: '#x#', access: 15 }],
  ['email', { value: 'x', checkType: 'string' }, { value: '#x#' }],
  ['slot0', '{"1003":"a","1004":"b"}', `{"1003":"${stars}","1004":"b"}`],
  ['Slot1', String.raw`{"1003":"a\"b\\","1004":"c"}`, `{"1003":"${stars}","1004":"c"}`],
  ['other', '{"1003":"a"}', '{"1003":"a"}'],
])('%s: %j shows as %j', (name, value, shown) => {
  expect(redact(name, value, hash)).toStrictEqual(shown);
});

test.each<[name: string, value: unknown, shown: unknown]>([
  ['number', '+491234', '****'],
  ['number', '+4912345', '+4912345'],
  ['_searchString', 'ann ex +491234 sales', '****'],
  ['count', 5, 5],
])('%s: %j shows as %j beside unpublished numbers', (name, value, shown) => {
  expect(obfuscate(name, value, ['', '+491234'])).toBe(shown);
});

test.each([
  ['say "password" aloud', 'say "password" aloud'],
  ['{"name":"Ann","sip_password":"a","code":404}', '{"name":"Ann","sip_password":"#a#","code":404}'],
  [String.raw`{"password":"a\"b\\","pin":"1"}`, String.raw`{"password":"#a\"b\\#","pin":"#1#"}`],
  ['{"zam":{"password":{"access":15,"value":"a"}}}', '{"zam":{"password":{"access":15,"value":"#a#"}}}'],
  ['{"password":"", "token" : "a"}', '{"password":"", "token" : "#a#"}'],
  ['cut off {"password":"a', 'cut off {"password":"#a#'],
  ['dravix://edd?deployu=host&token=a', 'dravix://edd?deployu=host&token=#a#'],
  ['app://x//?code=a&state=b', 'app://x//?code=#a#&state=b'],
  [
    'https://host/external?searchContact=2800%2C%2C4711',
    'https://host/external?searchContact=#2800%2C%2C4711#',
  ],
  ['https://host/authtoken/a', 'https://host/authtoken/#a#'],
  [
    'http://host/?link=dravix%3A%2F%2Fedd%3Fdeployu%3Dhost%26token%3Da',
    'http://host/?link=dravix%3A%2F%2Fedd%3Fdeployu%3Dhost%26token%3D#a#',
  ],
  ['Authorization: Basic YW5uOnNlY3JldCE=', 'Authorization: Basic #YW5uOnNlY3JldCE=#'],
  ['Basic mode, code=404', 'Basic mode, code=404'],
])('%s', (text, shown) => {
  expect(hideSecrets(text, hash)).toBe(shown);
});

test('a softphone message inside other JSON keeps its password hidden', () => {
  const message = JSON.stringify({ 1003: 'a"b\\', 1004: 'shown' });
  for (let text = message; text.length < 500; text = JSON.stringify({ message: text })) {
    const hidden = hideSecrets(text, hash);
    expect(hidden).not.toMatch(/a\\*"b/);
    expect(hidden).toContain('shown');
    expect(() => JSON.parse(hidden)).not.toThrow();
  }
});

test('what is hidden already stays as it is', () => {
  const md5 = (secret: string) => `Hash: ${secret.length.toString().repeat(32).slice(0, 32)}`;
  const once = hideSecrets('{"password":"abc"} https://host/?token=abc&x=1 https://host/authtoken/abc', md5);
  expect(once).not.toContain('abc');
  expect(hideSecrets(once, md5)).toBe(once);
});

test.each([
  'bridged post: meets/7/users : {"mobileView":true,"personalId":"9182736"}',
  'bridged delete: meets/7/users/9182736',
  'https://c.test/wd/7/en-us/join?x=1&pid=9182736',
  '{"participantId":"9182736","dialInDtmf":"*9182736#"}',
])('the login at a conference is hidden in %s', (text) => {
  expect(hideSecrets(text, () => 'hidden')).not.toContain('9182736');
});
