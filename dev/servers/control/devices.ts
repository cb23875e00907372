import type { WebSocket } from 'ws';
import type { Company } from '../company/company.ts';
import type { Server } from '../front/front.ts';

/** A stand-in for the native parts: its softphone's number, and the mishaps that can be caused. */
export interface Device {
  number: string;
  mishaps: string[];
  suffer(mishap: string): void;
}

/** Keeps a connection to each stand-in, by which the control page reaches phones and desktops. */
export function devicesServer({ devices }: Company): Server {
  function link(socket: WebSocket): void {
    const device: Device = { number: '', mishaps: [], suffer: (mishap) => socket.send(mishap) };
    socket.on('error', () => socket.terminate());
    socket.on('close', () => devices.delete(device));
    socket.on('message', (data: Buffer) => {
      try {
        const { number, mishaps } = JSON.parse(String(data));
        devices.add(Object.assign(device, { number: String(number), mishaps: mishaps.map(String) }));
      } catch {
        socket.terminate();
      }
    });
  }

  return {
    name: 'devices',
    resolve: () => undefined,
    accept: ({ path }) => (path === '/shell' ? link : undefined),
  };
}
