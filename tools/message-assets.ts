import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { cp, mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { emojiTableFile } from '../www/libs/ferrun-chat/ui-kit/emoji/file.ts';
import { emojiTable } from './emoji-table.ts';

const renderer = 'node_modules/adaptivecards/dist/adaptivecards.min.js';

/** What the page checks the renderer of Adaptive Cards against before it runs it. */
export async function rendererDigest(): Promise<string> {
  const hash = createHash('sha384').update(await readFile(renderer));
  return `sha384-${hash.digest('base64')}`;
}

/** Copies what messages load when they need it: the card renderer, and the emoji's table, pictures and licence. */
export async function copyMessageAssets(out: string): Promise<void> {
  await cp(renderer, join(out, 'libs/adaptivecards.min.js'));
  await mkdir(join(out, 'assets'), { recursive: true });
  await writeFile(join(out, emojiTableFile), JSON.stringify(await emojiTable()));
  const emojis = join(out, 'assets/emojis');
  // Thousands of files that never change. The licence comes last: where it lies, all are there.
  if (existsSync(join(emojis, 'license.txt'))) return;
  const filter = (path: string) => !/\.(json|md)$|license$/i.test(path);
  await cp('node_modules/@twemoji/svg', join(emojis, 'svg'), { recursive: true, dereference: true, filter });
  await cp('tools/emoji-license.txt', join(emojis, 'license.txt'));
}
