import { LOG } from '../../../core/log.ts';

const COOKIE = 'WebRTCSubscriber_';
const YEAR = 365 * 24 * 3600;

const hex = (number: number): string => number.toString(16).toUpperCase();

/** Twelve characters that identify this user in this browser, like a hardware address. */
export function pseudoMacAddress(userName: string): string {
  const codes = userName.split('').map((character) => character.charCodeAt(0));
  const sum = codes.reduce((total, code) => total + code, 0);
  const start = `FE${hex(sum).padStart(2, '0').slice(-2)}`;
  const stamp = creationStamp(userName);
  if (stamp.length > 8) return start + stamp.slice(-8);

  LOG.e('WebPSP', 'Not able to generate specific pseudo Mac Address');
  const hash = hex(Math.abs(codes.reduce((value, code) => (value * 31 + code) | 0, 0)));
  return `${start}26842684`.slice(0, 12 - hash.length) + hash;
}

/** Deletes the cookies: they name the lines of whoever has used this browser before. */
export function forgetMacAddresses(): void {
  for (const cookie of document.cookie.split('; ')) {
    if (cookie.startsWith(COOKIE)) document.cookie = `${cookie}; max-age=0; path=/`;
  }
}

/** The time stamp in the user's cookie. Empty if the browser keeps no cookies. */
function creationStamp(userName: string): string {
  const name = `${COOKIE}${encodeURIComponent(userName)}=`;
  const read = () => document.cookie.split('; ').find((cookie) => cookie.startsWith(name));
  if (!read()) document.cookie = `${name}${hex(Date.now())}; max-age=${YEAR}; path=/`;
  return read()?.slice(name.length) ?? '';
}
