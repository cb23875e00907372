import { neighbours } from '../../neighbours.ts';

/** The company's name on a server that has several; empty before the account is known. */
export function tenant(): string {
  return String(neighbours.USER?.account?.tenant ?? '');
}
