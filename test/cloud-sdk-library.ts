import * as library from '../www/libs/ferrun-chat/sdk/index.ts';

/** The chat library's build of the SDK is on no window. For its journey it is. */
export type Library = typeof library;

Object.assign(globalThis, { library });
