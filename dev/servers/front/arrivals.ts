import type { IncomingHttpHeaders } from 'node:http';

/** One request or one frame of a web socket, as it came. */
export interface Arrival {
  number: number;
  time: Date;
  /** The server that it was for. */
  server: string;
  /** What it asked for: "getStatuses", "GET /kvt/rest/api/v1/keystore", "chat createChatRoom". */
  name: string;
  /** The address that was asked; a frame has none. */
  url?: string;
  headers?: IncomingHttpHeaders;
  body: string;
  /** The answer's HTTP status, once there is one. */
  status?: number;
}

const kept = 5000;

/** Everything that arrived, in order; the oldest goes when there are too many. */
export class Arrivals {
  readonly all: Arrival[] = [];
  private count = 0;

  add(arrival: Omit<Arrival, 'number' | 'time'>): Arrival {
    const entry = { number: ++this.count, time: new Date(), ...arrival };
    this.all.push(entry);
    if (this.all.length > kept) this.all.shift();
    return entry;
  }

  /** What arrived under this name. */
  of(name: string): Arrival[] {
    return this.all.filter((arrival) => arrival.name === name);
  }
}
