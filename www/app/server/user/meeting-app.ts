/** Whether meetings run in the meetings app. Set when the menu last decided on its entry. */
export const meetings = { isActivated: false };
