import { DEFAULT_PATH, PLAYER_PATH } from '../../core/audio-paths.ts';
import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { PSP } from '../../softphone/index.ts';
import { digitsForLog } from '../../core/text/dialled.ts';
import { soundFile } from './tones.ts';

const TAG = 'DTMF';
/** A key's place is the number of its tone. */
const KEYS = '0123456789*#';
const KEY_MS = 500;
const PAUSE_MS = 2000;

interface Play {
  done: Deferred;
  timer?: ReturnType<typeof setTimeout>;
}

let sequence: string | undefined;
let play: Play | undefined;

/** Keeps the digits that were dialled behind a softphone's number, and plays them while they are sent. */
export const DTMF_SEQUENCE_PLAYER = { setDtmfSequence, getDtmfSequence, playDtmfSequence, stopDtmfSequence };

function setDtmfSequence(digits: string, _number?: string): void {
  LOG.i(TAG, `Set DTMF sequence for playback: ${digitsForLog(digits)}`);
  sequence = digits;
}

function getDtmfSequence(evenWhilePlaying = false): string | undefined {
  return play && !evenWhilePlaying ? undefined : sequence;
}

/** Settles when it ends or is stopped. `onProgress` hears of each key, also of a silent one. */
function playDtmfSequence(silent = false, onProgress?: (key: string) => void): Promise<void> {
  const digits = sequence;
  if (!digits) return Promise.resolve();
  LOG.i(TAG, `${play ? 'Already playing' : 'Playing'} DTMF sequence: ${digitsForLog(digits)}`);
  if (play) return play.done.promise;
  const current: Play = { done: new Deferred() };
  play = current;
  const step = (at: number) => {
    const key = digits[at]!;
    const isLast = at === digits.length - 1;
    if (!isLast) current.timer = setTimeout(step, key === ',' ? PAUSE_MS : KEY_MS, at + 1);
    if (KEYS.includes(key)) {
      if (!silent) playKeyTone(key);
      onProgress?.(key);
    }
    if (isLast) finish();
  };
  current.timer = setTimeout(step, 0, 0);
  return current.done.promise;
}

function stopDtmfSequence(): void {
  if (sequence) LOG.i(TAG, 'Stopping DTMF sequence');
  finish();
}

function finish(): void {
  clearTimeout(play?.timer);
  play?.done.resolve();
  play = sequence = undefined;
}

/** Plays the tone of a key. Other signs, which may be typed or pasted, have none. */
export function playKeyTone(key: string): void {
  if (!KEYS.includes(key)) return;
  const file = soundFile('DTMF', `tone${KEYS.indexOf(key)}`);
  if (build.win10) return slots.PLATFORM_PLUGIN?.playback(file, false, -1, PLAYER_PATH, '');
  const path = PSP.isActiveCall() ? PSP.getAudioPath() : DEFAULT_PATH;
  kivo.playSound(file, 'audio/wav', build.osx ? 40 : 100, false, path);
}
