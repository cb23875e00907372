import { expect, test } from 'vitest';
import { hasKnownCodec } from './media.ts';

const known = ['audio/opus', 'audio/PCMU', 'audio/telephone-event'].map((mimeType) => ({ mimeType }));

test.each([
  ['m=audio 9 UDP/TLS/RTP/SAVPF 111\r\na=rtpmap:111 opus/48000/2\r\n', true],
  ['m=audio 9 UDP/TLS/RTP/SAVPF 18 0\r\na=rtpmap:18 G729/8000\r\n', true],
  [
    'm=audio 9 UDP/TLS/RTP/SAVPF 18 101\r\na=rtpmap:18 G729/8000\r\na=rtpmap:101 telephone-event/8000\r\n',
    false,
  ],
  ['m=audio 0 UDP/TLS/RTP/SAVPF 0\r\n', false],
  ['m=image 9 udptl t38\r\n', false],
])('an offer of %j has sound for this browser: %s', (offer, has) => {
  expect(hasKnownCodec(offer, known as RTCRtpCodec[])).toBe(has);
});
