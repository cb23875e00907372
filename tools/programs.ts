import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';
import { run } from './process.ts';

/** The first of these programs that is on the path. */
export function findProgram(...names: string[]): string | undefined {
  const folders = (process.env.PATH ?? '').split(delimiter);
  return folders.flatMap((folder) => names.map((name) => join(folder, name))).find(isProgram);
}

export function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Fetches the system's lists of packages. Only once a run, as it takes long without a network. */
let lists: Promise<number> | undefined;

/** Installs packages, but only on Debian and as root, where that needs no question. */
export async function install(...packages: string[]): Promise<void> {
  if (process.getuid?.() !== 0 || !isProgram('/usr/bin/apt-get')) return;
  console.log(`Installing ${packages.join(', ')} …`);
  const quiet = { DEBIAN_FRONTEND: 'noninteractive' };
  await (lists ??= run('apt-get', ['update', '-qq'], quiet));
  await run('apt-get', ['install', '-y', '-qq', ...packages], quiet);
}
