import { service } from './state.ts';
import { oauthKey } from './token.ts';

/** Whether the address is the service's own: the token opens the pictures there, and goes to no other host. */
function isServiceAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { origin } = new URL(address);
  return [service.apiBase, service.serverBase].some((base) => base && new URL(base).origin === origin);
}

/** The header with which the service gives one of its pictures; empty for other pictures. */
export function pictureCredentialFor(address: string): string {
  const token = oauthKey();
  return token && isServiceAddress(address) ? `Bearer ${token}` : '';
}

/** Where the picture that a record names can be loaded. Empty for what is no web address. */
export function pictureAddress(address: string | undefined): string {
  if (!address || !URL.canParse(address) || !/^https?:/i.test(address)) return '';
  const url = new URL(address);
  if (service.token && isServiceAddress(address)) url.searchParams.set('access_token', service.token);
  return url.href;
}
