import { randomBytes } from 'node:crypto';

export type Role = 'GLOBAL_ADMIN' | 'PARTNER_ADMIN' | 'ACCOUNT_ADMIN' | 'USER' | 'GUEST';

/** The person whom a token belongs to. */
export interface Grant {
  userId: string;
  accountId: string;
  role: Role;
  name?: string;
}

export interface TokenPair {
  access_token: string;
  refresh_token: string;
  token_type: 'Bearer';
  expires_in: string;
  scope: string | null;
}

/** A code that an app or the sign-in page exchanges for a signed-in user's tokens. */
interface Code {
  grant: Grant;
  clientId: string;
  redirectUri?: string;
  /** The SHA-256 of the verifier that must be sent with the code. */
  challenge?: string;
}

const refreshSeconds = 14 * 24 * 3600;
const codeSeconds = 60;

/** All codes and tokens that the platform has given out. Codes and refresh tokens can be used once. */
export class Tokens {
  accessSeconds = 3600;
  /** Whether a refresh token stays good, as on some platforms. A renewal then names no new one. */
  keepsRefresh = false;
  /** All refresh tokens that were sent in, in order. It shows whether a client has sent one twice. */
  exchanged: string[] = [];
  /** Each user's latest access token. */
  newest = new Map<string, string>();

  #access = new Passes<Grant>();
  #refresh = new Passes<Grant>();
  #codes = new Passes<Code>();
  /** Whom the sign-in page remembers, by their browser's cookie. */
  remembered = new Passes<Grant>();

  issue(grant: Grant, scope: string | null = null): TokenPair {
    const access = this.#access.add(grant, this.accessSeconds);
    this.newest.set(grant.userId, access);
    return {
      access_token: access,
      refresh_token: this.#refresh.add(grant, refreshSeconds),
      token_type: 'Bearer',
      expires_in: String(this.accessSeconds),
      scope,
    };
  }

  issueCode(code: Code): string {
    return this.#codes.add(code, codeSeconds);
  }

  takeCode(code: string): Code | undefined {
    return this.#codes.take(code);
  }

  takeRefresh(token: string): Grant | undefined {
    this.exchanged.push(token);
    return this.keepsRefresh ? this.#refresh.get(token) : this.#refresh.take(token);
  }

  grantOfRefresh(token: string): Grant | undefined {
    return this.#refresh.get(token);
  }

  /** The owner of the token in the header, which is "Bearer T" or, in some requests, only T. */
  grantOf(authorization = ''): Grant | undefined {
    return this.#access.get(authorization.replace(/^Bearer /, ''));
  }

  revokeAccess(): void {
    this.#access.clear();
  }

  /** Ends all sessions, as after two weeks in which no client has renewed its token. */
  endSessions(): void {
    this.#access.clear();
    this.#refresh.clear();
    this.remembered.clear();
  }
}

/** Random texts that each stand for a value for a limited time. */
export class Passes<T> {
  #held = new Map<string, { value: T; ends: number }>();

  add(value: T, seconds: number): string {
    const pass = randomBytes(24).toString('base64url');
    this.#held.set(pass, { value, ends: Date.now() + seconds * 1000 });
    return pass;
  }

  get(pass: string): T | undefined {
    const held = this.#held.get(pass);
    return held && held.ends > Date.now() ? held.value : undefined;
  }

  take(pass: string): T | undefined {
    const value = this.get(pass);
    this.#held.delete(pass);
    return value;
  }

  clear(): void {
    this.#held.clear();
  }
}
