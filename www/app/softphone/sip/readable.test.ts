import { expect, test } from 'vitest';
import { readable } from './readable.ts';

test.each([
  ['SIP/2.0 486', 'SIP/2.0 486 -'],
  ['\r\nSIP/2.0 200 OK', 'SIP/2.0 200 -'],
  ['SIP/2.0 480 "Not [here]" 100%', 'SIP/2.0 480 -'],
  [
    'INVITE sip:1@here SIP/2.0\r\nv : SIP/2.0/WS a;branch=1,\r\n\tSIP/2.0/UDP b',
    'INVITE sip:1@here SIP/2.0\r\nVia: SIP/2.0/WS a;branch=1\r\nVia: SIP/2.0/UDP b',
  ],
])('%j reads as %j', (head, expected) => expect(readable(`${head}\r\n\r\n`)).toBe(`${expected}\r\n\r\n`));

test.each(['\r\n\r\n', '\r\n'])('a keep-alive and its answer stay apart: %j', (text) =>
  expect(readable(text)).toBe(text),
);

test('of several challenges those stay that the phone can answer, by its password alone', () => {
  const challenges = [
    'Digest algorithm=SHA-256, realm="a"',
    'Digest realm="b", qop="auth-int,auth", algorithm="MD5"',
    'Bearer realm="c"',
  ];
  const lines = challenges.map((each) => `WWW-Authenticate: ${each}`);
  expect(
    readable(['SIP/2.0 401 -', ...lines, '', ''].join('\r\n'))
      .split('\r\n')
      .slice(1, -2),
  ).toEqual(['WWW-Authenticate: Digest realm="b", qop="auth", algorithm="MD5"']);
});

test.each([
  ['INVITE', 'v=0\ns=-\n', 'application/sdp', 'v=0\ns=-\n'],
  ['INVITE', '--x\r\nc: application/sdp\r\n\r\nv=0\r\ns=-\r\n--x--', 'application/sdp', 'v=0\r\ns=-\r\n'],
  ['INVITE', 'v=0\nm=video 0 RTP/AVP 9', 'application/sdp', 'v=0\nm=video 0 RTP/AVP 9\r\na=inactive\r\n'],
  ['INVITE', 'The phone rings.', undefined, ''],
  ['NOTIFY', 'SIP/2.0 200', 'other', 'SIP/2.0 200 -'],
])(
  'of the body of a message about an %s, %j, stays what it says of the sound',
  (method, body, type, expected) => {
    const [head = '', rest] = readable(
      `SIP/2.0 180 -\r\nCSeq: 1 ${method}\r\nContent-Type: other\r\nl: 1\r\n\r\n${body}`,
    ).split(/\r\n\r\n(.*)/s);
    expect([/^Content-Type: ?(.*)$/m.exec(head)?.[1], rest]).toEqual([type, expected]);
    expect(head).not.toContain('Content-Length');
  },
);
