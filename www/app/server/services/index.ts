import type { operations } from './operations.ts';

/** All operations of the client service server. Filled by `setUp`, because they need models that need them. */
export const SERVICES = {} as typeof operations;
