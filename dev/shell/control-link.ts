import { C, line } from './facilities/softphone/line.ts';
import { shell, type Facility } from './shell.ts';

/**
 * Lets the company's control page cause mishaps on this device. The page lists it by its softphone's number, as
 * soon as there is one.
 */
export function offerToControl(facilities: Facility[]): void {
  const mishaps = (): Record<string, () => void> =>
    Object.assign({}, ...facilities.map((facility) => facility.mishaps?.()));
  let link: WebSocket | undefined;
  let number: string | undefined;
  let offered = '';

  function open(): WebSocket {
    const socket = new WebSocket(`${location.origin.replace('http', 'ws')}/shell`);
    socket.onopen = offer;
    socket.onmessage = ({ data }) => mishaps()[data]?.();
    // Opened again at the next change.
    socket.onclose = () => ([link, offered] = [undefined, '']);
    return socket;
  }

  function offer(): void {
    number = line.account?.[C.user] ?? number;
    if (line.isRegistered) link ??= open();
    if (link?.readyState !== WebSocket.OPEN) return;
    const text = JSON.stringify({ number, mishaps: Object.keys(mishaps()) });
    if (text !== offered) link.send((offered = text));
  }

  shell.watchers.push(offer);
}
