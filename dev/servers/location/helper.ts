import { randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import { buildSettings } from '../../../www/start/settings.ts';
import { internalFqdn, networks, type Whereabouts } from '../company/places.ts';
import type { Server } from '../front/front.ts';
import type { Answer } from '../front/messages.ts';

const helperInstance = 'helper-7f3a';
const version = '1.4.20';

/** The network helper: tells its registered clients which networks the computer is attached to. */
export function helperServer(world: Whereabouts): Server {
  function take(socket: WebSocket): void {
    socket.on('error', () => socket.terminate());
    if (!world.isHelperRunning) return socket.terminate();
    const clientid = randomUUID();
    world.helperClients.set(socket, undefined);
    socket.on('close', () => world.helperClients.delete(socket));
    socket.on('message', (frame: Buffer) => {
      try {
        receive(socket, clientid, JSON.parse(String(frame)));
      } catch {
        socket.close(1008);
      }
    });
    greet(socket, clientid);
  }

  /** A client that is known by now is greeted once more, with data. */
  const greet = (socket: WebSocket, clientid: string, data: object | null = null) =>
    socket.send(JSON.stringify({ msgid: 1, clientid, version, instanceid: helperInstance, data }));

  function receive(socket: WebSocket, clientid: string, message: Record<string, any>): void {
    if (message.clientid !== clientid) throw new Error('Another client’s id');
    if (message.msgid === 2) return tellNetwork(world, socket);
    const { servicePassportToken, fqdninfo } = message.data;
    if (servicePassportToken !== buildSettings.networkHelper.servicePassportToken)
      throw new Error('A stranger');
    world.helperClients.set(socket, String(fqdninfo.fqdn));
    greet(socket, clientid, { registered: true });
    tellNetwork(world, socket, false);
  }

  return {
    name: 'helper',
    resolve: ({ method, path }) =>
      method === 'GET' && path === '/VorlundNetworkHelper/log' && world.isHelperRunning
        ? { name: 'log', run: () => logOf(world) }
        : undefined,
    // Undefined refuses the handshake: to the client, this looks as if there were no service.
    accept: ({ path }) => (path === '/VorlundNetworkHelper' && world.isHelperRunning ? take : undefined),
  };
}

const logOf = ({ network, helperClients }: Whereabouts): Answer => ({
  headers: { 'Content-Type': 'text/plain; charset=utf-8' },
  body: `Network helper ${version}: the network is ${network}, ${helperClients.size} connected\n`,
});

/** An adapter that says nothing of the place. */
const tunnel = { connected: 1, type: 'lan', gwmac: '00-00-00-00-00-00-00-E0', IPv4: '10.8.0.2' };

/**
 * The network that each client was last told about. What was resolved there is sent only once, and to a new client
 * before its adapters.
 */
const toldOf = new WeakMap<WebSocket, string>();

export function tellNetwork(world: Whereabouts, socket: WebSocket, areAdaptersRead = true): void {
  const fqdn = world.helperClients.get(socket);
  if (fqdn === undefined) return;
  const networkconnections = networks[world.network];
  const ipv4 = networkconnections.findLast(({ connected }) => connected)?.IPv4;
  const resolved = fqdn === internalFqdn && Boolean(ipv4?.startsWith('10.1.'));
  const isNews = toldOf.get(socket) !== `${fqdn} ${world.network}`;
  toldOf.set(socket, `${fqdn} ${world.network}`);
  const fqdninfo = fqdn && isNews ? { resolved, ...(resolved && { ipv4 }) } : undefined;
  const own = networkconnections.map((adapter) => ({ ...adapter, connected: String(adapter.connected) }));
  const adapters = areAdaptersRead && own.length ? [tunnel, ...own] : undefined;
  socket.send(JSON.stringify({ msgid: 2, data: { fqdninfo, networkconnections: adapters } }));
}
