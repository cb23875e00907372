// The files that the company's people share, made by code.
import { readFileSync } from 'node:fs';
import { strToU8, zipSync } from 'fflate';
import { encodeJpeg } from '../jpeg.ts';

const side = 320;

/** A sun over hills; `x` and `y` run from 0 to 1. */
function landscape(x: number, y: number): number[] {
  if (y > 0.8 + 0.06 * Math.sin(x * 5 + 2)) return [46, 112, 74];
  if (y > 0.66 + 0.08 * Math.sin(x * 7)) return [92, 158, 96];
  if (Math.hypot(x - 0.7, y - 0.3) < 0.11) return [255, 214, 90];
  return [110 + 110 * y, 170 + 60 * y, 235];
}

/** A plate on a checked cloth. */
function table(x: number, y: number): number[] {
  const distance = Math.hypot(x - 0.5, y - 0.5);
  if (distance < 0.16) return Math.sin(x * 60) * Math.sin(y * 60) > 0.7 ? [70, 130, 60] : [226, 108, 56];
  if (distance < 0.24) return [250, 250, 248];
  const stripes = (Math.floor(x * 10) % 2) + (Math.floor(y * 10) % 2);
  return [250 - stripes * 10, 240 - stripes * 45, 230 - stripes * 50];
}

function segment(marker: number, data: Buffer): Buffer {
  const head = Buffer.from([0xff, marker, 0, 0]);
  head.writeUInt16BE(data.length + 2, 2);
  return Buffer.concat([head, data]);
}

const withSegments = (jpeg: Buffer, segments: Buffer[]) =>
  Buffer.concat([jpeg.subarray(0, 2), ...segments, jpeg.subarray(2)]);

/** A photo as a phone stores it that was held upright: on its side, with orientation 6. */
export function sidewaysPhoto(): Buffer {
  const exif = Buffer.from(
    '457869660000' + '4d4d002a00000008' + '0001011200030000000100060000' + '00000000',
    'hex',
  );
  return withSegments(
    encodeJpeg(side, (x, y) => landscape(1 - y / side, x / side)),
    [segment(0xe1, exif)],
  );
}

/** A photo of three megabytes, most of them comments. */
export function heavyPhoto(): Buffer {
  const comment = segment(0xfe, Buffer.alloc(65_532, ' '));
  return withSegments(
    encodeJpeg(side, (x, y) => landscape(x / side, y / side)),
    Array(48).fill(comment),
  );
}

export const widePhoto = (): Buffer => encodeJpeg(640, (x, y) => landscape(x / 160 - 1, y / 160), 160);

export const tallPhoto = (): Buffer =>
  encodeJpeg(160, (x, y) => landscape(x / 320 + 0.4, y / 320 - 0.5), 480);

export const lunchPhoto = (): Buffer => encodeJpeg(side, (x, y) => table(x / side, y / side));

/** A PDF with one line of text on one page. */
export function pdf(line: string): Buffer {
  const drawing = `BT /F1 24 Tf 72 760 Td (${line}) Tj ET`;
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Kids[3 0 R]/Count 1>>',
    '<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>',
    `<</Length ${drawing.length}>>\nstream\n${drawing}\nendstream`,
    '<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>',
  ];
  let text = '%PDF-1.4\n';
  let index = 'xref\n0 6\n0000000000 65535 f \n';
  for (const [at, object] of objects.entries()) {
    index += `${String(text.length).padStart(10, '0')} 00000 n \n`;
    text += `${at + 1} 0 obj\n${object}\nendobj\n`;
  }
  return Buffer.from(`${text}${index}trailer\n<</Size 6/Root 1 0 R>>\nstartxref\n${text.length}\n%%EOF\n`);
}

/** A workbook with one sheet. */
export function spreadsheet(rows: string[][]): Buffer {
  const schemas = 'http://schemas.openxmlformats.org';
  const main = `xmlns="${schemas}/spreadsheetml/2006/main"`;
  const related = `${schemas}/officeDocument/2006/relationships`;
  const relation = (type: string, target: string) =>
    `<Relationships xmlns="${schemas}/package/2006/relationships">` +
    `<Relationship Id="r1" Type="${related}/${type}" Target="${target}"/></Relationships>`;
  const part = (name: string, type: string) =>
    `<Override PartName="/xl/${name}.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml"/>`;
  const cells = (row: string[]) => row.map((text) => `<c t="inlineStr"><is><t>${text}</t></is></c>`).join('');
  const parts = {
    '[Content_Types].xml':
      `<Types xmlns="${schemas}/package/2006/content-types">` +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      `${part('workbook', 'sheet.main')}${part('sheet', 'worksheet')}</Types>`,
    '_rels/.rels': relation('officeDocument', 'xl/workbook.xml'),
    'xl/_rels/workbook.xml.rels': relation('worksheet', 'sheet.xml'),
    'xl/workbook.xml': `<workbook ${main} xmlns:r="${related}"><sheets><sheet name="Budget" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/sheet.xml': `<worksheet ${main}><sheetData>${rows.map((row) => `<row>${cells(row)}</row>`).join('')}</sheetData></worksheet>`,
  };
  const files = Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)]);
  return Buffer.from(zipSync(Object.fromEntries(files)));
}

/** A tone with swells and pauses like speech, as a WAV file of 16 bits and one channel. */
export function voiceClip(seconds: number): Buffer {
  const rate = 8000;
  const length = seconds * rate * 2;
  const wav = Buffer.alloc(44 + length);
  wav.write('RIFF....WAVEfmt ');
  wav.writeUInt32LE(36 + length, 4);
  for (const [at, value] of [16, 0x1_0001, rate, rate * 2, 0x10_0002].entries())
    wav.writeUInt32LE(value, 16 + 4 * at);
  wav.write('data', 36);
  wav.writeUInt32LE(length, 40);
  for (let at = 0; at < length / 2; at++) {
    const time = at / rate;
    const loudness = Math.abs(Math.sin(time * 3.1) * Math.sin(time * 1.3 + 1));
    wav.writeInt16LE(Math.round(6000 * loudness * Math.sin(2 * Math.PI * 220 * time)), 44 + 2 * at);
  }
  return wav;
}

/** A video that `tools/clip.ts` has recorded. */
export const videoClip = (): Buffer => readFileSync(new URL('sunrise.webm', import.meta.url));
