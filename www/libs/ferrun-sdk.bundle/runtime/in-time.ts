import { Utils } from './utils.ts';

/** Waits 30 s for an answer of the channel. Without an end, one lost answer would hold up all later attempts. */
export const inTime = <T>(answer: Promise<T>): Promise<T> => Utils.timeout(30_000, answer);
