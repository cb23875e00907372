import { mkdir, writeFile } from 'node:fs/promises';
import { en } from '../www/lang/en.ts';

/** Writes the language table files that the app loads at its start. */
export async function writeTables(folder: string): Promise<void> {
  await mkdir(folder, { recursive: true });
  await writeFile(`${folder}/base.en.locale`, `Locale = ${JSON.stringify(en, null, 2)}\n`);
}
