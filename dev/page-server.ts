import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import type { AddressInfo } from 'node:net';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.map': 'application/json',
  '.locale': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wav': 'audio/wav',
};

export type Platform = 'browser' | 'android' | 'osx' | 'win10';

/** Serves the built page as a host does: the wanted platform's start script goes out as `start.js`. */
export function pageHandler(platform: Platform = 'browser') {
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    let path = normalize(decodeURIComponent(new URL(request.url ?? '/', 'http://page').pathname));
    if (path === '/') path = '/index.html';
    if (path === '/start.js' && platform !== 'browser') path = `/start.${platform}.js`;
    const body = await firstFile([join('dist/www', path), join('dist/dev', path)]);
    if (!body) {
      response.writeHead(404).end();
      return;
    }
    response.writeHead(200, {
      'Content-Type': types[extname(path)] ?? 'application/octet-stream',
      'Cache-Control': 'no-store',
    });
    response.end(body);
  };
}

/** Serves the page alone, on a port of its own when none is given. */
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
