import { CALL_STATE } from '../../../calls/model/constants.ts';
import type { PspCall } from '../../../calls/model/psp-call.ts';
import { build } from '../../../core/build.ts';
import { slots } from '../../../core/slots.ts';
import { AudioPaths } from '../../../softphone/constants.ts';

/** Switches the screen off while the phone is at the ear, or no longer. */
export function monitorProximity(on: boolean): void {
  if (!build.browser) slots.PLATFORM_PLUGIN?.setProximityMonitoring(on);
}

/** Whether there is something to hear: a voice, or the ringing at the other end. */
export function isAudible(call: PspCall | null | undefined): boolean {
  return call?.callState === CALL_STATE.ACTIVE || call?.callState === CALL_STATE.CALLING;
}

interface ProximityFacts {
  call: PspCall | undefined;
  /** The user is in the picture, and so holds the phone before them. */
  isOnCamera: boolean;
  isMinimised: boolean;
}

/** Decides when the phone may be at the ear during a call. */
export class Proximity {
  /** Open parts of the screen that are used with fingers, which the sensor would take for an ear. */
  private readonly blockers = new Set<string>();
  private readonly facts: () => ProximityFacts;

  constructor(facts: () => ProximityFacts) {
    this.facts = facts;
  }

  /** `forced` overrides only what the camera says. */
  update(forced?: boolean): void {
    const { call, isOnCamera, isMinimised } = this.facts();
    const isForEar = isAudible(call) && call?.getAudioPath() !== AudioPaths.SPEAKER;
    monitorProximity(isForEar && (forced ?? !isOnCamera) && this.blockers.size === 0 && !isMinimised);
  }

  disallow(key: string | undefined, isDisallowed: boolean): void {
    if (key && isDisallowed) this.blockers.add(key);
    else if (key) this.blockers.delete(key);
    this.update();
  }
}
