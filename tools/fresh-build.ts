import { readdir, stat } from 'node:fs/promises';
import { buildChatPage, buildPage, buildShell } from './build.ts';

/** Builds the app before the first journey, if a source is newer than the last build: journeys run the built app. */
export async function setup(): Promise<void> {
  const built = await timeOf('dist/dev/chat.html');
  if (built > (await newestSource())) return;
  console.log('Building the app, as its sources have changed …');
  await buildPage();
  await Promise.all([buildShell(), buildChatPage()]);
}

/** The time of the newest source. Generated files don't count, as each run of the tests writes them again. */
async function newestSource(): Promise<number> {
  const folders = await Promise.all(
    ['www', 'editor', 'tools', 'dev/shell', 'dev/sql', 'dev/chat', 'dev/desktop'].map(async (folder) =>
      (await readdir(folder, { recursive: true }))
        .filter((file) => !/\.test\.ts$|\.g\.\w+$/.test(file))
        .map((file) => `${folder}/${file}`),
    ),
  );
  const times = await Promise.all(['package-lock.json', ...folders.flat()].map(timeOf));
  return Math.max(...times);
}

const timeOf = (file: string) =>
  stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => 0,
  );
