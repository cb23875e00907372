import { LocationScreen } from '../model/constants.ts';
import type { LocationError } from '../model/records.ts';

interface Situation {
  screen: LocationScreen;
  error: LocationError | undefined;
  isVirtual: boolean;
  hasUpdate: boolean;
}

/** Decides which parts the page shows. */
export function piecesOf({ screen, error, isVirtual, hasUpdate }: Situation) {
  const lacksHelper = error?.code === 'NetworkHelperNotInstalled';
  const isForm = screen === LocationScreen.SetLocation;
  return {
    helperBanner: !isVirtual && (lacksHelper || hasUpdate),
    virtualNotice: isVirtual && !isForm,
    error: Boolean(error) && !lacksHelper,
    loading: !isVirtual && !error && screen === LocationScreen.GettingSavedLocation,
    current: !lacksHelper && screen === LocationScreen.CurrentLocation,
    list: !lacksHelper && !isForm,
    form: !lacksHelper && isForm,
  };
}
