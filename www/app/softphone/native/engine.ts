import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { slots } from '../../core/slots.ts';
import { LOG_ALL_CLASS_METHODS } from '../../core/tracing/call-tracer.ts';
import { constants as PSP } from '../constants.ts';
import { useNativeEngine, type Engine } from '../front/engine.ts';
import { getSipPhoneId } from '../front/sip-config.ts';
import { front, hasNativeStack } from '../front/state.ts';
import { onStartupFailed } from '../front/uses.ts';
import * as pairs from './call-pairs.ts';
import type { StackCall } from './call.ts';
import { getGlobalConfigMessage, getSlotConfig, getSlotConfigMessage } from './config.ts';
import { pspCallback } from './front/callback.ts';
import { PSP_HANDLER, PspHandler } from './handler.ts';
import { PSP_IDS } from './ids.ts';
import { PSP_PLUGIN } from './plugin.ts';
import type { Slot } from './slot.ts';
import { PspStack } from './stack.ts';

const { Messages } = PSP_IDS;

/** Their arguments or results hold passwords, digits, contacts or whole calls. */
// prettier-ignore
const UNTRACED = [
  'sendToPsp', 'configureStack', 'configurePSP', 'getConfigFromRedirectServer', 'downloadDirectoryZip',
  'requestService', 'sendCallbackMessage', 'makeSlot', 'callCreated', 'callRemoved', 'callByLocalId',
];

/** Whether the account has given a configuration that can be handed over. */
let isConfigured = false;

/** Lets the host's stack carry the calls, where there is one. */
export function startNativeEngine(): void {
  if (!hasNativeStack()) return;
  if (build.osx) {
    LOG_ALL_CLASS_METHODS('PspStack', PspStack, UNTRACED);
    LOG_ALL_CLASS_METHODS('PspHandler', PspHandler, UNTRACED);
  }
  PSP_HANDLER.init();
  useNativeEngine(NATIVE_ENGINE);
}

/** False for an unknown call. One that the stack has not named yet can't be reached. */
function withCall(localId: number, act: (call: StackCall, line: Slot) => void): boolean {
  const [call, line] = [PSP_HANDLER.callByLocalId(localId), PSP_HANDLER.mSlot];
  if (call?.mCallId && line) act(call, line);
  return Boolean(call);
}

/** What the front asks for, in the stack's terms. */
const NATIVE_ENGINE: Engine = {
  start(register) {
    PSP_HANDLER.startPSP(pspCallback, onStartupFailed, settings.logLevel, register);
    PSP_PLUGIN.setUseDeviceRingtone(settings.useDeviceRingtone);
  },
  stop: () => PSP_HANDLER.stopPSP(),
  resume: () => PSP_HANDLER.resume(pspCallback, onStartupFailed, settings.logLevel),
  listenForPush: (changed) => PSP_PLUGIN.listenForPush?.(changed),
  factoryReset: () => PSP_HANDLER.factoryReset(),

  holdsConfiguration: () => isConfigured,
  hasValidConfiguration: () => Boolean(getSlotConfig()),
  rebuildConfiguration() {
    getSipPhoneId(front.sipPhoneId);
    isConfigured &&= Boolean(getSlotConfig());
  },
  applyConfiguration() {
    if (build.win10) slots.PLATFORM_PLUGIN?.initNetworkListener();
    const phoneId = getSipPhoneId(front.sipPhoneId);
    isConfigured = true;
    PSP_HANDLER.configurePSP(getGlobalConfigMessage(), getSlotConfigMessage(), settings.sipClaimId, phoneId);
  },
  sendLocation: (location, organisation) =>
    PSP_HANDLER.sendToPsp(Messages.CallRayBaumData, {
      CallGeolocation: location || '-',
      CallGeolocationOrgId: organisation || '-',
    }),

  makeCall(number, video, isMeeting, options) {
    if (PSP_HANDLER.mSlot) PSP_HANDLER.mSlot.makeCall(number, video, isMeeting, options);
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
  muteRinger: () => PSP_HANDLER.sendToPsp(Messages.CallMuteRinger),

  blindTransferCall: (id, number) => withCall(id, (call) => pairs.blindTransfer(call, number)),
  attendedTransferCall: (id, number) =>
    withCall(id, (call, line) => pairs.consult(line, call, PSP.Transfer_Attended, number, false)),
  conferenceCall: (id, number) =>
    withCall(id, (call, line) => pairs.consult(line, call, PSP.Transfer_Conference, number, false)),
  completeTransferCall: (id) => withCall(id, pairs.completeTransfer),
  forceCompleteTransferCall: (id) => withCall(id, pairs.forceCompleteTransfer),
  forceCompleteConferenceCall: (id) => withCall(id, pairs.forceCompleteConference),
  cancelTransferCall: (id, unhold) => withCall(id, (call, line) => pairs.cancelTransfer(line, call, unhold)),

  setVideoSource: (id, MediaVideoInput) =>
    withCall(id, () => PSP_HANDLER.sendToPsp(Messages.MediaSetVideoInput, { MediaVideoInput })),
  setAudioPath: (id, MediaAudioPath) =>
    withCall(id, () => PSP_HANDLER.sendToPsp(Messages.MediaSetAudioPath, { MediaAudioPath })),
  getMuteStatus: () => PSP_HANDLER.mSlot?.sendToPsp(Messages.MediaGetCurrentMicrophoneMuteState),
  getSpeakerMuteStatus: () => PSP_HANDLER.mSlot?.sendToPsp(Messages.MediaGetCurrentSpeakerMuteState),

  getConfigFromRedirectServer: (...request) => PSP_HANDLER.getConfigFromRedirectServer(...request),
  checkConnection: (...request) => PSP_HANDLER.checkConnection(...request),
  downloadDirectoryZip: (...request) => PSP_HANDLER.downloadDirectoryZip(...request),

  reregister: () => PSP_HANDLER.network.reregister(),
  onNetworkChange: (state) => PSP_HANDLER.network.onNetworkChange(state),
  updateNetworkStatusNow: () => PSP_HANDLER.network.updateNetworkStatusNow(),
  checkConnectionUpdate: () => PSP_HANDLER.network.checkConnectionUpdate(),
  connectPSP: (connect) => PSP_HANDLER.network.connectPSP(connect),
  onPhoneInUse: (inUse) => PSP_HANDLER.network.onPhoneInUse(inUse),
};
