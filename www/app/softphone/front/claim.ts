import { LOG } from '../../core/log.ts';
import { claimStates } from '../constants.ts';
import { front } from './state.ts';
import { shutdownStack, startSoftphone } from './uses.ts';

// This client asks the server for no claims yet: each device registers, and the call server rings them all.

/** 1: this device may register. 2: another one has the line. */
export type ClaimResult = 1 | 2;

export function prepareClaim(): void {
  if (front.claim !== claimStates.CS_ClaimsDisabledGone) front.claim = claimStates.CS_ClaimsDisabled;
}

export function claimRegistration(force: boolean): Promise<ClaimResult> {
  LOG.i('PSP', `claimRegistration(${force}) claims are disabled - starting the softphone`);
  return Promise.resolve(1);
}

export function onClaimResult(result: ClaimResult): void {
  LOG.i('PSP', `onClaimResult(${result})`);
  if (result === 1) startSoftphone(true);
  else shutdownStack();
}

export function claimFinished(): void {
  LOG.i('PSP', 'claimFinished()');
}

export function releaseClaim(): Promise<unknown> {
  LOG.i('PSP', 'releaseClaim()');
  return Promise.resolve();
}

export function registrationChanged(notification: { message?: object }): void {
  if (!notification?.message) return;
  LOG.e('PSP', `registrationChanged() claims are disabled: ${JSON.stringify(notification.message)}`);
}
