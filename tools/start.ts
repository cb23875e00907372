import { spawn } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { parseArgs } from 'node:util';
import { startCompany } from '../dev/servers/start.ts';
import { buildGallery, buildPage } from './build.ts';

const usage = 'npm start -- [--port 4280] [--contacts 12] [--no-open]';

/** Builds the app and starts it in a company to develop against, until Ctrl-C. */
async function start(): Promise<void> {
  const { port, people, open } = options();
  const { version } = JSON.parse(await readFile('package.json', 'utf8')) as { version: string };
  const servers = await startCompany({ port, people, clientVersion: version, life: true, log: console.log });
  const address = `http://localhost:${servers.port}/`;
  console.log('Building …');
  await buildPage();
  await buildGallery();

  const [ready] = servers.company.people.values();
  console.log(`
  ${address}

  Sign in as ${ready!.login}, password ${ready!.password}. Below /control you have a hand in the company.
  Ctrl-C ends it.
`);
  if (open) openBrowser(address);

  let isEnding = false;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      // Whoever presses it twice doesn't want to wait.
      if (isEnding) process.exit(1);
      isEnding = true;
      void servers.close().then(() => process.exit(0));
    });
  }
}

function options(): { port: number; people: number; open: boolean } {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '4280' },
      contacts: { type: 'string', default: '12' },
      'no-open': { type: 'boolean', default: false },
    },
  });
  return {
    port: wholeNumber('--port', values.port, 0, 65_535),
    people: wholeNumber('--contacts', values.contacts, 1, 200_000),
    open: !values['no-open'],
  };
}

function wholeNumber(name: string, text: string, least: number, most: number): number {
  const number = Number(text);
  if (Number.isInteger(number) && text && number >= least && number <= most) return number;
  throw new Error(`${name} takes a whole number from ${least} to ${most}`);
}

/** Where there is no browser to open, the printed address serves. */
function openBrowser(address: string): void {
  const [program, ...args] = {
    darwin: ['open'],
    win32: ['cmd', '/c', 'start', '""'],
  }[process.platform as string] ?? ['xdg-open'];
  spawn(program!, [...args, address], { stdio: 'ignore', detached: true })
    .on('error', () => {})
    .unref();
}

start().catch((error: NodeJS.ErrnoException) => {
  const { code = '', message } = error;
  if (code === 'EADDRINUSE') {
    console.error(`${message.match(/\S+:\d+/)?.[0]} is taken: another start is running, or choose a --port.`);
  } else if (code.startsWith('ERR_PARSE_ARGS')) {
    console.error(`${message}\n${usage}`);
  } else {
    console.error(message);
  }
  process.exit(1);
});
