import { Busboy } from '@fastify/busboy';
import { encodeJpeg } from '../company/jpeg.ts';
import { randomRow } from '../company/random.ts';
import { Refusal, type Answer, type Incoming } from '../front/messages.ts';

export const jpeg = (body: Buffer): Answer => ({ headers: { 'Content-Type': 'image/jpeg' }, body });

const palettes = [
  { sky: [255, 214, 165], hills: [226, 109, 92] },
  { sky: [175, 214, 246], hills: [18, 101, 180] },
  { sky: [214, 240, 200], hills: [41, 134, 90] },
  { sky: [222, 214, 253], hills: [104, 84, 200] },
];

/** The cover of a channel without a picture of its own: hills under a sun. */
export function paintCover(seed: number): Buffer {
  const next = randomRow(seed);
  const { sky, hills } = palettes[seed % palettes.length]!;
  const [sun, phase] = [28 + next() * 40, next() * 6];
  return encodeJpeg(96, (x, y) => {
    if (y > 68 + 7 * Math.sin(x / 15 + phase)) return hills;
    if (y > 54 + 8 * Math.sin(x / 19 - phase)) return hills.map((part, at) => (part + sky[at]!) / 2);
    return Math.hypot(x - sun, y - 30) < 11 ? [255, 252, 240] : sky;
  });
}

/** The JPEG in the part "file" of the form. */
export function uploadedPicture({ headers, bytes }: Incoming): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const refuse = () => reject(new Refusal(400, 'The form holds no JPEG'));
    const type = headers['content-type'] ?? '';
    if (!type.startsWith('multipart/')) return refuse();
    const chunks: Buffer[] = [];
    const form = new Busboy({ headers: { 'content-type': type } });
    form.on('file', (name, stream) =>
      stream.on('data', (chunk: Buffer) => name === 'file' && chunks.push(chunk)),
    );
    form.on('error', refuse);
    form.on('finish', () => {
      const picture = Buffer.concat(chunks);
      if (picture.toString('hex', 0, 3) === 'ffd8ff') resolve(picture);
      else refuse();
    });
    form.end(bytes);
  });
}
