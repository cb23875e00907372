import { spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import type { Platform } from '../dev/page-server.ts';
import { chatModes, deploymentOf } from '../dev/servers/company/company.ts';
import { fullCompany, startCompany, type Running } from '../dev/servers/start.ts';
import { buildChatPage, buildGallery, buildPage, buildShell } from './build.ts';
import { everyHostAt, findChromium, iphoneAgent, phoneAgent } from './chromium.ts';

const usage =
  'npm start -- [--port 4280] [--contacts 12] [--chat cloud|server|both] [--conversations 0] [--platform android|ios|osx|win10] [--store idb|sql] [--no-open]';
const platforms: Platform[] = ['browser', 'android', 'ios', 'osx', 'win10'];
const windowSizes: Partial<Record<Platform, string>> = {
  android: '400,860',
  ios: '400,860',
  win10: '1440,960',
};
const openers: Partial<Record<string, string[]>> = { darwin: ['open'], win32: ['cmd', '/c', 'start', '""'] };

/** Builds the app and starts it in a development company, until Ctrl-C. */
async function start(): Promise<void> {
  const { open, platform, ...company } = options();
  const isNative = platform !== 'browser';
  const chromium = findChromium();
  if (isNative && !chromium) {
    throw new Error(
      `--platform ${platform} needs Chromium or Chrome: install one, or name it in DRAVIX_CHROMIUM.`,
    );
  }
  const { version } = JSON.parse(await readFile('package.json', 'utf8')) as { version: string };
  const servers = await startCompany({
    ...fullCompany,
    ...company,
    platform,
    secure: isNative,
    shell: isNative,
    clientVersion: version,
    life: true,
    log: console.log,
  });
  console.log('Building …');
  await buildPage();
  await Promise.all([buildGallery(), buildChatPage(), buildShell()]);
  if (isNative) inviteToShell(servers, [chromium!, ...shellArgs(platform, servers.port)], open);
  else inviteToBrowser(servers, open);

  let isEnding = false;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      // At the second Ctrl-C, don't wait for a clean end.
      if (isEnding) process.exit(1);
      isEnding = true;
      void servers.close().then(() => process.exit(0));
    });
  }
}

function inviteToBrowser({ company, port }: Running, open: boolean): void {
  const [ready, second] = company.people.values();
  const address = `http://localhost:${port}/`;
  console.log(`\n  ${address}\n\n  Sign in as ${ready!.login}, password ${ready!.password}.`);
  if (second) console.log(`  ${second.firstName} is at http://${second.login}.localhost:${port}/`);
  console.log('  Below /control you have a hand in the company. Ctrl-C ends it.\n');
  if (open) launch([...(openers[process.platform] ?? ['xdg-open']), address]);
}

/**
 * Tells how to open the app of a phone or desktop. Its build record only uses TLS and the hosts of production, so
 * the browser needs arguments for that.
 */
function inviteToShell({ company, port }: Running, command: string[], open: boolean): void {
  const [ready] = company.people.values();
  if (open) launch(command);
  else console.log(`\n  ${command.map((word) => (/[ *]/.test(word) ? `'${word}'` : word)).join(' ')}`);
  console.log(`
  ${ready!.firstName}'s authentication key is ${deploymentOf(company, ready!).code}.
  At https://localhost:${port}/control you have a hand in the company. Ctrl-C ends it.
`);
}

/**
 * The browser's arguments for a window like the platform's. The profile is new, as the company forgets its
 * devices too.
 */
function shellArgs(platform: Platform, port: number): string[] {
  return [
    ...everyHostAt(port),
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    `--user-data-dir=${mkdtempSync(join(tmpdir(), 'dravix-'))}`,
    '--no-first-run',
    ...(platform === 'android' ? [`--user-agent=${phoneAgent}`] : []),
    ...(platform === 'ios' ? [`--user-agent=${iphoneAgent}`] : []),
    `--window-size=${windowSizes[platform] ?? '1320,860'}`,
    `--app=https://uc.test/${platform === 'win10' ? 'desktop.html' : ''}`,
  ];
}

function options() {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '4280' },
      contacts: { type: 'string', default: '12' },
      chat: { type: 'string', default: 'cloud' },
      conversations: { type: 'string', default: '0' },
      platform: { type: 'string', default: 'browser' },
      store: { type: 'string', default: 'idb' },
      'no-open': { type: 'boolean', default: false },
    },
  });
  const platform = platforms.find((name) => name === values.platform);
  if (!platform) throw new Error(`--platform takes one of ${platforms.join(', ')}`);
  const chat = chatModes.find((name) => name === values.chat);
  if (!chat) throw new Error(`--chat takes one of ${chatModes.join(', ')}`);
  const store = (['idb', 'sql'] as const).find((name) => name === values.store);
  if (!store) throw new Error('--store takes idb or sql');
  return {
    platform,
    store,
    chat,
    moreConversations: wholeNumber('--conversations', values.conversations, 0, 10_000),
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

/** Opens a browser. If there is none, the printed address has to do. */
function launch([program, ...args]: string[]): void {
  spawn(program!, args, { stdio: 'ignore', detached: true })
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
