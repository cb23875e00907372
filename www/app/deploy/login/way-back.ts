import { nullFunc } from '../../core/namespace.ts';
import { askView, viewState, type OptionalName } from '../view-state.ts';

// What the page that only waits offers after a while. Each function gives another one, which the caller runs when the
// wait is over: that takes the offer back.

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

/**
 * Offers the way back to what was typed. Not from the settings: there it would end the session that the app has
 * meanwhile.
 */
export const offerWayBack = (): (() => void) =>
  viewState.init.changeCredentials ? nullFunc : showAfter(LONG_WAIT, 'spinnerCancel');

/** Offers to try again, on a device that logs in alone. */
export const offerRetry = (): (() => void) => showAfter(PATIENCE, 'spinnerRetry');

/** Says that something may be wrong. The login goes on meanwhile, as the server may only be slow. */
export const tellTrouble = (): (() => void) => showAfter(PATIENCE, 'spinnerTrouble');
