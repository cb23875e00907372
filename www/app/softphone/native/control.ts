import { LOG } from '../../core/log.ts';
import { constants as PSP } from '../constants.ts';
import type { Engine } from '../front/engine.ts';
import * as pairs from './call-pairs.ts';
import type { StackCall } from './call.ts';
import { PSP_IDS } from './ids.ts';
import type { Slot } from './slot.ts';
import type { PspStack } from './stack.ts';

const { Messages } = PSP_IDS;

/** What the front asks of a running stack. It names calls by their local id. */
export function controlOf(stack: PspStack) {
  /** Answers whether the call is known. Before the stack has given it an id, nothing can be asked of it. */
  function withCall(localId: number, act: (call: StackCall, line: Slot) => void): boolean {
    const [call, line] = [stack.callByLocalId(localId), stack.mSlot];
    if (call?.mCallId && line) act(call, line);
    return Boolean(call);
  }

  return {
    makeCall(number, video, isMeeting) {
      if (stack.mSlot) stack.mSlot.makeCall(number, video, isMeeting);
      else LOG.d('phone', '+++ NO SLOT available!');
    },
    answerCall: (id, video) => withCall(id, (call, line) => line.answerCall(call, video)),
    hangupCall: (id) => withCall(id, (call, line) => line.hangupCall(call)),
    rejectCall: (id) => withCall(id, (call, line) => line.rejectCall(call)),
    deflectCall: (id, number) => withCall(id, (call, line) => line.deflectCall(call, number)),
    holdCall: (id, on) => withCall(id, (call, line) => line.holdCall(call, on)),
    muteCall: (id, on) => withCall(id, (call) => call.mute(on)),
    speakerMuteCall: (id, on) => withCall(id, (call) => call.speakerMute(on)),
    enableVideoOnCall: (id, on) => withCall(id, (call) => call.enableVideo(on)),
    sendDtmfToCall: (id, ...keys) => withCall(id, (call) => call.sendDtmf(...keys)),
    updateRemoteInformationFromCTI: (id, name, number) =>
      withCall(id, (call) => call.updateRemoteInformationFromCTI(name, number)),
    markLocallyHeld: (id, held) =>
      withCall(id, (call) => call.sendToPsp(Messages.CallMarkLocallyHeld, { Boolean: held }, false)),
    muteRinger: () => stack.sendToPsp(Messages.CallMuteRinger),

    blindTransferCall: (id, number) => withCall(id, (call) => pairs.blindTransfer(call, number)),
    attendedTransferCall: (id, number) =>
      withCall(id, (call, line) => pairs.consult(line, call, PSP.Transfer_Attended, number, false)),
    conferenceCall: (id, number) =>
      withCall(id, (call, line) => pairs.consult(line, call, PSP.Transfer_Conference, number, false)),
    completeTransferCall: (id) => withCall(id, pairs.completeTransfer),
    forceCompleteTransferCall: (id) => withCall(id, pairs.forceCompleteTransfer),
    forceCompleteConferenceCall: (id) => withCall(id, pairs.forceCompleteConference),
    cancelTransferCall: (id, unhold) =>
      withCall(id, (call, line) => pairs.cancelTransfer(line, call, unhold)),

    setVideoSource: (id, MediaVideoInput) =>
      withCall(id, () => stack.sendToPsp(Messages.MediaSetVideoInput, { MediaVideoInput })),
    setAudioPath: (id, MediaAudioPath) =>
      withCall(id, () => stack.sendToPsp(Messages.MediaSetAudioPath, { MediaAudioPath })),
    getMuteStatus: () => stack.mSlot?.sendToPsp(Messages.MediaGetCurrentMicrophoneMuteState),
    getSpeakerMuteStatus: () => stack.mSlot?.sendToPsp(Messages.MediaGetCurrentSpeakerMuteState),

    reregister: () => stack.network.reregister(),
    onNetworkChange: (state) => stack.network.onNetworkChange(state),
    updateNetworkStatusNow: () => stack.network.updateNetworkStatusNow(),
    checkConnectionUpdate: () => stack.network.checkConnectionUpdate(),
    connectPSP: (connect) => stack.network.connectPSP(connect),
    onPhoneInUse: (inUse) => stack.network.onPhoneInUse(inUse),
  } satisfies Partial<Engine>;
}
