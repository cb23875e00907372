/**
 * Subsystems that the app does not carry yet, each with the members that today's code asks it for.
 * A null one is an absent facility, and callers take that path. When a subsystem arrives, its own import
 * takes the place of its line here.
 */
export interface Neighbours {
  USER: {
    account?: { pbxType?: string; [field: string]: unknown };
    getUserLogin(): string;
    isBasicUser(): boolean;
    isTelephonyOnlyMode(): boolean;
  } | null;
  ContactHelper: {
    /** Phone numbers, without formatting, that their owners have not published. */
    unpublishedNumbers(): readonly string[];
  } | null;
  CALL_UI: { getPrimaryCall(): unknown; showCallViews(): boolean } | null;
  MEET_MODEL: { getActiveMeet(): unknown; isActiveMeet(): boolean } | null;
  MAINMENU: { onKeyboardShowing(showing: boolean, inCall?: boolean): void } | null;
}

export const neighbours: Neighbours = {
  USER: null,
  ContactHelper: null,
  CALL_UI: null,
  MEET_MODEL: null,
  MAINMENU: null,
};
