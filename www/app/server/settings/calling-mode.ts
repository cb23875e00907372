/** Kinds of softphone call; the values of `defaultCallingMode` and of the dial operations' call type. */
export const PSP_VIDEO = 0;
export const PSP_AUDIO = 1;
