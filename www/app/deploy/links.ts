import { build } from '../core/build.ts';

/** What a link asks for: a deployment code, or a configuration server and a token that it takes once. */
export interface DeployLink {
  authtoken?: string;
  deployu?: string;
  token?: string;
}

/** A shorter link carries no token. */
const SHORTEST = 46;
const HOST = /^[\w.:-]*$/;

/** Whether the text can stand before a path without changing where the address leads. */
export const isHost = (text: string): boolean => HOST.test(text);

/** Reads a link that was opened or scanned; null when it is none of the deployment's. */
export function checkDeployUrl(url?: string | null): DeployLink | null {
  if (!url || url.length < SHORTEST) return null;
  const { linkPrefix } = build.settings;
  if (url.startsWith(linkPrefix)) return { authtoken: url.slice(linkPrefix.length) };

  const [address = '', name = '', first, secondName = '', second] = url.split(/[?&=]/);
  const names = (begin: string, ...parameters: string[]) =>
    address.toLowerCase().startsWith(begin) &&
    parameters.every((parameter, at) => parameter === [name, secondName][at]!.toLowerCase());
  if (first !== undefined && names('dravix://redirectserver', 'authtoken')) return { authtoken: first };
  if (first === undefined || second === undefined || !names('dravix://edd', 'deployu', 'token')) return null;
  // The host becomes part of an address.
  return isHost(first) ? { deployu: first, token: second } : null;
}
