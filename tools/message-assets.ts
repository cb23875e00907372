import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { emojiTableFile } from '../www/libs/ferrun-chat/ui-kit/emoji/file.ts';
import { emojiTable } from './emoji-table.ts';

const renderer = 'node_modules/adaptivecards/dist/adaptivecards.min.js';

/** The digest by which the page checks the renderer for Adaptive Cards before running it. */
export async function rendererDigest(): Promise<string> {
  const hash = createHash('sha384').update(await readFile(renderer));
  return `sha384-${hash.digest('base64')}`;
}

/**
 * Copies files that messages load when necessary: the renderer for cards, and the table, pictures and licence of
 * the emoji.
 */
export async function copyMessageAssets(out: string): Promise<void> {
  await cp(renderer, join(out, 'libs/adaptivecards.min.js'));
  await mkdir(join(out, 'assets'), { recursive: true });
  await writeFile(join(out, emojiTableFile), JSON.stringify(await emojiTable()));
  const emojis = join(out, 'assets/emojis');
  // Skipped if the licence is there: it is copied last, so all of the thousands of files are there too. They never
  // change.
  if (existsSync(join(emojis, 'license.txt'))) return;
  const filter = (path: string) => !/\.(json|md)$|license$/i.test(path);
  await cp('node_modules/@twemoji/svg', join(emojis, 'svg'), { recursive: true, dereference: true, filter });
  await cp('tools/emoji-license.txt', join(emojis, 'license.txt'));
}
