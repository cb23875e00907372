import { C, line } from './facilities/softphone/line.ts';
import { shell, type Facility } from './shell.ts';

/** Once its stack has a line, the device offers its mishaps to the company's control page, under that number. */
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
    // The next change opens another.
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
