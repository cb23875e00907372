import { build } from '../../core/build.ts';
import { on, post } from '../../core/bus.ts';
import { unasked } from '../../core/input/late-press.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import { RAYBAUM } from '../../e911/index.ts';
import { isRayBaumActivated } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import { showToast } from '../../widgets/dialogs/ok-dialogs.ts';

/** Shows the emergency location's indicator in the element for as long as the account has that service. */
export function followLocationService(place: HTMLElement, signal: AbortSignal): void {
  /** The kind of provider for which the component was loaded. It can't be loaded for another without a restart. */
  let provider: unknown;
  const activate = () => {
    provider ??= USER.account.locationServerType;
    if (signal.aborted || !isRayBaumActivated() || place.hasChildNodes()) return;
    if (build.win10 || build.osx) RAYBAUM.launchNetworkHelper();
    RAYBAUM.init();
    place.append(RAYBAUM.getInstance()!);
    redrawSettings();
  };
  const reconfigure = () => {
    if (USER.raybaumScriptLoaded().state !== 'fulfilled') {
      USER.loadRaybaumScript().promise.then(activate, nullFunc);
      return;
    }
    if (place.hasChildNodes()) {
      RAYBAUM.reconfigureComponent(isRayBaumActivated());
    } else {
      if (provider !== USER.account.locationServerType) askForRestart();
      activate();
    }
    redrawSettings();
  };
  USER.raybaumScriptLoaded().promise.then(activate, nullFunc);
  on('reconfigureRayBaum', reconfigure, signal);
}

function askForRestart(): void {
  unasked();
  showToast(Locale.S.ServiceProviderChangedTitle, Locale.S.EmergencyLocation, {
    onClose: () => kivo.app.restart(),
  });
}

/** Brings the settings up to date, which may be open and have a page for the service. */
const redrawSettings = () => post('menuItemsRefresh');
