import type { operations } from './operations.ts';

/**
 * Everything that the client service server can be asked for. `setUp` fills it: the operations know models that
 * ask for others.
 */
export const SERVICES = {} as typeof operations;
