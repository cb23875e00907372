import type { WebSocket } from 'ws';

/** One open page in a room. */
interface Seat {
  id: number;
  /** Whose it is, as the room's owner knows them. The other pages never learn it. */
  key: string;
  name: string;
  speaks: boolean;
  shares: boolean;
  /** Its camera is on. */
  films?: boolean;
}

/** Pages that talk to each other directly. The server only says who is there, and passes their offers on. */
export type Room = Map<WebSocket, Seat>;

let lastId = 0;

/** For a page that has been let in. `web/room.js` is the other end. */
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
