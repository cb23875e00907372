import type { WebSocket } from 'ws';

/** An open page in a room. */
interface Seat {
  id: number;
  /** Identifies the page's owner. Never sent to the other pages. */
  key: string;
  name: string;
  speaks: boolean;
  shares: boolean;
  /** Whether the camera is on. */
  films?: boolean;
}

/**
 * The open pages of a room. They send sound and pictures directly to each other: the server only tells them who
 * is there, and passes offers on.
 */
export type Room = Map<WebSocket, Seat>;

let lastId = 0;

/** Adds a page that was admitted. Its other end is `web/room.js`. */
export function takeSeat(room: Room, socket: WebSocket, key: string, name: string): void {
  const seat: Seat = { id: ++lastId, key, name, speaks: false, shares: false };
  room.set(socket, seat);
  socket.on('error', () => socket.terminate());
  socket.on('close', () => {
    room.delete(socket);
    tellSeats(room);
  });
  socket.on('message', (data: Buffer) => {
    const { type, to, signal, speaks, shares, films } = read(String(data));
    if (type === 'signal') {
      const [other] = [...room].find(([, { id }]) => id === to) ?? [];
      other?.send(JSON.stringify({ type, from: seat.id, signal }));
    } else if (type === 'state') {
      Object.assign(seat, { speaks: Boolean(speaks), shares: Boolean(shares), films: Boolean(films) });
      tellSeats(room);
    }
  });
  tellSeats(room);
}

function tellSeats(room: Room): void {
  const seats = [...room.values()].map(({ key: _key, ...seat }) => seat);
  for (const [socket, { id }] of room) socket.send(JSON.stringify({ type: 'seats', own: id, seats }));
}

function read(text: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(text));
  } catch {
    return {};
  }
}
