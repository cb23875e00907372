import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { buildScript } from '../tools/build.ts';

interface Received {
  headers: IncomingHttpHeaders;
  body: Buffer;
}

/** Serves the host's page with the app's content policy, accepts uploads, and sends a file in pieces. */
export async function startHostServer() {
  const folder = await mkdtemp(join(tmpdir(), 'host-page-'));
  await buildScript({ entry: 'test/host-page.ts', file: 'host-page.js' }, folder);
  const script = await readFile(join(folder, 'host-page.js'));
  await rm(folder, { recursive: true });
  const frame = await readFile('www/index.html', 'utf8');
  const page = frame.replace('<!-- scripts -->', '<script src="host-page.js"></script>');

  const uploads: Received[] = [];
  const held: ServerResponse[] = [];

  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url!, 'http://host');
    const send = (type: string, body: string | Buffer) => response.setHeader('Content-Type', type).end(body);
    switch (pathname) {
      case '/':
        return send('text/html', page);
      case '/host-page.js':
        return send('text/javascript', script);
      case '/sign-in':
        return response.writeHead(302, { Location: `/?code=c%2F1&state=${searchParams.get('state')}` }).end();
      case '/upload':
        uploads.push({ headers: request.headers, body: await buffer(request) });
        return send('text/plain', 'taken');
      // These two wait until the test ends them.
      case '/held-upload':
        request.resume();
        return held.push(response);
      case '/file':
        response.writeHead(200, { 'Content-Type': 'application/pdf', 'Content-Length': 10 }).write('first');
        return held.push(response);
      default:
        return response.writeHead(404).end();
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    uploads,
    held,
    close: () => {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
