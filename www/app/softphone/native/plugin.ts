import { untilCallsEnd } from '../../calls/last-call.ts';
import { PUSH_HANDLER } from '../../cloud/push/index.ts';
import { LOG } from '../../core/log.ts';
import { tryCall } from '../../core/namespace.ts';
import { slots } from '../../core/slots.ts';
import { isTrue } from '../../core/utils/records.ts';
import { pause } from '../../core/utils/waiting.ts';
import { stackStates } from '../constants.ts';
import { front, isPSPReady } from '../front/state.ts';
import { PSP_IDS } from './ids.ts';
import type { PspCallback } from './message.ts';

const TAG = 'pspPlugin';

/** The host's softphone. It answers by `PSP_PLUGIN.callback`, in later turns. */
export interface NativePlugin {
  startEngine(logLevel: number): void;
  stopEngine(a: string, b: string): void;
  sendMessage(text: string): void;
  setSelfVideo(x: number, y: number, width: number, height: number): void;
  setPushFeature(on: boolean): void;
  setEarlyHoldOnGsm(on: boolean): void;
  setUseDeviceRingtone(on: boolean): void;
  startForegroundService(): void;
  stopForegroundService(): void;
  canMakeNativeEmergencyCalls(): boolean;
  schedulePspDisconnect(ms: number): void;
}

/** What only some hosts add to `PSP_PLUGIN`. */
interface Extras {
  awaitCallback?(): void;
  awaitZEBCall?(): void;
  setDavavaMeetRejectState?(rejects: boolean): void;
  listenForPush?(changed?: boolean): void;
  setPSPConfig?(global: string, slot: string): void;
  clearCallControllerConfigs?(): void;
  closePushChannel?(): void;
}

/** How a start by push polls the stack, in ms. */
const CALL_WAIT = { step: 100, limit: 25_000 };
const REGISTRATION_WAIT = { step: 10_000, limit: 300_000 };

const native = () => (globalThis as { pspPlugin?: NativePlugin }).pspPlugin;

type Listener = (envelope: PspCallback) => void;

/** The first listener takes pushes only: they also come before the softphone starts, or while it is off. */
let listener: Listener = (envelope) => {
  if (envelope.type !== 'psp')
    PUSH_HANDLER.pushCallback(envelope as Parameters<typeof PUSH_HANDLER.pushCallback>[0]);
};
/** A push has started the app only to register, and nobody has touched it since. */
let closesAfterRegistration = false;

const operations = {
  getIds: async () => PSP_IDS,
  /** The call screens name the video layers by it. */
  name: (): string => 'pspPlugin',

  /** A start that fails is told by callbacks. This host needs neither a push channel nor the push-only flag. */
  start(
    callback: Listener,
    _onFailure?: () => void,
    _pushChannel?: string,
    _isPushOnly?: boolean,
    logLevel?: number,
  ): void {
    listener = callback;
    native()?.startEngine(logLevel || 0);
  },
  stop: (): void => native()?.stopEngine('', ''),
  sendMessage: (text: string): void => native()?.sendMessage(text),
  /** The native part's entry. */
  callback: (envelope: PspCallback): void => tryCall(listener, envelope),

  /** Places the user's own picture. -1 leaves a value to the host. */
  setSelfVideo: (x?: number, y?: number, width?: number, height?: number): void =>
    native()?.setSelfVideo(x || -1, y || -1, width || -1, height || -1),
  setPushFeature: (on: boolean): void => native()?.setPushFeature(on),
  setEarlyHoldOnGsm: (on: unknown): void => native()?.setEarlyHoldOnGsm(Boolean(on)),
  setUseDeviceRingtone: (on: unknown): void => native()?.setUseDeviceRingtone(Boolean(on)),
  startForegroundService: (): void => native()?.startForegroundService(),
  stopForegroundService: (): void => native()?.stopForegroundService(),
  canMakeNativeEmergencyCalls: (): boolean => isTrue(native()?.canMakeNativeEmergencyCalls() ?? true),
  /** Has the stack disconnect in so many ms; 0 calls that off. */
  schedulePspDisconnect: (ms?: number): void => native()?.schedulePspDisconnect(ms || 0),

  handleSipWakeUpPushEvent,
  /** Settles once the stack runs, or won't. */
  handleCallPushEvent: (): Promise<void> => waitForPSP(CALL_WAIT),
  /** The user is here: an app that a push has started stays open. */
  resetAppClose(): void {
    if (closesAfterRegistration) LOG.d(TAG, 'User interacted with app. No longer in sip event launch mode');
    closesAfterRegistration = false;
  },
};

export const PSP_PLUGIN: typeof operations & Extras = operations;

async function handleSipWakeUpPushEvent(): Promise<void> {
  LOG.d(TAG, 'handleSipWakeUpPushEvent() called for SIP RE-REG event');
  closesAfterRegistration = true;
  await waitForPSP(REGISTRATION_WAIT);
  await untilCallsEnd();
  LOG.d(TAG, `PSP state =${isPSPReady()}`);
  PSP_PLUGIN.stopForegroundService();
  if (!closesAfterRegistration) return;
  LOG.d(TAG, ' Closing the app after PSP init');
  slots.PLATFORM_PLUGIN?.closeAppAfterPSPRegistration();
}

async function waitForPSP({ step, limit }: typeof CALL_WAIT): Promise<void> {
  const { PSP_Ready, PSP_RegistrationLost } = stackStates;
  const isSettled = () =>
    front.state === PSP_Ready || (front.state < 0 && front.state !== PSP_RegistrationLost);
  let waited = 0;
  for (; waited < limit && !isSettled(); waited += step) await pause(step);
  LOG.d(TAG, ` waitForPSP() - No longer waiting for PSP (waited: ${waited}, wait limit: ${limit})`);
}
