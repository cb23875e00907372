import * as library from '../www/libs/ferrun-chat/sdk/index.ts';

/** Puts the chat library's build of the SDK on the window, where it usually isn't, for its journey. */
export type Library = typeof library;

Object.assign(globalThis, { library });
