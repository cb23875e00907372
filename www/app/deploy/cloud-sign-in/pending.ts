import { build } from '../../core/build.ts';
import { reportException } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';

/*
 * What is kept while the user is on the platform's page. By its state, this client knows the code that comes back;
 * by the verifier, the platform knows the client.
 */
const STATE = 'code_state';
const VERIFIER = 'code_verifier';

export function keepPending(state: string, verifier: string): void {
  localStorage.setItem(STATE, state);
  // On iOS, only the native part keeps a secret.
  if (build.ios) slots.PLATFORM_PLUGIN?.saveInMemValue(verifier, VERIFIER).catch(reportException);
  else localStorage.setItem(VERIFIER, verifier);
}

/** Whether a sign-in with this state is under way. */
export function isPending(state: string | undefined): boolean {
  return Boolean(state) && localStorage.getItem(STATE) === state;
}

/** Gives the verifier of the pending sign-in, and ends that: state and verifier are valid once. */
export async function takeVerifier(): Promise<string | undefined> {
  const verifier = build.ios ? nativeVerifier() : localStorage.getItem(VERIFIER);
  localStorage.removeItem(STATE);
  const taken = await verifier;
  forgetPending();
  return taken ?? undefined;
}

export function forgetPending(): void {
  localStorage.removeItem(STATE);
  if (build.ios) slots.PLATFORM_PLUGIN?.deleteInMemValue(VERIFIER).catch(reportException);
  else localStorage.removeItem(VERIFIER);
}

async function nativeVerifier(): Promise<string | undefined> {
  const found: unknown = await slots.PLATFORM_PLUGIN?.getInMemValue(VERIFIER).catch(() => undefined);
  return (found as { value?: string } | undefined)?.value;
}
