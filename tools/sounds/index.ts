import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { allSounds } from './table.ts';

/** Writes all sounds. None is recorded: each is computed from its pitches and times. */
export async function writeSounds(folder: string): Promise<void> {
  for (const [path, sound] of Object.entries(allSounds())) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), sound);
  }
}
