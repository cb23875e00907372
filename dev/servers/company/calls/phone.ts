import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import type { Leg } from './records.ts';

/**
 * The phone at the end of a leg. The switch reports each change to it, even if the phone itself has caused that
 * with `dial`, `answer`, `hold` and the like. A desk phone needs none of these reports.
 */
export interface Phone {
  number: string;
  /** Whether the owner's clients get no events of its calls. */
  silent?: boolean;
  /**
   * Whether the phone is somewhere else than its owner's clients. As nobody can press its keys, it answers by
   * itself.
   */
  remote?: boolean;
  /** Whether the phone belongs to an app. No request can answer it, and the app is also told of its calls by SIP. */
  softphone?: boolean;
  /** Whether this is a mobile that has dialled in. */
  hotDesk?: boolean;

  /** Called when a call comes in. */
  ring?(leg: Leg): void;
  /** Called when the phone has dialled and the other side rings. */
  ringBack?(leg: Leg): void;
  connect?(leg: Leg): void;
  hold?(leg: Leg, held: boolean): void;
  /** Called when the other parties have changed, or one of them has held or resumed the call. */
  othersChanged?(leg: Leg): void;
  /** Called when another party has pressed keys. */
  digits?(leg: Leg, digits: string): void;
  /** Called when the phone's call has failed. The leg stays until the phone hangs up. */
  fail?(leg: Leg, cause: string): void;
  end?(leg: Leg, cause?: string): void;
  /** Breaks the phone's connection. */
  cut?(): void;
}

/** An outside number from which everybody can call under the one-number service. */
export const remoteExtension = '4001';

export const deskOf = (person: Person): Phone => ({ number: person.extension });

/** Whether the person acts for themselves, with a client or a registered phone. */
export function isReal(company: Company, person: Person | undefined): boolean {
  if (!person) return false;
  return (
    Boolean(company.phones.get(person)?.size) || [...company.sessions].some((each) => each.person === person)
  );
}
