/**
 * What the ground and the widgets must know of the user and their calls, which only higher floors do. Until
 * `application/floors.ts` connects them, these answers hold.
 */
export const facts = {
  userLogin: (): string | undefined => undefined,
  isTelephonyOnlyMode: (): boolean => false,
  /** The user doesn't want to be disturbed. */
  isDND: (): boolean => false,
  /** The user may say in which ring groups they are present. */
  controlsRingGroups: (): boolean => false,
  /** The user must be told what calls to emergency services can't do. */
  needsEmergencyWarning: (): boolean => false,
  /** This client keeps the emergency location up to date. */
  isRayBaumActivated: (): boolean => false,
  /** Through which of the device's outputs the softphone is heard, while it has a call. */
  callAudioPath: (): number | undefined => undefined,
  /** Channels and meetings run in the service's web pages, not in native views. */
  useJsSdk: (): boolean => false,
  isInMeet: (): boolean => false,
  /** That meet is the collaboration service's own. */
  isInServiceMeet: (): boolean => false,
  /** How many calls the user sees. */
  callCount: (): number => 0,
};
