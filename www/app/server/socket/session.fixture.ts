import { WebSocket } from 'ws';
import type { SessionStatus } from './codes.ts';
import { Device } from '../settings/device.fixture.ts';

/** Lets the sockets work until the condition holds, even while the test's clock stands still. */
export async function until(condition: () => unknown): Promise<void> {
  const end = performance.now() + 5000;
  while (!condition()) {
    if (performance.now() > end) throw new Error(`It never came to this: ${condition}`);
    await new Promise((resolve) => setImmediate(resolve));
  }
}

/** Gives everything on its way enough time to arrive. */
export async function settle(): Promise<void> {
  for (let turn = 0; turn < 50; turn++) await new Promise((resolve) => setImmediate(resolve));
}

/** The session as a new page of a device has it, in front of a company's server. */
export async function startClient(port: number, platform: 'browser' | 'android' | 'ios' = 'browser') {
  const device = new Device();
  const app = await device.start(platform);
  const { build } = await import('../../core/build.ts');
  const { slots } = await import('../../core/slots.ts');
  const { useDatastore } = await import('../../store/datastore.ts');
  const { USER } = await import('../user/index.ts');
  const { WSP } = await import('./index.ts');
  const { on } = await import('../../core/bus.ts');

  // As for a debug page over http, for which the socket is on the page's port.
  Object.assign(build, { browser: true, debug: true });
  const server = `127.0.0.1:${port}`;
  Object.assign(globalThis, { WebSocket, location: new URL(`http://${server}/`) });
  Object.assign(app.kivo.app, { deviceId: 'device-1' });
  Object.assign(slots.PLATFORM_PLUGIN!, { checkNetworkConnection: () => {} });
  app.SETTINGS.setAccountValue('server_ip', server);

  const values = new Map<number, string>();
  const store = {
    getInitPromise: () => Promise.resolve(),
    getValue: async (id: number) => values.get(id) ?? '',
    setValue: async (id: number, _index: number, value: string) => void values.set(id, value),
  };
  useDatastore(store as never);
  const account = { contactID: 'c100', tenant: 't1' };
  Object.assign(USER, {
    account,
    getAccountInfo: async () => account,
    getContact: async () => ({ id: 'c100' }),
    isChatEnabled: () => true,
  });

  const messages: any[] = [];
  const statuses: [SessionStatus, string?][] = [];
  const announced: number[] = [];
  on('wspStatus', ({ status }) => announced.push(status));
  return {
    ...app,
    device,
    USER,
    WSP,
    store,
    /** The database's values by their keys' numbers. */
    values,
    messages,
    statuses,
    announced,
    login: ({ password = 'pw1', isCheck = false } = {}) =>
      WSP.login(
        'ann',
        password,
        (message) => messages.push(message),
        (status, code) => statuses.push(code === undefined ? [status] : [status, code]),
        isCheck,
      ),
    notifications: () => messages.filter(({ source }) => source === 'notif').map(({ message }) => message.id),
  };
}
