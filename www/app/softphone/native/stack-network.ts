import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { msSince } from '../../core/utils/waiting.ts';
import { isAndroidPushEnabled } from '../../server/user/gates.ts';
import { stackStates } from '../constants.ts';
import { PSP_IDS } from './ids.ts';
import type { PspStack } from './stack.ts';

const TAG = 'PSPHandler';
const { Messages } = PSP_IDS;
const { PSP_Ready, PSP_RegistrationFailed, PSP_RegistrationLost, PSP_Offline } = stackStates;

const [NONE, INITIAL, CONNECTED] = [0, 1, 2];
/** How long a network may be away, in ms, before the stack is told. */
const CONFIRMATION = 3000;
const BUSY_HERE = 486;

/** Keeps the running stack in step with the device: its network, and calls on its own line. */
export class StackNetwork {
  /** The stack stays away whatever the network does: a push will wake it. */
  mForcedDisconnect = false;
  /** What the stack was told last, and what the device has said last. */
  mCurrentNetworkStatus = NONE;
  mLiveNetworkStatus = NONE;
  mPhoneCallInProgress = false;
  private lostAt = 0;
  private readonly stack: PspStack;

  constructor(stack: PspStack) {
    this.stack = stack;
  }

  reset(): void {
    this.mForcedDisconnect = false;
    kivo.getNetworkStatus((status) => (this.mCurrentNetworkStatus = this.mLiveNetworkStatus = status));
  }

  onNetworkChange(status: number): void {
    if (this.mLiveNetworkStatus !== NONE) this.lostAt = Date.now();
    // Timers don't run while the device sleeps: the check for a lasting loss may be overdue.
    else if (msSince(this.lostAt) > CONFIRMATION) this.checkNetworkStillDown();
    this.mLiveNetworkStatus = status;
    if (!this.hasNews()) return;
    if (this.mCurrentNetworkStatus === NONE) {
      if (status !== NONE) this.tell(Messages.ConnectionDeviceConnected);
      this.mCurrentNetworkStatus = status;
    } else if (status === NONE || this.hasWeakened()) {
      setTimeout(() => this.checkNetworkStillDown(), CONFIRMATION);
    } else {
      this.updateNetworkStatusNow();
    }
  }

  /** Between two networks the stack drops its connection and makes a new one. */
  updateNetworkStatusNow(): void {
    if (!this.hasNews()) return;
    if (this.mCurrentNetworkStatus !== NONE) this.tell(Messages.ConnectionDeviceDisconnected);
    this.mCurrentNetworkStatus = this.mLiveNetworkStatus;
    if (this.mLiveNetworkStatus !== NONE) this.tell(Messages.ConnectionDeviceConnected);
    else this.stack.setStackState(PSP_Offline);
  }

  private checkNetworkStillDown(): void {
    if (this.hasWeakened()) return this.updateNetworkStatusNow();
    if (this.mLiveNetworkStatus !== NONE || this.mCurrentNetworkStatus === NONE) return;
    if (this.stack.canRegister()) this.stack.setStackState(PSP_Offline);
    this.tell(Messages.ConnectionDeviceDisconnected);
    this.mCurrentNetworkStatus = NONE;
  }

  /** Windows reports a change between two networks with the same status. */
  private hasNews(): boolean {
    return (
      this.stack.canRegister() && (build.win10 || this.mLiveNetworkStatus !== this.mCurrentNetworkStatus)
    );
  }

  private hasWeakened(): boolean {
    return this.mLiveNetworkStatus === INITIAL && this.mCurrentNetworkStatus === CONNECTED;
  }

  private tell(messageId: number): void {
    if (this.mForcedDisconnect) LOG.i(TAG, `ignoring ${messageId} as we are in forced disconnect state`);
    else this.stack.sendToPsp(messageId);
  }

  connectPSP(connect: boolean): void {
    const mayDisconnect = !this.mForcedDisconnect && isAndroidPushEnabled() && this.stack.canRegister();
    if (!(connect ? this.mForcedDisconnect : mayDisconnect)) return;
    LOG.i(TAG, `connectPSP(${connect}) ${connect ? 'reconnecting' : 'force disconnecting'} PSP`);
    this.mForcedDisconnect = !connect;
    const messageId = connect ? Messages.ConnectionDeviceConnected : Messages.ConnectionDeviceDisconnected;
    this.stack.sendToPsp(messageId, { Boolean: !connect });
  }

  checkConnectionUpdate(): void {
    this.stack.sendToPsp(Messages.ConnectionDeviceConnected, { Boolean2: true });
  }

  onPhoneInUse(inUse: boolean): void {
    this.mPhoneCallInProgress = inUse;
    this.setIncomingRejectState();
  }

  setIncomingRejectState(): void {
    if (!this.stack.canRegister()) return;
    if (!this.mPhoneCallInProgress) this.stack.sendToPsp(Messages.CallsEnabled);
    else this.stack.sendToPsp(Messages.CallsDisabled, { Integer: 1, SipResponseCode: BUSY_HERE });
  }

  reregister(): void {
    const isIdle = this.stack.isInState([
      PSP_Ready,
      PSP_RegistrationFailed,
      PSP_RegistrationLost,
      PSP_Offline,
    ]);
    if (isIdle && this.mLiveNetworkStatus !== NONE) this.stack.mSlot?.sendRegistrationMessage();
  }
}
