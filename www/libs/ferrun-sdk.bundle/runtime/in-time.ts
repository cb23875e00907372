import { Utils } from './utils.ts';

/**
 * Waits at most 30 s for an answer on which others wait. Without a limit, a lost answer would hold up all later
 * attempts.
 */
export const inTime = <T>(answer: Promise<T>): Promise<T> => Utils.timeout(30_000, answer);
