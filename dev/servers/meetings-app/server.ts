import { readFile } from 'node:fs/promises';
import { buildSettings } from '../../../www/start/settings.ts';
import type { Company } from '../company/company.ts';
import type { Server } from '../front/front.ts';
import { json, type Answer, type Incoming } from '../front/messages.ts';

const { addresses, clientIds } = buildSettings.meetingsApp;

/** The app's files, which have the same path at every host. */
const files: Record<string, [path: string, type: string]> = {
  '/meetings-app/page.js': ['page.js', 'text/javascript'],
  '/meetings-app/look.css': ['../front/look.css', 'text/css'],
};

/**
 * The cloud's app for meetings: a page that signs its user in and shows what it was asked to open. It has no
 * meetings.
 */
export function meetingsApp(company: Company): Server {
  const answerTo = (incoming: Incoming): (() => Answer | Promise<Answer>) | undefined => {
    const { origin, path } = incoming;
    const isOwnHost = Object.values(addresses).includes(`${origin}/`);
    if (Object.hasOwn(files, path)) return () => file(...files[path]!);
    if (path === '/meetings-app/settings') return () => json(settingsFor(company, incoming, isOwnHost));
    return isOwnHost || path.startsWith('/meetings/') ? () => file('page.html', 'text/html') : undefined;
  };
  return {
    name: 'meetings',
    resolve(incoming) {
      const run = incoming.method === 'GET' && answerTo(incoming);
      return run ? { name: `GET ${incoming.path}`, run } : undefined;
    },
  };
}

function settingsFor({ cloud }: Company, { origin, headers }: Incoming, isOwnHost: boolean): object {
  const service = (name: string) => `${cloud.addressOf(name, headers.host)}/2017-09-01`;
  return {
    base: isOwnHost ? `${origin}/` : `${origin}/meetings/`,
    clientId: `${origin}/` === addresses.dev ? clientIds.dev : clientIds.live,
    authentication: service('authentication'),
    directory: service('admin'),
  };
}

async function file(path: string, type: string): Promise<Answer> {
  const body = await readFile(new URL(path, import.meta.url));
  return { headers: { 'Content-Type': `${type}; charset=utf-8`, 'Referrer-Policy': 'no-referrer' }, body };
}
