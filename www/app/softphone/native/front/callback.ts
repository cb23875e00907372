import { findPspCall } from '../../../calls/model/call-list.ts';
import * as calls from '../../../calls/softphone/updates.ts';
import { PUSH_HANDLER } from '../../../cloud/push/index.ts';
import { build } from '../../../core/build.ts';
import { Locale } from '../../../core/locale.ts';
import { LOG } from '../../../core/log.ts';
import { settings } from '../../../core/settings/tree.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { getGroupSuffixed } from '../../../calls/call-texts.ts';
import { USER } from '../../../server/user/index.ts';
import { updateContactsFromZip } from '../../../store/directory/file-sync.ts';
import { PHONE_CACHE } from '../../../store/numbers/phone-index.ts';
import { DialogUtils } from '../../../widgets/dialogs/dialog-utils.ts';
import { constants as PSP } from '../../constants.ts';
import { tellAudio } from '../../front/call-record.ts';
import { checkClaim } from '../../front/claim.ts';
import { cancelDialTimeout } from '../../front/dial.ts';
import { broadcastState, setStackState } from '../../front/stack-state.ts';
import { allowed, broadcast, front, media, PspUseFlags } from '../../front/state.ts';
import { completePurpose, onPSPInitialized, shutdown } from '../../front/start-stop.ts';
import { PSP_HANDLER } from '../handler.ts';
import { PSP_NAMES } from '../ids.ts';
import { getDisplayString } from '../../../core/text/names.ts';
import { asText, isTrue } from '../../../core/utils/records.ts';
import { isFalse, type PspCallback } from '../message.ts';
import { handleCallStateChange } from './call-updates.ts';

/** Hotdesk causes after which the softphone goes on: expired, no hotdesk, subscribed, failed, failing over. */
const HOTDESK_GOES_ON = [-2, -1, 0, 103, 105];
const HOTDESK_TAKEN = 4;
const HOTDESK_FAILED = 103;

/** All that the stack's side and the native part report to the front. What they carry is never logged. */
export function pspCallback(envelope: PspCallback): void {
  cancelDialTimeout();
  const { type, code = 0, msg } = envelope;
  LOG.d('PSP', `pspCallback ${type} ${code}`);
  if (type === 'psp') reports[code]?.(msg);
  else if (type === 'checkClaim') void checkClaim();
  else if (type === 'matchNumberRequest') matchNumber(envelope as PspCallback & NameRequest);
  else PUSH_HANDLER.pushCallback(envelope as Parameters<typeof PUSH_HANDLER.pushCallback>[0]);
}

const numbersIn = (list: unknown): number[] => (String(list).match(/\d+/g) ?? []).map(Number);

const reports: Partial<Record<number, (msg: PspCallback['msg']) => void>> = {
  [PSP.HANDLER_STACK_STATE_CHANGED]({ state, busy, claim, stateArg }) {
    const isNew = state !== front.state;
    setStackState(state, busy, claim, stateArg);
    const isDown = front.busy === PSP.PSP_NotBusy_Stopped || (isNew && state === PSP.PSP_Uninitialized);
    if (isDown || (isNew && state === PSP.PSP_Ready)) PUSH_HANDLER.registerPspToPush(!isDown);
  },
  [PSP.HANDLER_ALREADY_INITIALIZED]: () => onPSPInitialized(true),
  [PSP.HANDLER_HOTDESK_STATUS_CHANGED]: ({ cause, label }) => onHotdeskChanged(cause, label),
  [PSP.HANDLER_PSP_ERROR]({ code, text } = {}) {
    if (Number(code) === PSP.WIN_VOIP_BACKGROUND_FAILED) {
      DialogUtils.showToast(Locale.S.voipBackgroundFailed, Locale.S.DravixError);
    }
    if (front.state === PSP.PSP_Initialising) LOG.e('PSP', `Error initialising Sip Stack: ${text}`);
    else LOG.e('PSP', `PSP error: code ${code}, text: ${text}`);
  },
  [PSP.HANDLER_SRV_CAPABILITIES_CHANGED]({ capabilities }) {
    if (!isFalse(capabilities.SrvCapabilityIsVideoAllowed)) return;
    allowed.videoByServer = false;
    LOG.i('PSP', 'Video deactivated/not supported by PBX capabilities');
  },

  [PSP.HANDLER_CALL_STATE_CHANGED]: (notification) => handleCallStateChange(notification),
  [PSP.HANDLER_CALL_STATS_UPDATED]({ localCallId, localAudioStats, remoteAudioStats }) {
    const call = front.allCalls[localCallId];
    if (call) calls.handleCallStatsUpdated(call, localAudioStats, remoteAudioStats);
    else LOG.e('PSP', `pspCallback() couldn't find matching call object for id ${localCallId}!`);
  },

  [PSP.HANDLER_CONFIG_SUCCEEDED]: (configuration) => completePurpose(PspUseFlags.deployment, configuration),
  [PSP.HANDLER_CONFIG_FAILED]({ code: reason, ...rest }) {
    LOG.w('PSP', `Redirect server failed code ${reason} ${PSP_NAMES.RedirectResults[reason]}`);
    completePurpose(PspUseFlags.deployment, { code: PSP.SERVER_REJECTED, reason, ...rest }, false);
  },
  [PSP.HANDLER_CONNECTION_TESTED]: ({ code: reason, ...rest }) =>
    completePurpose(PspUseFlags.connectionTest, { code: PSP.CONNECTION_CHECKED, reason, ...rest }),
  [PSP.HANDLER_DIRECTORY_DOWNLOADED](batch) {
    const [finished, paused] = [isTrue(batch.finished), isTrue(batch.paused)];
    void updateContactsFromZip({ ...batch, finished, paused });
    if (finished)
      completePurpose(PspUseFlags.directory, { code: PSP.DIRECTORY_DOWNLOADED, reason: batch.code });
  },

  [PSP.HANDLER_VIDEO_CHANGED]({ state, channel }) {
    media.videoState = Number(state);
    broadcast({ type: PSP.CALL_VIDEO_CHANGED, state: media.videoState, channel });
    calls.handlePspVideoStateChange(media.videoState, channel);
  },
  [PSP.HANDLER_VIDEO_TAPPED]: () => broadcast({ type: PSP.VIDEO_TAPPED_MESSAGE }),
  [PSP.HANDLER_VIDEO_METHODS]: ({ methods }) => (media.videoSources = numbersIn(methods)),
  [PSP.HANDLER_VIDEO_METHOD]: ({ method }) => (media.videoSource = Number(method) || 0),
  [PSP.HANDLER_AUDIO_METHODS]: ({ methods }) => (media.audioPaths = numbersIn(methods)),
  [PSP.HANDLER_AUDIO_METHOD]({ method }) {
    const path = Number(method) || 0;
    if (path === media.audioPath) return;
    media.audioPath = path;
    tellAudio();
  },
  [PSP.HANDLER_MUTE_STATE]({ microphone, speaker }) {
    if (microphone === media.micMuted && speaker === media.speakerMuted) return;
    [media.micMuted, media.speakerMuted] = [microphone, speaker];
    tellAudio();
  },
};

function onHotdeskChanged(cause: number, label = ''): void {
  LOG.i('PSP', `The hotdesk's status is ${cause}`);
  const isNew = cause !== front.hotdeskState;
  const goesOn = HOTDESK_GOES_ON.includes(cause);
  front.hotdeskState = cause;
  if (cause === HOTDESK_FAILED) front.hotdeskLabel = Locale.S.Error;
  else front.hotdeskLabel = goesOn || cause === HOTDESK_TAKEN ? '' : label;
  if (!goesOn) {
    settings.selectedSipIndex = -1;
    SETTINGS.set('general.use_softphone', false);
    void shutdown(true);
  }
  if (isNew) broadcastState();
}

interface NameRequest {
  number?: string | number | null;
  uniqueid: number | string;
}

/** The system's call screen on iOS asks who is calling. */
function matchNumber({ number, uniqueid }: NameRequest): void {
  const contact = PHONE_CACHE.getContact(asText(number).split('@')[0]);
  if (!contact) return LOG.e('PSP', 'Unable to find a contact match for the caller');
  const call = build.ios && findPspCall(Number(uniqueid));
  if (!call) return;
  const groupName = USER.account.pbxType === 'KOLBREK_TQ_SEVEN' ? call.groupName : '';
  const name = getGroupSuffixed(
    getDisplayString(contact.firstName, contact.lastName, call.getDisplayString()),
    call.groupNumber,
    groupName,
  );
  PSP_HANDLER.matchNameRequestAnswer?.(name, uniqueid);
}
