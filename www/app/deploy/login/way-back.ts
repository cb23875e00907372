import { nullFunc } from '../../core/namespace.ts';
import { askView, viewState, type OptionalName } from '../view-state.ts';

// What the page that only waits offers after a while. Each lasts until the wait is over: then the caller runs what it
// gives.

/** In ms. */
const LONG_WAIT = 5000;
/** Nobody waits longer, in ms, without reading that something is wrong. */
export const PATIENCE = 10_000;

function showAfter(wait: number, controlName: OptionalName): () => void {
  const show = (visible: boolean) => askView({ message: 'setControlVisibility', controlName, visible });
  const timer = setTimeout(() => show(true), wait);
  return () => {
    clearTimeout(timer);
    show(false);
  };
}

/** Back to what was typed. From the settings, that would end the session that the app has meanwhile. */
export const offerWayBack = (): (() => void) =>
  viewState.init.changeCredentials ? nullFunc : showAfter(LONG_WAIT, 'spinnerCancel');

/** For a device that logs in alone. */
export const offerRetry = (): (() => void) => showAfter(PATIENCE, 'spinnerRetry');

/** The login goes on meanwhile: the server may only be slow. */
export const tellTrouble = (): (() => void) => showAfter(PATIENCE, 'spinnerTrouble');
