import { app } from '../app.ts';
import { provide, type Facility } from '../shell.ts';

/** What a desktop's shell opens in windows of its own: other apps, and the collaboration service's meets. */
export const outsideApps: Facility = {
  name: 'Other windows',
  platforms: ['osx', 'win10'],
  install() {
    // The app makes its namespace and its slots itself.
    addEventListener('load', () => {
      provide('kivo', { externalAppOrUrl });
      provide('DAVAVA_BRIDGE', { setupBridge, meetCallback() {} });
    });
  },
};

/** No app is installed here: the web address stands in for it. */
function externalAppOrUrl(address: string | null): void {
  if (address) open(address, '_blank', 'noopener');
}

let rooms = new AbortController();

/** One window for whichever meet. The app hears only of an end, which the server has to learn. */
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
