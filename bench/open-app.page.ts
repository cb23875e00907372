import { installBrowserHost } from '../www/host/index.ts';
import { en } from '../www/lang/en.ts';
import { setUp } from '../www/app/setup.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { settings } from '../www/app/core/settings/tree.ts';
import { pause } from '../www/app/core/utils/waiting.ts';
import { ViewUtils } from '../www/app/core/view/view-utils.ts';
import { MainView } from '../www/app/views/main/main-view.ts';

/** Opens the main view with its call screens, without a server. `prepare` is called just before. */
export async function openApp(prepare?: () => void): Promise<void> {
  installBrowserHost();
  setUp();
  while (!ViewUtils.mainDiv) await pause(5);
  Object.assign(Locale, en);
  Object.assign(kivo, { log() {} });
  settings.fullCTIEnabled = true;
  prepare?.();
  new MainView({}, ViewUtils.mainDiv);
}
