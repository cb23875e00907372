/** Whether meetings run in the meetings app, as the menu's entry was last decided. */
export const meetings = { isActivated: false };
