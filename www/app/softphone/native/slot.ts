import { constants as PSP } from '../constants.ts';
import { onCallMessage } from './call-events.ts';
import { CallHandler } from './call-handler.ts';
import { PSPCALL, type StackCall } from './call.ts';
import { PSP_IDS } from './ids.ts';
import type { Properties, Request } from './message.ts';
import type { PspStack } from './stack.ts';

const { Events, Messages } = PSP_IDS;

const AWAITS_CONFIGURATION: number[] = [
  PSP.PSP_ConfiguringSlot,
  PSP.PSP_SlotConfigFailed,
  PSP.PSP_RegistrationFailed,
  PSP.PSP_RegistrationLost,
];

/** The one SIP account that the stack registers. Its state becomes the stack's. */
export class Slot extends CallHandler {
  readonly mSlotId: number;
  mState: number = PSP.PSP_ConfiguringSlot;
  private readonly mConfig: string;

  constructor(slotId: number, parent: PspStack, config: string) {
    super(parent);
    [this.mSlotId, this.mConfig] = [slotId, config];
  }

  /** Configures the line. A list of calls, even an empty one, says that the stack has the line already. */
  begin(existingCalls?: readonly Properties[]): void {
    if (existingCalls) return this.takeOver(existingCalls);
    this.setState(PSP.PSP_ConfiguringSlot);
    if (!this.mParent.mBgInitialized) this.mParent.sendToPsp(Messages.Config, this.mConfig);
  }

  private takeOver(records: readonly Properties[]): void {
    const calls = records.flatMap((record) => PSPCALL.callExisting(this, record) ?? []);
    // Register the calls before the state changes: that may run a pending stop, which has to wait for them.
    for (const call of calls) this.register(call, call.mCallId!);
    this.setState(PSP.PSP_Ready);
    // Their user may have muted them on the system's own screen.
    if (calls.length) this.sendToPsp(Messages.MediaGetCurrentMicrophoneMuteState);
    const held = calls.findLast(({ isHeldHere }) => isHeldHere);
    const live = calls.findLast(({ isHeldHere }) => !isHeldHere);
    const others = calls.filter((call) => call !== held && call !== live);
    if (held) live?.isRelatedToCall(held);
    for (const call of [...others, held, live]) {
      if (!call) continue;
      this.notify(announcementOf(call), call);
      if (call === held && live) this.notify(PSP.CN_CallStateChanged, call);
    }
  }

  setState(state: number, arg?: number): void {
    this.mState = state;
    if (!this.mParent.shuttingDown()) this.mParent.setStackState(state, arg);
  }

  sendToPsp(messageId: number, properties?: Request): void {
    this.mParent.sendToPsp(messageId, { ConfigSlotId: this.mSlotId, ...properties });
  }

  sendRegistrationMessage(): void {
    this.sendToPsp(Messages.RegistrationRegister);
  }

  onMessage(eventId: number, properties: Properties): void {
    const stack = this.mParent;
    switch (eventId) {
      case Events.ConfigSuccess:
        return this.onConfigured();
      case Events.ConfigFailure:
        return this.setState(PSP.PSP_SlotConfigFailed);
      case Events.RegistrationRegistering:
        return this.setState(PSP.PSP_RegisteringSlot);
      case Events.RegistrationRegistered:
        return this.setState(PSP.PSP_Ready);
      case Events.RegistrationUnregistered:
        return this.setState(PSP.PSP_SlotConfigured);
      case Events.RegistrationRegFailed:
        return this.setState(PSP.PSP_RegistrationFailed, Number(properties.SipResponseCode));
      case Events.RegistrationRegLost:
        if (stack.currentState() !== PSP.PSP_Offline) this.setState(PSP.PSP_RegistrationLost);
        return;
      case Events.HotdeskStatusChanged: {
        const status = { cause: Number(properties.Integer), label: properties.String };
        // Ignore it without a cause: an unknown cause switches the softphone off.
        if (!stack.shuttingDown() && properties.Integer)
          stack.sendCallbackMessage(PSP.HANDLER_HOTDESK_STATUS_CHANGED, status);
        return;
      }
      default:
        if (eventId >= Events.CallIncoming && eventId <= Events.CallMax)
          onCallMessage(this, eventId, properties);
    }
  }

  private onConfigured(): void {
    if (!AWAITS_CONFIGURATION.includes(this.mState)) return;
    this.setState(PSP.PSP_SlotConfigured);
    const { network } = this.mParent;
    if (!this.mParent.shuttingDown()) this.mParent.sendToPsp(Messages.ConnectionDeviceConnected);
    // A network that was lost during the start counts as new when it is back.
    network.mCurrentNetworkStatus = network.mLiveNetworkStatus;
    this.mParent.mBgInitialized = false;
  }
}

function announcementOf({ mCallState }: StackCall): number {
  if (mCallState === PSP.Call_Active) return PSP.CN_ExistingCall;
  return mCallState === PSP.Call_Calling ? PSP.CN_OutgoingCall : PSP.CN_IncomingCall;
}

export const PSPSLOT = { Slot };
