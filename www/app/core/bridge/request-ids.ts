/** Starts with the time, so that a late answer to an earlier page's request has an unknown id. */
let lastId = Date.now() & 0x4fffffff;

/** Gives an id for a picture, video or download. The shell's answers name it. */
export const nextRequestId = (): number => ++lastId;
