import { nullFunc } from '../../core/namespace.ts';
import { askView, viewState, type OptionalName } from '../view-state.ts';

// Options that the waiting page offers after a while. Each function returns another one, which hides the option after
// the wait.

/** In ms. */
const LONG_WAIT = 5000;
/** After this time, the user is told that something may be wrong, in ms. */
export const PATIENCE = 10_000;

function showAfter(wait: number, controlName: OptionalName): () => void {
  const show = (visible: boolean) => askView({ message: 'setControlVisibility', controlName, visible });
  const timer = setTimeout(() => show(true), wait);
  return () => {
    clearTimeout(timer);
    show(false);
  };
}

/** Offers to go back to the form. Not in the settings, as that would end the running session. */
export const offerWayBack = (): (() => void) =>
  viewState.init.changeCredentials ? nullFunc : showAfter(LONG_WAIT, 'spinnerCancel');

/** Offers a retry of an automatic login. */
export const offerRetry = (): (() => void) => showAfter(PATIENCE, 'spinnerRetry');

/** Says that something may be wrong. The login goes on, as the server may only be slow. */
export const tellTrouble = (): (() => void) => showAfter(PATIENCE, 'spinnerTrouble');
