import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pictures, svgIcons } from '../www/libs/ferrun-chat/ui-kit/icon-names.ts';
import { drawingFile } from '../www/styles/icons.ts';

const readDrawing = (drawing: string) =>
  readFile(`node_modules/@fluentui/svg-icons/icons/${drawingFile(drawing)}`, 'utf8');

/** The text of the module with the paths of the chat library's icons. */
export async function chatDrawings(): Promise<string> {
  const entries = Object.entries({ ...pictures, ...svgIcons }).map(async ([name, drawing]) => {
    const paths = (await readDrawing(drawing)).matchAll(/ d="([^"]+)"/g);
    return [name, Array.from(paths, ([, path]) => path)];
  });
  return `export const drawings = ${JSON.stringify(Object.fromEntries(await Promise.all(entries)))};\n`;
}

/** Writes the pictures that the chat library fetches. */
export async function writeChatPictures(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const [name, drawing] of Object.entries(pictures)) {
    await writeFile(join(folder, `${name}.svg`), await readDrawing(drawing));
  }
}
