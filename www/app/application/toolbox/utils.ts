import { build } from '../../core/build.ts';
import * as namespace from '../../core/namespace.ts';
import { nameInOrder, nameText, type Named } from '../../core/text/names.ts';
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
export {
  launchNativeApp,
  resizeTOWindow,
  setToTopMost,
  showMainWindow,
} from '../../core/bridge/desktop-shell.ts';
export { TO_WINDOW_RESOLUTION } from '../../core/bridge/phone-window.ts';
export { redrawElement } from '../../core/dom/elements.ts';
export {
  addToParent,
  ARIA_ROLE,
  copyText,
  getSelectionText,
  getStyle,
  isInputFocused,
  removeSelection,
} from '../../core/dom/page.ts';
export { scrollTop } from '../../core/dom/scrolling.ts';
export { longerTap } from '../../core/input/long-press.ts';
export { format as formatLocaleStr, nullFunc, reportException } from '../../core/namespace.ts';
export { loadScript } from '../../core/own-files.ts';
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
} from '../../core/text/addresses.ts';
export { decodeBase64Unicode, encodeBase64 } from '../../core/text/bytes.ts';
export { getLangCode, languageCode, reverseString } from '../../core/text/language-codes.ts';
export {
  getDisplayString,
  setContactColor,
  sortAlphabetically,
  sortStatusesAlphabetically,
} from '../../core/text/names.ts';
export { condenseMatches, highlightText, searchFilter } from '../../core/text/search.ts';
export { areSameDay } from '../../core/text/times.ts';
export { makeTimeLoggingFunc, timeDifference } from '../../core/tracing/durations.ts';
export {
  applyDiff,
  deepCopy,
  diff,
  getNestedProp,
  removeFromArray,
  stringifyError,
} from '../../core/utils/records.ts';
export { executePromiseList } from '../../core/utils/steps.ts';
export { createRealUUID, createRealUUID as createUUID } from '../../core/utils/uuid.ts';
export { convertTimeStamp, createCalCode, createCalCodeRaw } from '../../presence/calendar-code.ts';
export { convertUPN, makeBasicAuth, unmakeBasicAuth } from '../../server/basic-auth.ts';
export {
  getPersistState,
  makePersistState,
  removePersistState,
  setToken,
} from '../../server/settings/sign-in-state.ts';
export {
  compareVersionNumbers,
  isBetweenVersions,
  isMinServer,
} from '../../server/settings/versions/compare.ts';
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
export {
  compareChatElements,
  conversationFromDbRow,
  participantsForDb,
  participantsFromDb,
} from '../../store/chat-rows.ts';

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
