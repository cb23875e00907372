import { PLAYER_PATH } from '../../../core/audio-paths.ts';
import { TONES } from '../../../calls/sound/tones.ts';
import { build } from '../../../core/build.ts';
import { kivo } from '../../../core/kivo.ts';
import { slots } from '../../../core/slots.ts';
import { AudioPaths, callStates } from '../../constants.ts';
import { AVDEVICEMODEL } from '../../devices.ts';
import type { PSPCall } from '../../front/call-record.ts';
import { isActiveCall, media } from '../../front/state.ts';
import { isTrue } from '../../../core/utils/records.ts';

let stopSound: (() => void) | undefined;

/** The app plays the ringback, unless the stack says that the other side sends its own. */
export function checkRingState(call: PSPCall): void {
  const flag = call.properties?.Boolean;
  if (flag !== undefined) call.ringbackRingingRequired = isTrue(flag);
  const rings =
    call.isOutgoing === true && call.callState === callStates.Call_Calling && call.ringbackRingingRequired;
  if (rings === call.ringing) return;
  call.ringing = rings;
  stopSound?.();
  stopSound = rings ? play() : undefined;
  AVDEVICEMODEL.setRingBackToneStatus(rings);
}

/** Plays the ringback; the result stops it. Android, and the system's call screen on iOS, play it themselves. */
function play(): (() => void) | undefined {
  if (build.android || (build.ios && build.iOSCallKit)) return undefined;
  const plugin = slots.PLATFORM_PLUGIN;
  const tone = TONES.getTone(TONES.toneType.Ringback)!;
  const route = isActiveCall() ? media.audioPath : AudioPaths.EARPIECE;
  if (build.ios) {
    plugin?.playSound('resources/ringtones/ringback-nosilence.wav', route, true, 3);
    return () => plugin?.stopSound();
  }
  if (build.win10) {
    const speaker = AVDEVICEMODEL.getInUseDevice('audioOutputDevices');
    plugin?.playback(tone, true, -1, PLAYER_PATH, speaker ? speaker.ID : '');
    return () => plugin?.stopPlayback(tone);
  }
  const sound = kivo.playSound(tone, 'audio/wav', 100, true, route);
  return () => kivo.stopSound(sound);
}
