import { Utils } from './utils.ts';

/** Waits 30 s for an answer that others wait for. Without an end, a lost one would hold up all later attempts. */
export const inTime = <T>(answer: Promise<T>): Promise<T> => Utils.timeout(30_000, answer);
