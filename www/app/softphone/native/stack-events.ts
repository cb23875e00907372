import { PHONE } from '../../calls/dial/phone.ts';
import { soundFile } from '../../calls/sound/tones.ts';
import { PLAYER_PATH } from '../../core/audio-paths.ts';
import { build } from '../../core/build.ts';
import { post } from '../../core/bus.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { constants as PSP, nativeCodes } from '../constants.ts';
import { LINE_SLOT, PSP_IDS, PSP_NAMES } from './ids.ts';
import { isTrue } from '../../core/utils/records.ts';
import { messageForLog, named, readMessage } from './message.ts';
import type { Properties, PspCallback, PspMessage } from './message.ts';
import { PSP_PLUGIN } from './plugin.ts';
import type { PspStack } from './stack.ts';

const TAG = 'PSPHandler';
const { Config, Events, Messages } = PSP_IDS;

/** All that the native part says arrives here. */
export function onNativeCallback(stack: PspStack, envelope: PspCallback): void {
  if (envelope.type !== 'psp') return stack.callback?.(envelope);
  const { code, msg } = envelope;
  switch (code) {
    case nativeCodes.STARTED:
      return onStarted(stack, msg ?? {});
    case nativeCodes.SHUT_DOWN:
      return stack.coolDown();
    case nativeCodes.MESSAGE:
      return messageReceived(stack, readMessage(msg));
    case nativeCodes.VIDEO_CHANGED:
    case nativeCodes.VIDEO_CHANNEL_CHANGED:
      return stack.sendCallbackMessage(PSP.HANDLER_VIDEO_CHANGED, msg);
    case nativeCodes.VIDEO_TAPPED:
      return stack.sendCallbackMessage(PSP.HANDLER_VIDEO_TAPPED);
    case nativeCodes.REREGISTER:
      return stack.network.reregister();
    case nativeCodes.ERROR:
      return onError(stack, msg ?? {});
  }
}

function onStarted(stack: PspStack, msg: { isFastStart?: boolean; connectionService?: boolean }): void {
  LOG.d(TAG, `PSP signals it has started: ${JSON.stringify(msg)}`);
  stack.mBgInitialized = Boolean(msg.isFastStart);
  stack.setStackState(PSP.PSP_Initialised);
  stack.startStack();
  if (!build.android) return;
  PHONE.isUsingConnectionService = Boolean(msg.connectionService);
  LOG.i(TAG, `NativeCallManager isUsingConnectionService? ${PHONE.isUsingConnectionService}`);
  if (!PHONE.isUsingConnectionService) return;
  stack.network.mPhoneCallInProgress = false;
  slots.PLATFORM_PLUGIN?.onPhoneStateChange(PHONE.onPhoneStateChange, true);
}

/** An engine that failed to start reports nothing more: without a stop, every later start would wait for it. */
function onError(stack: PspStack, msg: object): void {
  stack.sendCallbackMessage(PSP.HANDLER_PSP_ERROR, msg);
  if (stack.mState !== PSP.PSP_Initialising || stack.isStopping()) return;
  stack.mRegister &&= stack.mPendingAction === PSP.PSP_Start_Pending;
  stack.stopStack(false);
}

function messageReceived(stack: PspStack, message: PspMessage): void {
  LOG.i(TAG, `Got message from PSP: ${messageForLog(message)}`);
  if (stack.isInState([PSP.PSP_Uninitialized, PSP.PSP_Initialising, PSP.PSP_ShuttingDown])) {
    return LOG.e(
      TAG,
      `PSP message received but the stack is not ready to process it (state = ${stack.mState})`,
    );
  }
  const { messageId } = message;
  const properties = named(message.properties);
  const handle = handlers[PSP_NAMES.Events[messageId]!];
  if (handle) handle(stack, properties);
  else sendToSlot(stack, messageId, properties);
}

function sendToSlot({ mSlot }: PspStack, eventId: number, properties: Properties): void {
  const id = Number(properties.ConfigSlotId);
  if (id !== LINE_SLOT) LOG.d(TAG, `Unexpected slot ID: ${id}`);
  else if (mSlot) mSlot.onMessage(eventId, properties);
  else LOG.d(TAG, `Message received for slot ${id} but there is no PSP slot configured.`);
}

type Handler = (stack: PspStack, properties: Properties) => void;

/** The stack's own events. All others are the line's. */
const handlers: Partial<Record<keyof typeof Events, Handler>> = {
  MesSipStackInitialized: onInitialized,
  MesSipStackFinalized(stack) {
    stack.dropSlot();
    stack.setStackState(PSP.PSP_ShuttingDown);
    PSP_PLUGIN.stop();
  },
  MesPong: (stack) => stack.sendCallbackMessage(PSP.HANDLER_PONG_RECEIVED),
  PmesConfigState: onConfigState,

  ConfigSuccess: (stack, properties) => onConfigResult(stack, Events.ConfigSuccess, properties),
  ConfigFailure: (stack, properties) => onConfigResult(stack, Events.ConfigFailure, properties),
  ConfigSrvCapabilitiesChanged(stack, capabilities) {
    if (Number(capabilities.ConfigSlotId) !== LINE_SLOT) return;
    stack.sendCallbackMessage(PSP.HANDLER_SRV_CAPABILITIES_CHANGED, { capabilities });
  },
  ConfigRedirectServerReceived: (stack, { URL: url, RedirectServerConfig: config }) =>
    stack.sendCallbackMessage(PSP.HANDLER_CONFIG_SUCCEEDED, { url, config }),
  ConfigRedirectServerFailed: (stack, answer) =>
    stack.sendCallbackMessage(PSP.HANDLER_CONFIG_FAILED, { ...codesOf(answer), configUrl: answer.URL }),
  ConfigConnectionTest: (stack, answer) =>
    stack.sendCallbackMessage(PSP.HANDLER_CONNECTION_TESTED, {
      ...codesOf(answer),
      connectionUrl: answer.URL,
    }),
  ConfigDirectoryDownload(
    stack,
    { Integer, Integer2, Boolean: finished, Boolean2: paused, CallList: contacts },
  ) {
    LOG.d(TAG, `onDirectoryDownload:code:${Integer},finished:${finished},paused:${paused},count:${Integer2}`);
    const batch = { code: Number(Integer), finished, paused, batchCount: Number(Integer2), contacts };
    stack.sendCallbackMessage(PSP.HANDLER_DIRECTORY_DOWNLOADED, batch);
  },

  ConnectionConnected: takeForcedDisconnect,
  ConnectionDisconnected: takeForcedDisconnect,
  CallManagerState: (stack, { CallList }) => stack.makeSlot(Object.values(CallList ?? []).map(named)),

  // Tell the front at once: an unplugged headset may change nothing but this list.
  MediaAvailableAudioPaths(stack, { String: methods }) {
    stack.mAudioMethods = methods;
    stack.sendCallbackMessage(PSP.HANDLER_AUDIO_METHODS, { methods });
  },
  MediaAvailableVideoInputs: (stack, inputs) => (stack.mVideoMethods = inputs.String),
  MediaCurrentVideoInput: (stack, { MediaVideoInput }) => (stack.mVideoMethod = MediaVideoInput),
  MediaCurrentAudioPath(stack, { MediaAudioPath }) {
    stack.mAudioMethod = MediaAudioPath;
    stack.sendStateToJs();
  },
  MediaCurrentMicrophoneMuteState(stack, { Boolean: value }) {
    stack.mMuteState = isTrue(value);
    post('WPcallmuted', { value });
    stack.sendMuteState();
  },
  MediaCurrentSpeakerMuteState(stack, { Boolean: value }) {
    stack.mSpeakerMuteState = isTrue(value);
    stack.sendMuteState();
  },
  MediaPlaySound(_stack, { String: sound, Boolean: plays }) {
    if (!build.win10 || sound !== 'HOLD') return;
    const tone = soundFile('ringtones', 'localhold-silence');
    if (isTrue(plays)) slots.PLATFORM_PLUGIN?.playback(tone, true, -1, PLAYER_PATH);
    else slots.PLATFORM_PLUGIN?.stopPlayback(tone);
  },
};

function codesOf({ Integer, HttpResponseCode }: Properties) {
  return { code: Number(Integer), httpCode: Number(HttpResponseCode) };
}

function onInitialized(stack: PspStack): void {
  if (stack.mState !== PSP.PSP_AwaitingInitConfirmation) return;
  stack.setStackState(PSP.PSP_GlobalConfigured);
  // The end of the start may have let a waiting stop begin.
  if (stack.currentState() !== PSP.PSP_GlobalConfigured) return;
  stack.sendToPsp(Messages.MediaAvailableAudioPaths);
  stack.sendToPsp(Messages.MediaGetCurrentAudioPath);
  stack.sendToPsp(Messages.MediaAvailableVideoInputs);
  stack.sendToPsp(Messages.MediaGetCurrentVideoInput);
  stack.startSlotConfiguration();
}

function onConfigResult(stack: PspStack, eventId: number, properties: Properties): void {
  if (Number(properties.ConfigSlotId) !== Config.SlotGlobal) return sendToSlot(stack, eventId, properties);
  if (stack.mState !== PSP.PSP_ConfiguringGlobal) return;
  if (eventId === Events.ConfigFailure) return stack.setStackState(PSP.PSP_ConfigFailed);
  stack.setStackState(PSP.PSP_AwaitingInitConfirmation);
  if (!stack.mBgInitialized) stack.sendToPsp(Messages.PmesInitializeSipStack);
}

/** How far the engine is configured: "0" not at all, "1" as a whole, "2" with its line. */
function onConfigState(stack: PspStack, { Integer: level }: Properties): void {
  if (stack.mState !== PSP.PSP_QueryingConfigurationState) return;
  LOG.d(TAG, `Config state: ${level}`);
  if (level === '0') {
    stack.setStackState(PSP.PSP_Initialised);
    stack.startStack();
  } else if (level === '1') {
    stack.setStackState(PSP.PSP_GlobalConfigured);
    stack.setBusyState(PSP.PSP_NotBusy_Started);
    stack.startSlotConfiguration();
  } else if (level === '2') {
    stack.setStackState(PSP.PSP_QueryingCallsState);
    stack.setBusyState(PSP.PSP_NotBusy_Started);
    stack.sendToPsp(Messages.CallManagerState);
  }
}

function takeForcedDisconnect({ network }: PspStack, { Boolean: isForced }: Properties): void {
  if (isForced !== undefined) network.mForcedDisconnect = isTrue(isForced);
}
