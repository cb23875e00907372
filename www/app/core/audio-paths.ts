/** The earpiece: where a tone plays when no call says otherwise. */
export const DEFAULT_PATH = 1;
/** The desktop player's own audio path. */
export const PLAYER_PATH = 2;
