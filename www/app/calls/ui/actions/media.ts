import { slots } from '../../../core/slots.ts';
import { PSP } from '../../../softphone/index.ts';
import { AudioPaths, EVideoStates } from '../../../softphone/constants.ts';
import { PHONE } from '../../dial/phone.ts';
import { CALLS } from '../../index.ts';
import type { PspCall } from '../../model/psp-call.ts';
import { noCall, selectCall, softphoneCallFor, type CallChoice } from './selection.ts';

/** On or off. Without a value, the opposite of now. */
type Switch = boolean | null | undefined;

export function isSendingVideo(state: number): boolean {
  const { ENABLED_READY, ENABLED_WAITING_FOR_KEYFRAME } = EVideoStates;
  return state === ENABLED_READY || state === ENABLED_WAITING_FOR_KEYFRAME;
}

export async function doSendDTMF(chosen: CallChoice, digits: string): Promise<unknown> {
  const call = selectCall(chosen);
  if (!call) return noCall('doSendDTMF');
  const softphone = call.pspCall ?? (call.pspIsSingleLine ? softphoneCallFor(null) : undefined);
  if (!softphone) return CALLS.sendTimedCtiDtmf(call.getFirstSession(), digits);
  if (PHONE.phoneIsInUse()) return noCall('doSendDTMF');
  return void softphone.sendDtmf(digits, true, false, true);
}

async function onSoftphone<Result>(chosen: CallChoice, act: (call: PspCall) => Result): Promise<Result> {
  const call = selectCall(chosen);
  const softphone = call && softphoneCallFor(call);
  return softphone ? act(softphone) : noCall('onSoftphone');
}

export function doToggleVideo(chosen?: CallChoice, on?: Switch): Promise<{ sendVideo: boolean }> {
  return onSoftphone(chosen, (call) => {
    const sendVideo = on ?? !isSendingVideo(PSP.getVideoState());
    call.enableVideo(sendVideo);
    return { sendVideo };
  });
}

export function doToggleMute(
  chosen?: CallChoice,
  mute?: Switch,
  noHeadset = false,
): Promise<{ muteMic: boolean }> {
  return onSoftphone(chosen, (call) => {
    const muteMic = mute ?? !PSP.isMicMuted();
    call.mute(muteMic);
    if (!noHeadset) slots.HEADSET?.muteHeadset(muteMic);
    return { muteMic };
  });
}

/** Where the sound was before it went to the speaker: a headset's user wants it back there. */
let pathBefore: number = AudioPaths.EARPIECE;

export function doToggleSpeakerphone(chosen?: CallChoice, on?: Switch): Promise<{ enableSpeaker: boolean }> {
  return onSoftphone(chosen, (call) => {
    const { SPEAKER, EARPIECE } = AudioPaths;
    const path = call.getAudioPath();
    const enableSpeaker = on ?? path !== SPEAKER;
    if (path !== SPEAKER) pathBefore = path;
    const isStillThere = call.getAudioPaths().includes(pathBefore);
    call.setAudioPath(enableSpeaker ? SPEAKER : isStillThere ? pathBefore : EARPIECE);
    return { enableSpeaker };
  });
}

export function doToggleMuteSpeaker(chosen?: CallChoice, mute?: Switch): Promise<{ muteSpeaker: boolean }> {
  return onSoftphone(chosen, (call) => {
    const muteSpeaker = mute ?? !PSP.isSpeakerMuted();
    call.speakerMute(muteSpeaker);
    return { muteSpeaker };
  });
}
