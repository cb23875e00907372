import { neighbours } from '../../neighbours.ts';
import { CLOUD_SERVER_FILE_INFO } from '../../server/settings/update-server.ts';
import { build } from '../build.ts';
import { redrawElement } from '../elements.ts';
import { format, nullFunc, reportException, tryCall } from '../namespace.ts';
import * as addresses from './addresses.ts';
import * as calendar from './calendar.ts';
import * as callTexts from './call-texts.ts';
import * as callthrough from './callthrough.ts';
import * as chatRows from './chat-rows.ts';
import * as credentials from './credentials.ts';
import * as desktopShell from './desktop-shell.ts';
import * as dialables from './dialables.ts';
import * as gates from './gates.ts';
import * as names from './names.ts';
import * as page from './page.ts';
import { userProfileChangeRestartClient } from './profile.ts';
import * as records from './records.ts';
import { loadScript } from './scripts.ts';
import * as search from './search.ts';
import * as signInState from './sign-in-state.ts';
import * as steps from './steps.ts';
import * as texts from './texts.ts';
import * as touch from './touch.ts';
import * as versions from './versions.ts';
import { DialogUtils } from '../../views/widgets/dialog-utils.ts';

/** The toolbox for hosts and for names that are called by text. The app's own code imports the functions. */
export const Utils = {
  nullFunc,
  CLOUD_SERVER_URI: build.settings.cloudServerUri,
  CLOUD_SERVER_FILE_INFO,
  get TO_WINDOW_RESOLUTION() {
    return neighbours.TO_WINDOW_RESOLUTION;
  },

  ...versions,
  ...gates,
  ...dialables,
  ...callthrough,
  ...callTexts,
  ...steps,
  ...records,
  ...chatRows,
  ...names,
  ...texts,
  ...search,
  ...calendar,
  ...addresses,
  ...credentials,
  ...signInState,
  ...page,
  ...touch,
  ...desktopShell,
  loadScript,
  redrawElement,
  userProfileChangeRestartClient,
  formatLocaleStr: format,
  reportException,

  /** Gives the operation's result; none when it fails. */
  tryCall<Args extends unknown[], Result>(
    operation: (...args: Args) => Result,
    ...args: Args
  ): Result | undefined {
    let result: Result | undefined;
    tryCall(() => (result = operation(...args)));
    return result;
  },

  getNameInOrder(contact: names.Named, asText = false, natural = false) {
    return asText ? names.nameText(contact, natural) : names.nameInOrder(contact, natural);
  },

  createUUID: credentials.createRealUUID,

  showToast: (message: string, title?: string) => DialogUtils.showToast(message, title),
  autoDismissToast: (message: string) => DialogUtils.autoDismissToast(message),
};
