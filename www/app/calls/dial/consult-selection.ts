import { send } from '../../core/bus.ts';
import type { Callee } from './dialer.ts';

// The softphone's transfer waits for the user to pick a number, anywhere in the app.

let isSelecting = false;

export function isClientInConsultState(): boolean {
  return isSelecting;
}

export function startPspSelection(): void {
  isSelecting = true;
  send('showHidePSPCallPage', { msg: { action: 'hide', showPage: 'contacts' } });
}

export function endPspSelection(): void {
  if (!isSelecting) return;
  isSelecting = false;
  send('pspCancelConsult');
}

export function selectForTransfer(transferNumber: string, contact: Callee): void {
  isSelecting = false;
  send('pspStartTransfer', { contact, transferNumber });
  send('showHidePSPCallPage', { msg: { action: 'show' } });
}
