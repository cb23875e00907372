import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { constants as PSP, registrableStates } from '../constants.ts';
import type { StackCall } from './call.ts';
import { LINE_SLOT, PSP_IDS } from './ids.ts';
import { messageText, type Properties, type PspCallback, type Request } from './message.ts';
import { PSP_PLUGIN } from './plugin.ts';
import { Slot } from './slot.ts';
import { onNativeCallback } from './stack-events.ts';
import { StackNetwork } from './stack-network.ts';

const TAG = 'PSPHandler';
const { Messages } = PSP_IDS;
/** The pause between a stop and the next start, in ms: the engine says a moment too early that it is down. */
const COOL_DOWN = 100;

const START_ENDING = [
  ...registrableStates.filter((state) => state !== PSP.PSP_SlotConfigured),
  PSP.PSP_GlobalConfigured,
  PSP.PSP_ConfigFailed,
  PSP.PSP_InitFailed,
  PSP.PSP_SlotConfigFailed,
  PSP.PSP_PushOnly,
];
/** States in which the engine takes no message. */
const DEAF = [PSP.PSP_Uninitialized, PSP.PSP_Initialising, PSP.PSP_InitFailed, PSP.PSP_ShuttingDown];
/** States of which a stop has nothing to finalize. */
const IMMEDIATE_STOP = [
  ...DEAF,
  PSP.PSP_Initialised,
  PSP.PSP_ConfiguringGlobal,
  PSP.PSP_QueryingConfigurationState,
  PSP.PSP_ConfigFailed,
  PSP.PSP_PushOnly,
];
/** States from which the engine's next event leads on. */
const UNDER_WAY = [
  PSP.PSP_Initialising,
  PSP.PSP_ConfiguringGlobal,
  PSP.PSP_AwaitingInitConfirmation,
  PSP.PSP_GlobalConfigured,
  PSP.PSP_ConfiguringSlot,
  PSP.PSP_SlotConfigured,
  PSP.PSP_Offline,
];

/**
 * The app's side of the native stack: its one channel and its state machine. One busy state and one pending action
 * keep starts, stops and configurations apart. Each change runs the front's code at once, which may ask for the next.
 */
export abstract class PspStack {
  mState: number = PSP.PSP_Uninitialized;
  mStateArg: number | undefined = 0;
  mBusy: number = PSP.PSP_NotBusy_Stopped;
  mPendingAction: number = PSP.PSP_Nothing_Pending;
  mRestartOnStop = false;
  /** Whether the engine registers the line. Otherwise it runs for push and services only. */
  mRegister = false;
  mStackDisabled = false;
  /** The engine was up before the app, and needs no configuration. */
  mBgInitialized = false;
  /** The configuration has changed during a call. */
  private mIsOutdated = false;
  private mCoolDownTimer?: ReturnType<typeof setTimeout>;

  mGlobalConfigMessage = '';
  mSlotConfigMessage = '';
  mClaimId = '';
  mSipPhoneId: number | string = 0;

  mSlot: Slot | null = null;
  /** The line's calls, by their local ids. */
  readonly mAllCalls = new Map<number, StackCall>();
  readonly network: StackNetwork = new StackNetwork(this);

  mAudioMethods?: string;
  mAudioMethod?: string;
  mVideoMethods?: string;
  mVideoMethod?: string;
  mMuteState = false;
  mSpeakerMuteState = false;

  callback: ((envelope: PspCallback) => void) | undefined;

  abstract sendCallbackMessage(code: number, msg?: object): void;
  abstract saveSettings(): void;

  isInState(states: readonly number[]): boolean {
    return states.includes(this.mState);
  }

  canRegister(): boolean {
    return this.isInState(registrableStates);
  }

  shuttingDown(): boolean {
    return this.mState === PSP.PSP_Finalizing;
  }

  currentState(): number {
    return this.mState;
  }

  isStopping(): boolean {
    return this.mBusy === PSP.PSP_Busy_ShuttingDown || this.mBusy === PSP.PSP_Busy_ShuttingDownForRestart;
  }

  private isStarting(): boolean {
    return this.mBusy === PSP.PSP_Busy_Starting || this.mBusy === PSP.PSP_Busy_Restarting;
  }

  private hasTexts(): boolean {
    return Boolean(this.mGlobalConfigMessage && this.mSlotConfigMessage);
  }

  sendToPsp(messageId: number, properties?: Request | string): void {
    if (this.isInState(DEAF)) return;
    const text = messageText(messageId, properties);
    LOG.d(TAG, `sending message to psp - length: ${text.length}`);
    PSP_PLUGIN.sendMessage(text);
  }

  /** Where the user is. A desktop's stack adds it to each call for help that doesn't tell itself. */
  sendLocation(location?: string, organisation?: string): void {
    this.sendToPsp(Messages.CallRayBaumData, {
      CallGeolocation: location || '-',
      CallGeolocationOrgId: organisation || '-',
    });
  }

  setStackState(state: number, arg?: number): void {
    LOG.d(
      TAG,
      `setStackState old ${this.mState} new ${state} busy ${this.mBusy}${arg ? `, arg: ${arg}` : ''}`,
    );
    [this.mState, this.mStateArg] = [state, arg];
    this.sendStateChange();
    if (state === PSP.PSP_Ready) {
      this.sendStateToJs();
      this.network.setIncomingRejectState();
    }
    const endsStart =
      this.isInState(START_ENDING) || (!this.mRegister && this.mState === PSP.PSP_Initialised);
    if (this.isStarting() && endsStart) this.setBusyState(PSP.PSP_NotBusy_Started);
  }

  /** Once the stack is not busy, what was put off is done. */
  setBusyState(busy: number): void {
    this.mBusy = busy;
    if (busy < 0) {
      const action = this.mPendingAction;
      this.mPendingAction = PSP.PSP_Nothing_Pending;
      if (busy === PSP.PSP_NotBusy_Stopped) {
        if (action === PSP.PSP_Start_Pending) this.startStack();
      } else if (action === PSP.PSP_Stop_Pending) this.stopAfterCalls();
      else if (this.mIsOutdated) this.takeConfiguration();
    }
    this.sendStateChange();
  }

  sendStateChange(): void {
    const { mState: state, mBusy: busy, mStateArg: stateArg } = this;
    this.sendCallbackMessage(PSP.HANDLER_STACK_STATE_CHANGED, { state, busy, stateArg });
  }

  sendStateToJs(): void {
    this.sendCallbackMessage(PSP.HANDLER_VIDEO_METHODS, { methods: this.mVideoMethods });
    this.sendCallbackMessage(PSP.HANDLER_VIDEO_METHOD, { method: this.mVideoMethod });
    this.sendCallbackMessage(PSP.HANDLER_AUDIO_METHODS, { methods: this.mAudioMethods });
    this.sendCallbackMessage(PSP.HANDLER_AUDIO_METHOD, { method: this.mAudioMethod });
    this.sendMuteState();
  }

  sendMuteState(): void {
    const { mMuteState: microphone, mSpeakerMuteState: speaker } = this;
    this.sendCallbackMessage(PSP.HANDLER_MUTE_STATE, { microphone, speaker });
  }

  /** Takes the next step of a start. */
  startStack(): void {
    if (this.isStopping()) return;
    this.mRestartOnStop = false;
    if (this.mState === PSP.PSP_Uninitialized) this.startEngine();
    else if (this.isInState([PSP.PSP_Initialised, PSP.PSP_PushOnly])) this.configureEngine();
    else if (this.isInState(UNDER_WAY)) this.setStackState(this.mState);
    else this.setBusyState(PSP.PSP_NotBusy_Started);
  }

  private startEngine(): void {
    if (!this.isStarting()) this.mBusy = PSP.PSP_Busy_Starting;
    this.setStackState(PSP.PSP_Initialising);
    LOG.d(TAG, 'startStack() Starting PSP...');
    PSP_PLUGIN.setEarlyHoldOnGsm(settings.earlyHoldOnGsm);
    PSP_PLUGIN.start(
      (envelope) => onNativeCallback(this, envelope),
      () => this.setStackState(PSP.PSP_InitFailed),
      PSP.PUSH_CHANNEL_NAME,
      build.pushOnly,
      settings.logLevel,
    );
  }

  private configureEngine(): void {
    if (!this.mRegister || !this.hasTexts() || this.mStackDisabled) {
      const why = `mRegister? ${this.mRegister}, texts? ${this.hasTexts()}, enabled? ${!this.mStackDisabled}`;
      LOG.d(TAG, `startStack() stack is initialized in push only mode. ${why}`);
      return this.setStackState(PSP.PSP_PushOnly);
    }
    LOG.d(TAG, 'startStack() configuring the stack (global config)');
    if (!this.isStarting()) this.setBusyState(PSP.PSP_Busy_Starting);
    this.setStackState(PSP.PSP_ConfiguringGlobal);
    if (!this.mBgInitialized) this.sendToPsp(Messages.Config, this.mGlobalConfigMessage);
  }

  startSlotConfiguration(): void {
    if (this.mState !== PSP.PSP_GlobalConfigured) return this.startStack();
    this.makeSlot();
    const wrapped = (text: string) => messageText(Messages.Config, text);
    PSP_PLUGIN.setPSPConfig?.(wrapped(this.mGlobalConfigMessage), wrapped(this.mSlotConfigMessage));
  }

  /** The slot stands here before it reports anything: the front may answer at once. */
  makeSlot(existingCalls?: readonly Properties[]): void {
    this.dropSlot();
    this.mSlot = new Slot(LINE_SLOT, this, this.mSlotConfigMessage);
    this.mSlot.begin(existingCalls);
  }

  /** The front hears of the end of the calls that are left. */
  dropSlot(): void {
    const slot = this.mSlot;
    this.mSlot = null;
    this.mAllCalls.clear();
    slot?.endAllCalls();
  }

  stopAfterCalls(): void {
    if (this.mAllCalls.size) this.mPendingAction = PSP.PSP_Stop_Pending;
    else this.stopStack(false);
  }

  stopStack(flag: boolean): void {
    this.setBusyState(this.mRestartOnStop ? PSP.PSP_Busy_ShuttingDownForRestart : PSP.PSP_Busy_ShuttingDown);
    if (this.isInState(IMMEDIATE_STOP)) {
      LOG.d(TAG, 'stopStack: stop immediately');
      return PSP_PLUGIN.stop();
    }
    LOG.d(TAG, 'stopStack: send PmesFinalizeSipStack');
    this.sendToPsp(Messages.PmesFinalizeSipStack, { Boolean: flag });
    this.setStackState(PSP.PSP_Finalizing);
  }

  /** Ignores a duplicate callback after two stops: it would end the next start. */
  coolDown(): void {
    if (this.mState === PSP.PSP_Uninitialized && this.mBusy === PSP.PSP_NotBusy_Stopped) return;
    clearTimeout(this.mCoolDownTimer);
    this.mCoolDownTimer = setTimeout(() => this.afterShutdown(), COOL_DOWN);
  }

  afterShutdown(): void {
    this.dropSlot();
    const restarts = this.mRestartOnStop && this.hasTexts();
    this.mRestartOnStop = this.mIsOutdated = false;
    if (restarts) {
      // The front isn't told of this stop: its purposes go on.
      [this.mState, this.mStateArg, this.mBusy] = [PSP.PSP_Uninitialized, 0, PSP.PSP_Busy_Restarting];
      return this.startStack();
    }
    this.setStackState(PSP.PSP_Uninitialized);
    this.setBusyState(PSP.PSP_NotBusy_Stopped);
  }

  bounceStack(): void {
    LOG.d(TAG, `bounceStack() state: ${this.mState}, busyState: ${this.mBusy}`);
    if (this.isInState([PSP.PSP_Initialised, PSP.PSP_Uninitialized])) {
      this.setBusyState(PSP.PSP_Busy_Starting);
      return this.startStack();
    }
    this.mRestartOnStop = true;
    this.stopStack(false);
  }

  /** Only a real change restarts the stack. A start that is under way reads the new texts at its next steps. */
  configureStack(global: string, slot: string, claimId: string, sipPhoneId: number | string): void {
    const next = {
      mGlobalConfigMessage: global,
      mSlotConfigMessage: slot,
      mClaimId: claimId,
      mSipPhoneId: sipPhoneId,
    };
    const changed = Object.entries(next).some(([field, value]) => this[field as keyof typeof next] !== value);
    const stop = (this.mStackDisabled = !global || !slot || !sipPhoneId);
    LOG.d(TAG, `configureStack(${Boolean(global)}, ${Boolean(slot)}) changed? ${changed}, stop? ${stop}`);
    if (!changed) return;
    Object.assign(this, next);
    this.saveSettings();
    if (this.mBusy === PSP.PSP_NotBusy_Started) return this.takeConfiguration();
    if (!this.isStopping()) return;
    // A stop that the user has asked for stays one: the front waits for its end.
    this.mRestartOnStop = !stop && this.mRegister;
    this.setBusyState(this.mRestartOnStop ? PSP.PSP_Busy_ShuttingDownForRestart : PSP.PSP_Busy_ShuttingDown);
  }

  private takeConfiguration(): void {
    this.mIsOutdated = this.mAllCalls.size > 0;
    if (this.mIsOutdated) return;
    if (this.mStackDisabled) this.stopStack(false);
    else this.bounceStack();
  }

  callCreated(call: StackCall): void {
    this.mAllCalls.set(call.mLocalCallId, call);
  }

  callRemoved(call: StackCall, remaining: number): void {
    const wasKnown = this.mAllCalls.delete(call.mLocalCallId);
    // Reset for the next call: the stack's next report would repeat the last call's mute.
    if (!this.mAllCalls.size) this.mMuteState = this.mSpeakerMuteState = false;
    if (!wasKnown || remaining || !this.canRegister()) return;
    this.setBusyState(this.mBusy);
    if (!build.win10) this.network.updateNetworkStatusNow();
  }

  callByLocalId(id: number): StackCall | undefined {
    return this.mAllCalls.get(id);
  }
}
