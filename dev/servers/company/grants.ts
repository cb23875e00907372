import { randomBytes } from 'node:crypto';
import { findPerson, type Company } from './company.ts';
import type { Person } from './people.ts';

/** Seconds for which an access token of the cloud platform is good. */
export const lifetime = 3600;

/** A pair of tokens that the cloud platform gave to a person's client. */
export interface Grant {
  person: Person;
  access: string;
  refresh: string;
  /** When the access token ends, in ms. */
  ends: number;
  /** The refresh token was exchanged for the next pair. */
  isSpent: boolean;
}

/** What a code stands for: only the client that asked for it can make tokens of it. */
export interface SignIn {
  person: Person;
  clientId: string;
  /** Base64url of the SHA-256 of a text that only the client has. */
  challenge: string;
  /** In ms. */
  ends: number;
}

export function makeGrant(company: Company, person: Person): Grant {
  const [access, refresh] = [randomBytes(24).toString('hex'), randomBytes(24).toString('hex')];
  const grant = { person, access, refresh, ends: Date.now() + lifetime * 1000, isSpent: false };
  company.grants.push(grant);
  return grant;
}

/** The grant of a live access token. */
export function findGrant(company: Company, access?: string): Grant | undefined {
  return company.grants.find((grant) => grant.access === access && grant.ends > Date.now());
}

/** The person whom the client service server lets in: by their password, or by their newest cloud token. */
export function letIn(company: Company, name: string, password: string): Person | undefined {
  const person = findPerson(company, name);
  if (person?.provider !== 'Ferrun') return person?.password === password ? person : undefined;
  const grant = company.grants.findLast((candidate) => candidate.person === person);
  return grant?.access === password && grant.ends > Date.now() ? person : undefined;
}
