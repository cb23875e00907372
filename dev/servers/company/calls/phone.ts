import type { Company } from '../company.ts';
import type { Person } from '../people.ts';
import type { Leg } from './records.ts';

/**
 * What stands behind a leg. The switch tells it of each change, also of one that the phone itself asked for with
 * `dial`, `answer`, `hold` and the rest. A desk phone has nothing to do about any of them.
 */
export interface Phone {
  number: string;
  /** The owner's clients get no call events of its legs. */
  silent?: boolean;
  /** It isn't where its owner's clients are: nobody presses its keys, so it picks up by itself. */
  remote?: boolean;
  /** It is an app's own: no request can answer it, and the app hears of its calls by SIP too. */
  softphone?: boolean;
  /** It is a mobile that has dialled in. */
  hotDesk?: boolean;

  /** It is called. */
  ring?(leg: Leg): void;
  /** It calls, and the other side rings. */
  ringBack?(leg: Leg): void;
  connect?(leg: Leg): void;
  hold?(leg: Leg, held: boolean): void;
  /** Who else is in the call has changed, or one of them holds it or is back. */
  othersChanged?(leg: Leg): void;
  /** Another party has pressed keys. */
  digits?(leg: Leg, digits: string): void;
  /** Its call can't be put through. The leg stays until it hangs up. */
  fail?(leg: Leg, cause: string): void;
  end?(leg: Leg, cause?: string): void;
  /** Breaks its connection off. */
  cut?(): void;
}

/** The number outside from which the one-number service lets everybody call. */
export const remoteExtension = '4001';

export const deskOf = (person: Person): Phone => ({ number: person.extension });

/** Somebody with a client or a registered phone acts for themselves. */
export function isReal(company: Company, person: Person | undefined): boolean {
  if (!person) return false;
  return (
    Boolean(company.phones.get(person)?.size) || [...company.sessions].some((each) => each.person === person)
  );
}
