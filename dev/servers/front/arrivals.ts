import type { IncomingHttpHeaders } from 'node:http';

/** A request, or a frame of a web socket, as it was received. */
export interface Arrival {
  number: number;
  time: Date;
  /** The server that has handled it. */
  server: string;
  /** The operation: "getStatuses", "GET /kvt/rest/api/v1/keystore", "chat createChatRoom". */
  name: string;
  /** The requested address; undefined for a frame. */
  url?: string;
  headers?: IncomingHttpHeaders;
  body: string;
  /** The answer's HTTP status, once there is one. */
  status?: number;
}

const kept = 5000;

/** Everything that was received, in order. If there is too much, the oldest is dropped. */
export class Arrivals {
  readonly all: Arrival[] = [];
  private count = 0;

  add(arrival: Omit<Arrival, 'number' | 'time'>): Arrival {
    const entry = { number: ++this.count, time: new Date(), ...arrival };
    this.all.push(entry);
    if (this.all.length > kept) this.all.shift();
    return entry;
  }

  /** The arrivals with this name. */
  of(name: string): Arrival[] {
    return this.all.filter((arrival) => arrival.name === name);
  }
}
