import { constants } from './constants.ts';
import { PSPCall } from './front/call-record.ts';
import {
  checkClaim,
  confirmClaim,
  lookForLine,
  registrationChanged,
  releaseClaim,
  sendClaimRegistration,
} from './front/claim.ts';
import {
  awaitCallback,
  forgetCallback,
  isCalledDNMatchesPSP,
  makeCall,
  onPhoneInUse,
  placeCall,
} from './front/dial.ts';
import { engine } from './front/engine.ts';
import * as lifecycle from './front/lifecycle.ts';
import * as permissions from './front/permissions.ts';
import * as config from './front/sip-config.ts';
import { checkPSPReady } from './front/stack-state.ts';
import * as state from './front/state.ts';
import * as startStop from './front/start-stop.ts';
import * as native from './native/config.ts';
import { map } from './native/message.ts';
import { getPsp3Config } from './web/config.ts';
import { updatePSPType } from './web/engine.ts';
import { web } from './web/state.ts';
import { CALLCONTROLLER } from './front/call-controller.ts';

/**
 * The softphone, whichever engine carries its calls. Each change is told on the bus as "psp".
 *
 * Before a start the account and the settings must be there: `configure` makes the line's configuration of them. A
 * start for calls claims the line first, and waits for a stop that is under way; a stop waits for the end of the last
 * call. The stack runs as long as any purpose needs it (`front/start-stop.ts`), and every promise of a start or a stop
 * settles. What the server says of the same call, and what the user sees of it, is the call model's.
 */
export const PSP = {
  ...constants,
  get PSPCall() {
    return PSPCall;
  },

  supported: state.supported,
  isUsingWebPSP: state.isUsingWebPSP,
  lacksWebRTC: state.lacksWebRTC,
  updatePSPType,
  ...permissions,
  isAudioSupported: (): boolean => state.allowed.audio,
  isVideoSupported: state.isVideoSupported,

  // Start and stop
  ...lifecycle,
  enablePSPStack: startStop.enablePSPStack,
  takeLine: startStop.takeLine,
  shutdown: startStop.shutdown,
  restartPSP: startStop.restartPSP,
  startSoftphone: startStop.startSoftphone,
  sendClaimRegistration,
  checkClaim,
  confirmClaim,
  lookForLine,
  releaseClaim,
  registrationChanged,
  isPspOn: state.isPspOn,
  isPSPActive: state.isPSPActive,
  isPSPReady: state.isPSPReady,
  isBusy: state.isBusy,
  checkPSPReady,
  wasReady: (): boolean => state.front.wasReady,
  getStackState: (): number => state.front.state,
  getStackBusyState: (): number => state.front.busy,
  getStackClaimState: (): number => state.front.claim,
  getHotdeskState: (): number => state.front.hotdeskState,
  getHotdeskStateLabel: (): string => state.front.hotdeskLabel,

  // The account
  configure: config.configure,
  hasValidConfiguration: config.hasValidConfiguration,
  getCurrentAccountSettings: config.getCurrentAccountSettings,
  getSoftphoneMac: config.getSoftphoneMac,
  updateRayBaumData: config.updateRayBaumData,
  getPsp3Config,
  getGlobalConfigMessage: () => native.getGlobalConfigMessage(),
  getSlotConfigMessage: () => native.getSlotConfigMessage(),
  getSlotConfig: native.getSlotConfig,
  getUseTlsPeerAuthentication: native.getUseTlsPeerAuthentication,
  getCustomCaCertificate: native.getCustomCaCertificate,
  map,

  // Calls
  makeCall,
  placeCall,
  awaitCallback,
  forgetCallback,
  isCalledDNMatchesPSP,
  onPhoneInUse,
  isActiveCall: state.isActiveCall,
  isAnsweredCall: state.isAnsweredCall,
  isCallLocallyHeld: state.isCallLocallyHeld,
  isMuteAllowed: state.isMuteAllowed,
  isVideoActive: state.isVideoActive,
  getCallStates: (): number => state.front.lineFlags,
  getAllCalls: (): Record<number, PSPCall> => state.front.allCalls,
  getAudioPath: (): number => state.media.audioPath,
  getVideoState: (): number => state.media.videoState,
  isMicMuted: (): boolean => state.media.micMuted,
  isSpeakerMuted: (): boolean => state.media.speakerMuted,
  get allCalls() {
    return state.front.allCalls;
  },
  get oldCallIds() {
    return state.front.oldCallIds;
  },
  /** Always false: typed keys are queued. */
  isSendingWebRtcDtmf: false,

  // The web softphone, for embedding pages and tests
  get psp3Config() {
    return web.config;
  },
  get webPSP() {
    return web.phone;
  },
  get audioPlayer() {
    return web.audioPlayer;
  },

  // What only a host's stack does
  CALLCONTROLLER,
  getConfigFromRedirectServer: startStop.getConfigFromRedirectServer,
  checkConnection: startStop.checkConnection,
  downloadDirectoryZipFile: startStop.downloadDirectoryZipFile,
  continueParsingDirectory: startStop.continueParsingDirectory,
  /** Only receives pushes: the account may not use the softphone. */
  setPushOnly: (on: boolean): void => void (state.front.pushOnly = on),
  listenForPush: (): void => engine()?.listenForPush?.(),
  onPushRegistered: (token: string): void =>
    engine()?.didRegisterForRemoteNotificationsWithDeviceToken?.(token),
  connectPSP: (connect: boolean): void => engine()?.connectPSP?.(connect),
  disableLegacyVoip: (disable: boolean): void => engine()?.disableLegacyVoip?.(disable),
  factoryReset: (): void => engine()?.factoryReset?.(),
};
