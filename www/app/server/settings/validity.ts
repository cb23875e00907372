import { roof } from '../../core/roof.ts';
import { LOG } from '../../core/log.ts';
import { unmakeBasicAuth } from '../basic-auth.ts';
import { isWZAuthEnable, zamUsername } from './account.ts';
import { loginName } from './owner.ts';
import { save } from './stored/persistence.ts';
import { hasExpired, refusalKey, type Channel, type Refusal } from './refused.ts';
import { settings } from '../../core/settings/tree.ts';

/**
 * Whether the password may still be sent to the server. If requests or the web socket were refused with it,
 * neither sends it again.
 */
export function isPasswordValid(password: string, type: Channel, user?: string): boolean {
  if (isWZAuthEnable()) return isTokenValid(password);
  const refusal = refusalOf(password);
  if (!refusal || (user && loginName(user) !== refusal.user)) return true;
  LOG.d('settings', `isPasswordValid(${type}) pw ${hash(password)} is invalid (${refusal.type})`);
  return false;
}

export function invalidatePassword(password: string, type: Channel, user?: string): void {
  if (!password) return;
  const shown = user ? hash(user) : `${hash(zamUsername(true))} (fallback)`;
  LOG.i('settings', `invalidatePassword(${type}) ${hash(password)} for user ${shown}`);
  refusals()[refusalKey(password)] = {
    user: loginName(user || zamUsername(true)),
    invalidAt: Date.now(),
    type: ((refusalOf(password)?.type ?? 0) | type) as Channel,
  };
  void save();
}

/**
 * Call this when the server has accepted the password, or the user has typed it: this channel may then use it
 * again. A new password also clears the refusals of the user's earlier ones.
 */
export function validatePassword(password: string, type: Channel, user?: string): void {
  if (!password) return;
  const name = user && loginName(user);
  const key = refusalKey(password);
  const refusal = refusals()[key];
  if (refusal && name && name !== refusal.user) {
    const shown = `validatePassword(${type}, ${hash(name)}) ${hash(password)}`;
    LOG.d('settings', `${shown} PW for a different user is still invalid`);
    return;
  }
  const freed = refusal
    ? [key]
    : Object.keys(refusals()).filter((other) => name && refusals()[other]!.user === name);
  for (const each of freed) {
    const outcome = accept(each, type);
    if (!outcome) continue;
    const subject = refusal ? `${hash(password)} PW` : 'PW for user changed -';
    LOG.d('settings', `validatePassword(${type}) ${subject} ${outcome} validated`);
    void save();
  }
}

export function isPasswordValidAuth(authorization: string, type: Channel): boolean {
  const { user, password } = unmakeBasicAuth(authorization);
  return isPasswordValid(password, type, user);
}

export function invalidatePasswordAuth(authorization: string, type: Channel): void {
  const { user, password } = unmakeBasicAuth(authorization);
  invalidatePassword(password, type, user);
}

export function validatePasswordAuth(authorization: string, type: Channel): void {
  const { user, password } = unmakeBasicAuth(authorization);
  validatePassword(password, type, user);
}

/** Whether a cloud account's access token may still be used. */
export function isTokenValid(token: string): boolean {
  if ((refusalOf(token)?.type ?? 0) & 2) {
    LOG.d('settings', ` isTokenValid was invalidated by WSP  ${hash(token)}`);
    return false;
  }
  return roof.WZAUTHMODEL.didTokenRefreshFail() === 0;
}

export function isTokenValidAuth(authorization: string): boolean {
  return isTokenValid(unmakeBasicAuth(authorization).password);
}

/** When the token was refused, in ms since 1970; 0 when it was not. */
export function timeFor401Token(token: string): number {
  return refusalOf(token)?.invalidAt ?? 0;
}

/** Removes the refusal of a credential by this channel. The other channel's refusal stays. */
function accept(key: string, type: Channel): 'fully' | 'partially' | undefined {
  const refusal = refusals()[key]!;
  const left = refusal.type & ~type;
  if (left === refusal.type) return undefined;
  if (left) {
    refusal.type = left as Channel;
    return 'partially';
  }
  delete refusals()[key];
  return 'fully';
}

function refusalOf(credential: string): Refusal | undefined {
  const key = refusalKey(credential);
  const refusal = refusals()[key];
  if (!refusal || !hasExpired(refusal)) return refusal;
  LOG.i(
    'settings',
    `isPasswordValid() pw ${hash(credential)} was set to invalid more than 5 minutes ago - making valid again`,
  );
  delete refusals()[key];
  void save();
  return undefined;
}

function refusals(): Record<string, Refusal> {
  return (settings.invalidCredsCache ??= {});
}

const hash = (secret: string) => LOG.getPwLogHash(secret);
