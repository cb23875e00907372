import type { Engine } from './softphone/front/engine.ts';

/**
 * Subsystems that the app does not carry yet, each with the members that today's code asks it for.
 * A null one is an absent facility, and callers take that path. When a subsystem arrives, its own import
 * takes the place of its line here.
 */
export interface Neighbours {
  /** The host's own SIP stack, on phones and desktops. */
  NATIVE_ENGINE: Engine | null;
  /** The softphone's native part. */
  PSP_PLUGIN: {
    name(): string;
    setSelfVideo?(x: number, y: number, width: number, height: number): void;
    canMakeNativeEmergencyCalls?(): boolean;
    awaitCallback?(): void;
    /** Calls are refused while a native meeting has its voice on. */
    setDavavaMeetRejectState?(rejects: boolean): void;
    awaitZEBCall?(): void;
    handleSipWakeUpPushEvent(): void;
    /** Settles once the stack runs. */
    handleCallPushEvent(): Promise<unknown>;
    setUseDeviceRingtone?(on: boolean): void;
    setEarlyHoldOnGsm?(on: boolean): void;
    setPushFeature(on: boolean): void;
    startForegroundService(): void;
    stopForegroundService(): void;
    /** In so many ms; 0 calls it off. */
    schedulePspDisconnect?(delay: number): void;
    /** The user is here: an app that a push has started stays open. */
    resetAppClose(): void;
  } | null;
  /** Takes what the softphone's native stack says. */
  PSP_HANDLER: { init(): void } | null;
}

export const neighbours: Neighbours = {
  NATIVE_ENGINE: null,
  PSP_PLUGIN: null,
  PSP_HANDLER: null,
};
