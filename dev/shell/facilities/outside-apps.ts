import { app } from '../app.ts';
import { provide, type Facility } from '../shell.ts';

/** What a desktop's shell opens in other windows: apps, and the collaboration service's meets. */
export const outsideApps: Facility = {
  name: 'Other windows',
  platforms: ['osx', 'win10'],
  install() {
    // After the load, as the app makes its namespace and its slots itself.
    addEventListener('load', () => {
      provide('kivo', { externalAppOrUrl });
      provide('DAVAVA_BRIDGE', { setupBridge, meetCallback() {} });
    });
  },
};

/** Opens the web address, as no app is installed here. */
function externalAppOrUrl(address: string | null): void {
  if (address) open(address, '_blank', 'noopener');
}

let rooms = new AbortController();

/** Opens a meet. There is one window for all. The app is only told of its end, which it has to report to the server. */
function setupBridge(meet: string): void {
  const { DAVAVACOMMS, DAVAVASERVICE, MEET_MODEL } = app;
  const address = new URL('web/meet', DAVAVACOMMS.getServer()!);
  const room = open(address, 'meet', 'width=960,height=640');
  rooms.abort();
  rooms = new AbortController();
  const hear = ({ source, data }: MessageEvent) => {
    if (!room || source !== room) return;
    if (data.type === 'ready')
      room.postMessage({ token: DAVAVASERVICE.oauthKey(), meet, video: true }, address.origin);
    if (data.type === 'end_meet') void MEET_MODEL.terminateMeet(meet);
    if (data.type === 'end_meet' || data.type === 'exit_meet') room.close();
  };
  addEventListener('message', hear, { signal: rooms.signal });
}
