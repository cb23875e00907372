import * as ferrun from './index.ts';

/** The SDK as the page's other scripts find it on the window. */
export type Ferrun = typeof ferrun;

Object.assign(globalThis, { ferrun });
