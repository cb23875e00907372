import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { connect, createServer, type AddressInfo, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createServer as createTlsServer } from 'node:tls';
import { generate } from 'selfsigned';
import { vi } from 'vitest';
import type { Kamailio } from '../tools/kamailio.ts';

/**
 * Runs a SIP server that we didn't write. Browsers reach it at `port`, which stays the same after a restart. It
 * sends calls to numbers with a 4 in front to the phone at the given UDP port, and trusts it.
 */
export async function startKamailio(kamailio: Kamailio, phonePort: number) {
  const folder = await mkdtemp(join(tmpdir(), 'kamailio-'));
  const made = await generate([{ name: 'commonName', value: 'uc.test' }], {
    keyType: 'ec',
    algorithm: 'sha256',
  });
  let running = await launch(kamailio, folder, phonePort);

  // Forwards the port of browsers. This one is never released, as another program could take it a moment later. It
  // also does the encryption: the server's own frees memory twice when connections break, and may crash.
  const open = new Set<Socket>();
  let isShut = false;
  const door = createTlsServer({ key: made.private, cert: made.cert }, (outer) => {
    if (isShut) return void outer.destroy();
    const inner = connect(running.port, '127.0.0.1');
    open.add(outer);
    const close = () => {
      open.delete(outer);
      [outer, inner].forEach((socket: Socket) => socket.destroy());
    };
    for (const socket of [outer, inner]) socket.on('error', close).on('close', close);
    outer.pipe(inner).pipe(outer);
  });
  await once(door.listen(0, '127.0.0.1'), 'listening');

  return {
    port: (door.address() as AddressInfo).port,
    /** The port for phones over UDP. */
    get plainPort() {
      return running.port;
    },
    /** Refuses new connections until the returned function is called. */
    shut() {
      isShut = true;
      return () => void (isShut = false);
    },
    /** Refuses new connections and breaks all present ones. */
    cut() {
      const letIn = this.shut();
      open.forEach((socket) => socket.destroy());
      return letIn;
    },
    /** All present connections stay open, but nothing from the browsers arrives any more. */
    freeze: () => open.forEach((outer) => outer.unpipe().resume()),
    stop: () => running.stop(),
    start: async () => void (running = await launch(kamailio, folder, phonePort)),
    async close() {
      door.close();
      await running.stop();
      await rm(folder, { recursive: true });
    },
  };
}

/**
 * Starts the server on free ports, as it accepts no port 0. If another program has taken one in the meantime, it
 * ends and gets others.
 */
async function launch(
  kamailio: Kamailio,
  folder: string,
  phonePort: number,
  tries = 5,
): Promise<{ port: number; stop(): Promise<void> }> {
  const port = await freePort();
  const values: Record<string, unknown> = {
    PORT: port,
    PHONE_PORT: phonePort,
    MODULES: kamailio.modules,
  };
  const template = await readFile(new URL('kamailio.cfg', import.meta.url), 'utf8');
  const file = join(folder, 'kamailio.cfg');
  await writeFile(
    file,
    template.replace(/@([A-Z_]+)@/g, (_, name: string) => String(values[name])),
  );

  const args = [
    '-DD',
    '-E',
    '-f',
    file,
    '-m',
    '64',
    '-M',
    '8',
    '-Y',
    folder,
    '-P',
    join(folder, `${port}.pid`),
  ];
  const child = spawn(kamailio.program, args, {
    env: kamailio.env,
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  let complaints = '';
  child.stderr.on('data', (text) => (complaints += text));
  const exited = once(child, 'exit');
  const hasEnded = () => child.exitCode !== null || child.signalCode !== null;
  await vi.waitUntil(async () => hasEnded() || answersAt(port), { timeout: 60_000 });
  if (hasEnded() && tries > 1) return launch(kamailio, folder, phonePort, tries - 1);
  if (hasEnded()) throw new Error(`Kamailio doesn't start: ${complaints}`);
  return {
    port,
    async stop() {
      // Ends the server with its workers, as in a crash.
      if (!hasEnded()) process.kill(-child.pid!, 'SIGKILL');
      await exited;
    },
  };
}

function answersAt(port: number): Promise<boolean> {
  return fetch(`http://127.0.0.1:${port}/`, { signal: AbortSignal.timeout(5000) }).then(
    ({ headers }) => /kamailio/i.test(headers.get('server') ?? ''),
    () => false,
  );
}

export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await once(server.close(), 'close');
  return port;
}
