import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { merge } from 'es-toolkit';
import { pictures, svgIcons } from '../www/libs/ferrun-chat/ui-kit/icon-names.ts';
import { drawingFile } from '../www/styles/icons.ts';

const library = 'www/libs/ferrun-chat';

const readDrawing = (drawing: string) =>
  readFile(`node_modules/@fluentui/svg-icons/icons/${drawingFile(drawing)}`, 'utf8');

/** The module with the paths of the chat library's icons. */
export async function chatDrawings(): Promise<string> {
  const entries = Object.entries({ ...pictures, ...svgIcons }).map(async ([name, drawing]) => {
    const paths = (await readDrawing(drawing)).matchAll(/ d="([^"]+)"/g);
    return [name, Array.from(paths, ([, path]) => path)];
  });
  return `export const drawings = ${JSON.stringify(Object.fromEntries(await Promise.all(entries)))};\n`;
}

/** What the chat library fetches beside its script: its pictures, and its texts, gathered from all its rooms. */
export async function writeChatAssets(folder: string): Promise<void> {
  const write = async (file: string, text: string) => {
    await mkdir(dirname(join(folder, file)), { recursive: true });
    await writeFile(join(folder, file), text);
  };
  for (const [name, drawing] of Object.entries(pictures)) {
    await write(`images/wz-chat/${name}.svg`, await readDrawing(drawing));
  }
  const files = (await readdir(library, { recursive: true })).filter((file) =>
    file.endsWith('texts.en.json'),
  );
  const texts: Record<string, object> = {};
  for (const file of files.sort()) merge(texts, JSON.parse(await readFile(join(library, file), 'utf8')));
  const { wz_catalogue, ...chat } = texts;
  await write('i18n/wz-chat/en.json', JSON.stringify(chat));
  await write('i18n/wz-catalogue/en.json', JSON.stringify({ wz_catalogue }));
}
