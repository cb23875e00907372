import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import type { AddressInfo } from 'node:net';
import type { BuildRecord } from '../www/start/record.ts';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.wasm': 'application/wasm',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.locale': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wav': 'audio/wav',
  '.mp3': 'audio/mpeg',
};

export type Platform = 'browser' | 'android' | 'ios' | 'osx' | 'win10';

/** What an iPhone's host changes in the phone's build record. */
const onIphone: Partial<BuildRecord> = { android: false, ios: true, iOSCallKit: true, os: 'IOS' };

/** Gives what a host changes in the build record. It depends on the address at which the page was requested. */
export type RecordChanges = (origin: string) => Partial<BuildRecord>;

/**
 * Serves the built page as a host does: the wanted platform's start script goes out as `start.js`, and behind it
 * the scripts that play what a host brings.
 */
export function pageHandler(
  platform: Platform = 'browser',
  changes?: RecordChanges,
  standIns: string[] = [],
) {
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    let path = normalize(decodeURIComponent(new URL(request.url ?? '/', 'http://page').pathname));
    if (path === '/') path = '/index.html';
    const isStart = path === '/start.js';
    if (isStart && platform !== 'browser') path = `/start.${platform === 'ios' ? 'android' : platform}.js`;
    let body = await firstFile([join('dist/www', path), join('dist/dev', path)]);
    if (!body) {
      response.writeHead(404).end();
      return;
    }
    if (isStart) {
      const changed = changes?.(`http://${request.headers.host}`);
      const record = JSON.stringify({ ...(platform === 'ios' && onIphone), ...changed });
      body = Buffer.concat([body, Buffer.from(`\nObject.assign(build, ${record});\n`)]);
    }
    if (path === '/index.html') {
      const tags = standIns.map((file) => `<script src="${file}"></script>`).join('');
      body = Buffer.from(String(body).replace(/<script src="start\.js.*?<\/script>/, `$&${tags}`));
    }
    response.writeHead(200, {
      'Content-Type': types[extname(path)] ?? 'application/octet-stream',
      'Cache-Control': 'no-store',
    });
    response.end(body);
  };
}

/** Serves only the page. Without a port, it takes a free one. */
export async function servePage({ port = 0, platform }: { port?: number; platform?: Platform } = {}) {
  const server: Server = createServer(pageHandler(platform));
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close: () => {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}

async function firstFile(paths: string[]): Promise<Buffer | undefined> {
  for (const path of paths) {
    const body = await readFile(path).catch(() => undefined);
    if (body) return body;
  }
  return undefined;
}
