/**
 * Questions about the user and their calls that `core` and the widgets have, and only higher floors can answer.
 * `application/floors.ts` connects them. Until then, these defaults apply.
 */
export const facts = {
  userLogin: (): string | undefined => undefined,
  isTelephonyOnlyMode: (): boolean => false,
  /** Whether the user doesn't want to be disturbed. */
  isDND: (): boolean => false,
  /** Whether the user may say in which ring groups they are present. */
  controlsRingGroups: (): boolean => false,
  /** Whether the user must be told what calls to emergency services can't do. */
  needsEmergencyWarning: (): boolean => false,
  /** Whether this client keeps the emergency location up to date. */
  isRayBaumActivated: (): boolean => false,
  /** The device's audio output on which the softphone is heard; undefined without a call. */
  callAudioPath: (): number | undefined => undefined,
  /** Whether channels and meetings run in the service's web pages rather than in native views. */
  useJsSdk: (): boolean => false,
  isInMeet: (): boolean => false,
  /** Whether the present meet is the collaboration service's own. */
  isInServiceMeet: (): boolean => false,
  /** The number of calls that the user sees. */
  callCount: (): number => 0,
};
