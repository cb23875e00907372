import type { operations } from './operations.ts';

/**
 * Everything that the client service server can be asked for. `setUp` fills it, because the operations know models
 * that need them.
 */
export const SERVICES = {} as typeof operations;
