import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { Aedes, type AuthenticateError, type Client } from 'aedes';
import { createWebSocketStream, WebSocketServer } from 'ws';
import type { Arrivals } from '../front/arrivals.ts';

interface BrokerOptions {
  arrivals: Arrivals;
  /** Whether the user's client with this id gets what is published on the topic. */
  mayListen(userId: string, clientId: string, topic: string): boolean;
}

/** Whether the text can be a client's id, which becomes part of topics. */
export const isClientId = (id: string): boolean =>
  id !== '' && !/[#$+]/.test(id) && Buffer.byteLength(id) < 128;

/** MQTT over web sockets. Clients can only listen, and nothing is kept for those who are away. */
export class Broker {
  #options: BrokerOptions;
  #sockets = new WebSocketServer({ noServer: true });
  #users = new WeakMap<IncomingMessage, string>();
  /** Made for the first client, as most tests have none. */
  #aedes?: Promise<Aedes>;

  constructor(options: BrokerOptions) {
    this.#options = options;
  }

  async accept(request: IncomingMessage, stream: Duplex, head: Buffer, userId: string): Promise<void> {
    this.#aedes ??= this.#start();
    const aedes = await this.#aedes;
    this.#users.set(request, userId);
    this.#sockets.handleUpgrade(request, stream, head, (socket) => {
      const connection = createWebSocketStream(socket);
      // Nothing to do: a broken connection is closed as well.
      connection.on('error', () => {});
      aedes.handle(connection, request);
    });
  }

  async publish(topic: string, payload: string): Promise<void> {
    const aedes = await this.#aedes;
    aedes?.publish({ cmd: 'publish', topic, payload, qos: 0, retain: false, dup: false }, () => {});
  }

  /** Breaks all connections, as if the process had died. */
  cut(): void {
    for (const socket of this.#sockets.clients) socket.terminate();
  }

  async close(): Promise<void> {
    this.cut();
    const aedes = await this.#aedes;
    if (aedes) await new Promise<void>((resolve) => aedes.close(resolve));
  }

  async #start(): Promise<Aedes> {
    const { mayListen } = this.#options;
    const aedes = await Aedes.createBroker({
      authenticate: ({ id }, username, _, done) => {
        if (isClientId(id) && username === undefined) return done(null, true);
        done(Object.assign(new Error('Identifier rejected'), { returnCode: 2 }) as AuthenticateError, false);
      },
      authorizeSubscribe: (client, wish, done) => {
        const userId = this.#users.get(client.req!) ?? '';
        // Null refuses the subscription, and the client gets the code 0x80.
        done(null, mayListen(userId, client.id, wish.topic) ? { ...wish, qos: 0 } : null);
      },
      authorizePublish: (client, _, done) => done(client ? new Error('Clients only listen') : null),
    });
    const record = (what: string) => (packet: unknown, client: Client | null) => {
      if (client) this.#record(`mqtt ${what}`, client, packet);
    };
    aedes.on('client', (client) => this.#record('mqtt connect', client));
    aedes.on('clientDisconnect', (client) => this.#record('mqtt disconnect', client));
    aedes.on('subscribe', record('subscribe'));
    aedes.on('unsubscribe', record('unsubscribe'));
    aedes.on('ping', record('ping'));
    return aedes;
  }

  #record(name: string, { id }: Client, packet?: unknown): void {
    this.#options.arrivals.add({ server: 'cloud', name, body: JSON.stringify({ clientId: id, packet }) });
  }
}
