import { spawnSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { mkdir, mkdtemp, rename, rm } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { run } from './process.ts';

const folder = resolve('.cache/kamailio');

/** The server's package, and the libraries that a small system lacks. */
const packages = ['kamailio', 'kamailio-websocket-modules', 'libunistring2', 'libpcre3', 'libreadline8'];

export interface Kamailio {
  program: string;
  modules: string;
  env: Record<string, string>;
}

/** The SIP server for the tests: the one that was unpacked here, or else the system's. */
export function findKamailio(): Kamailio | undefined {
  return kamailioBelow(folder) ?? kamailioBelow('/');
}

function entriesOf(parent: string, name: RegExp): string[] {
  const names = existsSync(parent) ? readdirSync(parent) : [];
  return names.filter((each) => name.test(each)).map((each) => join(parent, each));
}

function kamailioBelow(root: string): Kamailio | undefined {
  const program = join(root, 'usr/sbin/kamailio');
  const libraries = ['usr/lib', 'lib'].flatMap((place) => entriesOf(join(root, place), /-linux-/));
  const modules = libraries
    .map((place) => join(place, 'kamailio/modules'))
    .find((place) => existsSync(join(place, 'websocket.so')));
  if (!modules) return undefined;
  const env = { LD_LIBRARY_PATH: [dirname(modules), ...libraries].join(':') };
  return spawnSync(program, ['-v'], { env }).status === 0 ? { program, modules, env } : undefined;
}

/**
 * Finds the server or unpacks Debian's packages, which needs no root and starts no service. Undefined if neither
 * works.
 */
export async function ensureKamailio(): Promise<Kamailio | undefined> {
  const found = findKamailio();
  if (found || !existsSync('/usr/bin/apt-get')) return found;
  console.log('Fetching Kamailio …');
  await mkdir(dirname(folder), { recursive: true });
  const work = await mkdtemp(`${folder}-`);
  if (await download(work)) {
    const tree = join(work, 'tree');
    for (const file of entriesOf(work, /\.deb$/)) await run('dpkg', ['-x', file, tree]);
    await rm(folder, { recursive: true, force: true });
    await rename(tree, folder);
  }
  await rm(work, { recursive: true });
  return findKamailio();
}

/** Downloads the packages. If the system's lists are missing or old, it first fetches lists of its own. */
async function download(work: string): Promise<boolean> {
  const apt = (...args: string[]) => {
    const options = ['-qq', '-o', 'Acquire::Retries=3', '-o', 'APT::Sandbox::User=root'];
    return spawnSync('apt-get', [...options, ...args], { cwd: work, stdio: 'inherit' }).status === 0;
  };
  if (apt('download', ...packages)) return true;
  await mkdir(join(work, 'lists/partial'), { recursive: true });
  const own = ['-o', `Dir::State::Lists=${work}/lists`, '-o', `Dir::Cache=${work}`];
  apt(...own, 'update');
  return apt(...own, 'download', ...packages);
}
