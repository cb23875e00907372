import { build } from '../../core/build.ts';
import * as namespace from '../../core/namespace.ts';
import { nameInOrder, nameText, type Named } from '../../core/utils/names.ts';
import * as dialogs from '../../widgets/dialogs/ok-dialogs.ts';
import * as notices from '../../widgets/notices/notices.ts';

// What hosts call as `Utils`, and nothing else. The app's own code imports the functions from where they are. Who renames
// one keeps its old name for hosts here: `export { newName as oldName }`.

export { getGroupSuffixed, getIconsForDestination, getNumberToCall } from '../../calls/call-texts.ts';
export {
  checkIfSoftphoneIsUseInElsewhereOrDisabled,
  getAvailableDialables,
  updateDialablesBasedOnStatus,
} from '../../calls/dial/usable-phones.ts';
export { redrawElement } from '../../core/dom/elements.ts';
export { format as formatLocaleStr, nullFunc, reportException } from '../../core/namespace.ts';
export { detectNotchedIOSDevice, IS_DESKTOP_CLIENT, isIpad } from '../../core/platform.ts';
export {
  appURL,
  getImagePath,
  isPhoneNumber,
  isValidUrlEntry,
  isValidWebUrl,
  noTrailingSlashUrl,
  openUrl,
  parseUrlParameters,
  urlEncode,
  validateEmail,
} from '../../core/utils/addresses.ts';
export { areSameDay, convertTimeStamp, createCalCode, createCalCodeRaw } from '../../core/utils/calendar.ts';
export {
  compareChatElements,
  conversationFromDbRow,
  participantsForDb,
  participantsFromDb,
} from '../../core/utils/chat-rows.ts';
export {
  convertUPN,
  createRealUUID,
  createRealUUID as createUUID,
  decodeBase64Unicode,
  encodeBase64,
  makeBasicAuth,
  unmakeBasicAuth,
} from '../../core/utils/credentials.ts';
export {
  launchNativeApp,
  resizeTOWindow,
  setToTopMost,
  showMainWindow,
} from '../../core/utils/desktop-shell.ts';
export { getLangCode, languageCode, reverseString } from '../../core/utils/language-codes.ts';
export {
  getDisplayString,
  setContactColor,
  sortAlphabetically,
  sortStatusesAlphabetically,
} from '../../core/utils/names.ts';
export {
  addToParent,
  ARIA_ROLE,
  copyText,
  getSelectionText,
  getStyle,
  isInputFocused,
  removeSelection,
} from '../../core/utils/page.ts';
export { TO_WINDOW_RESOLUTION } from '../../core/utils/phone-window.ts';
export {
  applyDiff,
  deepCopy,
  diff,
  getNestedProp,
  removeFromArray,
  stringifyError,
} from '../../core/utils/records.ts';
export { loadScript } from '../../core/utils/scripts.ts';
export { condenseMatches, highlightText, searchFilter } from '../../core/utils/search.ts';
export { executePromiseList, makeTimeLoggingFunc, timeDifference } from '../../core/utils/steps.ts';
export { longerTap, scrollTop } from '../../core/utils/touch.ts';
export { compareVersionNumbers, isBetweenVersions, isMinServer } from '../../core/utils/versions.ts';
export {
  getPersistState,
  makePersistState,
  removePersistState,
  setToken,
} from '../../server/settings/sign-in-state.ts';
export { CLOUD_SERVER_FILE_INFO } from '../../server/settings/versions/update-server.ts';
export {
  isAndroidPushEnabled,
  isDualModeChat,
  isGroupPickupCall,
  isKolbrekPbx,
  isRayBaumActivated,
  isWalkthroughShownForBasicUser,
  oneNumberServiceActive,
} from '../../server/user/gates.ts';
export { isCallthroughDestination } from '../../server/user/numbers/callthrough.ts';
export { userProfileChangeRestartClient } from '../../server/user/profile.ts';

export const CLOUD_SERVER_URI = build.settings.cloudServerUri;

/** Gives the operation's result; none when it fails. */
export function tryCall<Args extends unknown[], Result>(
  operation: (...args: Args) => Result,
  ...args: Args
): Result | undefined {
  let result: Result | undefined;
  namespace.tryCall(() => (result = operation(...args)));
  return result;
}

export function getNameInOrder(contact: Named, asText = false, natural = false) {
  return asText ? nameText(contact, natural) : nameInOrder(contact, natural);
}

export const showToast = (message: string, title?: string) => dialogs.showToast(message, title);
export const autoDismissToast = (message: string) => notices.autoDismissToast(message);
