import { askView, viewState } from '../view-state.ts';

/** In ms. */
const LONG_WAIT = 5000;

/** Who has waited for so long may cancel, until the wait is over: then the caller runs what this gives. */
export function offerWayBack(): () => void {
  const offer = (visible: boolean) =>
    askView({ message: 'setControlVisibility', controlName: 'spinnerCancel', visible });
  // From the settings, Cancel would end the session that the app has meanwhile.
  const timer = viewState.init.changeCredentials ? undefined : setTimeout(() => offer(true), LONG_WAIT);
  return () => {
    clearTimeout(timer);
    offer(false);
  };
}
