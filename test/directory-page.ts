import '../www/app/main.ts';
import { neighbours } from '../www/app/neighbours.ts';

/** The app as it is built, with a hand in what it does not carry yet: the softphone fetches large directories. */
export type Neighbours = typeof neighbours;

Object.assign(globalThis, { neighbours });
