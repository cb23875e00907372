import { ResultCode } from '../deploy/results.ts';

/**
 * How far the stack is. Failures and the states of a stop are negative.
 *
 * - The host's stack: Uninitialized → Initialising → Initialised → ConfiguringGlobal → AwaitingInitConfirmation →
 *   GlobalConfigured → ConfiguringSlot → SlotConfigured. With no line to register: Initialised → PushOnly. An
 *   engine that reports running calls is Ready at once.
 * - The browser's: Uninitialized → ConfiguringSlot → SlotConfigured.
 * - A step that fails: Initialising → InitFailed, ConfiguringGlobal → ConfigFailed, ConfiguringSlot → SlotConfigFailed,
 *   in the browser ConfigFailed.
 * - From SlotConfigured on, the `registrableStates` follow each other as the network and the call server have it.
 * - A stop: any state → Finalizing → ShuttingDown → Uninitialized, without the steps for which there is nothing to do.
 *
 * Nothing here enters QueryingConfigurationState, QueryingCallsState and RegistrationStolen; hosts know them.
 */
export const stackStates = {
  PSP_Uninitialized: 0,
  PSP_Initialising: 1,
  PSP_Initialised: 2,
  PSP_ConfiguringGlobal: 3,
  PSP_AwaitingInitConfirmation: 4,
  PSP_GlobalConfigured: 5,
  PSP_QueryingConfigurationState: 6,
  PSP_QueryingCallsState: 7,
  PSP_Finalizing: -1,
  PSP_ConfigFailed: -2,
  PSP_InitFailed: -3,
  PSP_ShuttingDown: -4,
  PSP_Offline: -5,
  PSP_ConfiguringSlot: 101,
  PSP_SlotConfigured: 102,
  PSP_RegisteringSlot: 103,
  PSP_SlotConfigFailed: -100,
  PSP_RegistrationFailed: -101,
  PSP_RegistrationLost: -102,
  PSP_RegistrationStolen: -103,
  PSP_Ready: 200,
  PSP_PushOnly: 300,
} as const;

/** States in which the line is set up, whether or not the call server has taken it. */
export const registrableStates: readonly number[] = [
  stackStates.PSP_SlotConfigured,
  stackStates.PSP_RegisteringSlot,
  stackStates.PSP_RegistrationFailed,
  stackStates.PSP_RegistrationLost,
  stackStates.PSP_RegistrationStolen,
  stackStates.PSP_Offline,
  stackStates.PSP_Ready,
];

/** Second names of the stack's states. */
const shortStackStates = {
  UNINITIALISED: stackStates.PSP_Uninitialized,
  INITIALIZING: stackStates.PSP_Initialising,
  INITIALIZED: stackStates.PSP_Initialised,
  CONFIGURING: stackStates.PSP_ConfiguringGlobal,
  CONFIGURED: stackStates.PSP_GlobalConfigured,
  FINALIZING: stackStates.PSP_Finalizing,
  CONFIGFAILED: stackStates.PSP_ConfigFailed,
  INITFAILED: stackStates.PSP_InitFailed,
  SHUTTINGDOWN: stackStates.PSP_ShuttingDown,
  OFFLINE: stackStates.PSP_Offline,
  CONFIGURINGSLOT: stackStates.PSP_ConfiguringSlot,
  SLOTCONFIGURED: stackStates.PSP_SlotConfigured,
  REGISTERINGSLOT: stackStates.PSP_RegisteringSlot,
  SLOTCONFIGFAILED: stackStates.PSP_SlotConfigFailed,
  SLOTREGISTRATIONFAILED: stackStates.PSP_RegistrationFailed,
  SLOTREGISTRATIONLOST: stackStates.PSP_RegistrationLost,
  SLOTREGISTRATIONSTOLEN: stackStates.PSP_RegistrationStolen,
  PSP_SlotRegistrationStolen: stackStates.PSP_RegistrationStolen,
  READY: stackStates.PSP_Ready,
  PUSH_ONLY: stackStates.PSP_PushOnly,
} as const;

/** Whether the stack starts, stops or does neither. Busy states are positive. */
export const busyStates = {
  PSP_NotBusy_Stopped: -1,
  PSP_NotBusy_Started: -3,
  PSP_Busy_Starting: 1,
  PSP_Busy_Restarting: 2,
  PSP_Busy_ShuttingDown: 3,
  PSP_Busy_ShuttingDownForRestart: 4,
} as const;

/** What waits until the stack is no longer busy. */
const pendingActions = {
  PSP_Nothing_Pending: 6,
  PSP_Stop_Pending: 7,
  PSP_Start_Pending: 8,
  PSP_Configure_Pending: 9,
} as const;

/** What the native part says to the app. */
export const nativeCodes = {
  STARTED: 1,
  SHUT_DOWN: 2,
  MESSAGE: 3,
  VIDEO_CHANGED: 4,
  VIDEO_CHANNEL_CHANGED: 5,
  VIDEO_TAPPED: 7,
  REREGISTER: 99,
  ERROR: 999,
} as const;

/** What the app's side of the native stack reports to the front. */
const handlerCodes = {
  HANDLER_STACK_STATE_CHANGED: 1,
  HANDLER_CALL_STATE_CHANGED: 2,
  HANDLER_CONFIG_SUCCEEDED: 3,
  HANDLER_CONFIG_FAILED: 4,
  HANDLER_VIDEO_CHANGED: 5,
  HANDLER_VIDEO_TAPPED: 6,
  HANDLER_VIDEO_METHODS: 7,
  HANDLER_VIDEO_METHOD: 8,
  HANDLER_AUDIO_METHODS: 9,
  HANDLER_AUDIO_METHOD: 10,
  HANDLER_PONG_RECEIVED: 11,
  HANDLER_PSP_ERROR: 12,
  HANDLER_CONNECTION_TESTED: 13,
  HANDLER_DIRECTORY_DOWNLOADED: 14,
  HANDLER_ALREADY_INITIALIZED: 15,
  HANDLER_MUTE_STATE: 16,
  HANDLER_HOTDESK_STATUS_CHANGED: 17,
  HANDLER_SRV_CAPABILITIES_CHANGED: 18,
  HANDLER_CALL_STATS_UPDATED: 19,
} as const;

/** What has happened to a call. */
const callNotices = {
  CN_IncomingCall: 0,
  CN_OutgoingCall: 1,
  CN_CallFailed: 2,
  CN_CallEnded: 3,
  CN_CallStateChanged: 4,
  CN_HoldStateChanged: 5,
  CN_VideoRequested: 6,
  CN_ExistingCall: 7,
  CN_CallSecurityStateChanged: 8,
  CN_IncomingCallAnswered: 9,
  CN_TransferFailed: 10,
  CN_SendingDtmf: 11,
  CN_DtmfSent: 12,
  CN_ConferenceFailed: 13,
} as const;

/** Which of the user's devices may register the line. Below 0 the call server knows no claims. */
export const claimStates = {
  CS_ClaimsDisabledGone: -2,
  CS_ClaimsDisabled: -1,
  CS_NotClaimed: 0,
  CS_Claimed: 3,
  CS_ClaimedElsewhere: 4,
} as const;

export const resultCodes = { ...ResultCode, DIRECTORY_DOWNLOADED: 8 } as const;

export const callStates = {
  Call_Connecting: -1,
  Call_Idle: 0,
  Call_Ringing: 1,
  Call_Answering: 2,
  Call_Calling: 3,
  Call_Active: 4,
  Call_Terminating: 5,
} as const;

export const holdStates = {
  Hold_NotHeld: 0,
  Hold_LocallyHeld: 1,
  Hold_RemotelyHeld: 2,
  Hold_Inactive: 3,
} as const;

/** What was asked for and is not confirmed yet. */
export const holdRequests = { HFS_Unhold: -1, HFS_None: 0, HFS_Hold: 1 } as const;

const transferKinds = {
  Transfer_None: 200,
  Transfer_Attended: 201,
  Transfer_Blind: 202,
  Transfer_Conference: 203,
} as const;

/** Bits that sum up all calls of the line. */
export const lineFlags = {
  FLAG_IDLE: 0,
  FLAG_RINGING: 1,
  FLAG_ANSWERING: 2,
  FLAG_CONNECTING: 4,
  FLAG_CALLING: 8,
  FLAG_ACTIVE: 16,
  FLAG_TERMINATING: 32,
  FLAG_LOCALLY_HELD: 4096,
  FLAG_REMOTELY_HELD: 8192,
} as const;

const flagOfState: Record<number, number> = {
  [callStates.Call_Connecting]: lineFlags.FLAG_CONNECTING,
  [callStates.Call_Ringing]: lineFlags.FLAG_RINGING,
  [callStates.Call_Answering]: lineFlags.FLAG_ANSWERING,
  [callStates.Call_Calling]: lineFlags.FLAG_CALLING,
  [callStates.Call_Active]: lineFlags.FLAG_ACTIVE,
  [callStates.Call_Terminating]: lineFlags.FLAG_TERMINATING,
};

const flagOfHold: Record<number, number> = {
  [holdStates.Hold_LocallyHeld]: lineFlags.FLAG_LOCALLY_HELD,
  [holdStates.Hold_RemotelyHeld]: lineFlags.FLAG_REMOTELY_HELD,
  [holdStates.Hold_Inactive]: lineFlags.FLAG_REMOTELY_HELD,
};

export function flagsOfCall(callState: number, holdState: number): number {
  return (flagOfState[callState] ?? 0) | (flagOfHold[holdState] ?? 0);
}

/** The bus message of every change, and its types. */
export const messages = {
  CHANGE_MESSAGE: 'psp',
  STACK_STATE_CHANGED: 'stateChanged',
  CONFIG_CHANGED_MESSAGE: 'config',
  CALL_BECOME_ACTIVE: 'activeCall',
  CALL_BECOME_LIVE: 'liveCall',
  CALL_CHANGED_MESSAGE: 'callStateChanged',
  CALL_REQUEST_VIDEO: 'callRequestVideo',
  CALL_ENDED_MESSAGE: 'callEnded',
  CALL_VIDEO_CHANGED: 'videoStateChanged',
  VIDEO_TAPPED_MESSAGE: 'pspVideoTapped',
  CALL_SECURITY_CHANGED_MESSAGE: 'callSecurityChanged',
  CALL_TRANSFER_FAILED: 'transferFailed',
  CALL_SENDING_DTMF: 'callSendingDtmf',
  CALL_DTMF_SENT: 'callDtmfSent',
  CALL_CONFERENCE_FAILED: 'conferenceFailed',
} as const;

/** The members of `PSP` that are constants. */
export const constants = {
  ...stackStates,
  ...shortStackStates,
  ...busyStates,
  ...pendingActions,
  ...handlerCodes,
  ...callNotices,
  ...claimStates,
  ...resultCodes,
  ...callStates,
  ...holdStates,
  ...holdRequests,
  ...transferKinds,
  ...lineFlags,
  ...messages,
  WIN_VOIP_BACKGROUND_FAILED: 2000,
  PUSH_CHANNEL_NAME: 'com.vorlund.zammobile.ngclient',
} as const;

export const AudioPaths = {
  NONE: 0,
  EARPIECE: 1,
  SPEAKER: 2,
  BLUETOOTH_GENERIC: 3,
  WIRED_HEADSET: 4,
  UNKNOWN: 5,
} as const;

export const EVideoStates = {
  DISABLED: 0,
  ENABLED_WAITING_FOR_KEYFRAME: 1,
  ENABLED_READY: 2,
  RECEIVE_ONLY_WAITING: 3,
  RECEIVE_ONLY: 4,
} as const;

export const EVideoInputs = { NONE: 0, FRONT_CAMERA: 1, BACK_CAMERA: 2, EXTERNAL_CAMERA: 3 } as const;
