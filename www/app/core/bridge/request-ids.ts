/** Begins at the time, so that an answer to an earlier page's request finds nobody. */
let lastId = Date.now() & 0x4fffffff;

/** Numbers pictures, videos and downloads, whose answers name their request. */
export const nextRequestId = (): number => ++lastId;
