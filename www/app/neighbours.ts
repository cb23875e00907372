import type { CallV2 } from './calls/model/call.ts';
import type { Engine } from './softphone/front/engine.ts';

export interface MediaDevice {
  ID: string;
  Name?: string;
}

export type MediaDevices = Partial<
  Record<`${'audioInput' | 'audioOutput' | 'videoInput'}Devices`, readonly MediaDevice[]>
>;

export interface Meeting {
  meetId?: string;
  meetStartTime?: string | number;
  startDateTime?: string | number;
}

/** Tells whether a search finds a meeting. */
export interface ItemQuery {
  matches(wrapper: { item: object }): boolean;
}

/** Takes the content of a server's notification. */
type Notified = (message: any) => unknown;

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
  /** Cameras, microphones and speakers. */
  AVDEVICEMODEL: {
    isStartUpFinished(): Promise<unknown>;
    getDevicesFromNative(isStart: boolean, fromButton: boolean): unknown;
    getDevices(): MediaDevices;
    getInUseDevice(kind: keyof MediaDevices): MediaDevice | false;
    selectDevice(id: string, byUser: boolean): void;
    onStart(): unknown;
  } | null;
  ZEBCREATE_MODEL: {
    onStart(): Promise<unknown>;
    getAdhocMeets(force: boolean): Promise<readonly Meeting[]>;
    onMeetStarted: Notified;
    onMeetInviteReceived: Notified;
    onMeetEnded: Notified;
  } | null;
  /** Sizes and places of the desktop's call window. */
  TO_WINDOW_RESOLUTION: Readonly<Record<string, unknown>> | null;
  MEET_MODEL: {
    setCaptureNextCall(captures: boolean, isOutgoing: boolean, number: string): void;
    getMeetCallDtmf(): string;
    /** Whether a meeting's dial-in call is awaited or runs; and whether it is this one. */
    isMeetCall(): boolean;
    callIsMeetCall(call: CallV2): boolean;
    meetQuery(text: string): ItemQuery;
    /** The kind of meets that the deployment has. */
    setMeetType(type: string | undefined): void;
    /** The type of the change that brings an invitation. */
    readonly MEET_INVITE: string;
    isMeetCall(): boolean;
    /** The next call belongs to a meeting. */
    getCaptureNextCall(): boolean;
    onStart(): Promise<unknown>;
    getMeets(force?: boolean): Promise<readonly Meeting[]>;
    getNumberOfMeets(): number;
    getActiveMeet(): unknown;
    isActiveMeet(): boolean;
    /** One of the model's kinds, such as `DAVAVA_MEET`. */
    meetType(): unknown;
    readonly DAVAVA_MEET: unknown;
    clearMeet(): void;
    /** The main view's to do when a page comes: the meeting's screen gets small, and the stream's page goes. */
    minimiseMeetPage(keepKeyboardOpen?: boolean): void;
    onMeetStarted: Notified;
    onMeetInviteReceived: Notified;
    onMeetEnded: Notified;
    onMeetLeft: Notified;
  } | null;
}

export const neighbours: Neighbours = {
  NATIVE_ENGINE: null,
  PSP_PLUGIN: null,
  PSP_HANDLER: null,
  AVDEVICEMODEL: null,
  ZEBCREATE_MODEL: null,
  TO_WINDOW_RESOLUTION: null,
  MEET_MODEL: null,
};
