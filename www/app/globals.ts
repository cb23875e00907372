import { App } from './core/application/app.ts';
import { onSize } from './core/application/layout.ts';
import { lifecycleEntries } from './core/application/lifecycle.ts';
import { pushTypeDetail } from './core/application/notification-actions.ts';
import { onStdLoad } from './core/application/start.ts';
import { qd$ } from './core/bridge/promises.ts';
import { Messenger } from './core/bus.ts';
import { eventOperations, templateBuilders, transitionOperations } from './core/dom.ts';
import { FULLSCREEN } from './core/fullscreen.ts';
import { holdoff } from './core/holdoff.ts';
import { kivo } from './core/kivo.ts';
import { loadLocale } from './core/language.ts';
import { Locale } from './core/locale.ts';
import { LOG } from './core/log.ts';
import { METRICS } from './core/metrics.ts';
import { _onBack, nullFunc, reportException, tryCall } from './core/namespace.ts';
import { PROTOCOLCHECK } from './core/protocol-check.ts';
import { slots } from './core/slots.ts';
import { Swiper } from './core/swiper.ts';
import { globalFunctions } from './core/text/index.ts';
import { alt, logCumulativeCheckpoint, logRequestTime } from './core/usage-metrics.ts';
import { Utils } from './core/utils/index.ts';
import { ViewUtils } from './core/view-utils.ts';
import { View } from './core/view.ts';
import * as serverErrors from './server/errors.ts';
import { WZAUTHMODEL } from './deploy/cloudSignIn/index.ts';
import { DEPLOYU } from './deploy/deployu.ts';
import { ContactRelatedContent } from './items/person/ContactRelatedContent.ts';
import { CONTENT } from './items/registry.ts';
import { COMMS } from './server/http/index.ts';
import { MODEL } from './server/model/index.ts';
import { SERVICES } from './server/services/index.ts';
import { SETTINGS } from './server/settings/index.ts';
import { replaceSettings, settings } from './server/settings/tree.ts';
import { WSP } from './server/socket/index.ts';
import { RavOroSocket } from './server/socket/reconnecting.ts';
import { USER } from './server/user/index.ts';
import { ContactHelper } from './store/contactHelper.ts';
import { ContactQuery } from './store/contactQuery.ts';
import { CONTACTS } from './store/contacts.ts';
import { DATASTORE, useDatastore } from './store/datastore.ts';
import { DATASTORE_IDB } from './store/idb/index.ts';
import { IMAGE_CACHE } from './store/imageCache.ts';
import { PHONE_CACHE } from './store/phoneIndex.ts';
import { STORAGE } from './store/storage.ts';
import { PRESENCE } from './views/presence/index.ts';
import { screenStack } from './views/main/history.ts';
import { MAINMENU } from './views/menu/index.ts';
import { button, buttonTable } from './views/widgets/button.ts';
import { Chooser } from './views/widgets/chooser.ts';
import { DeleteSlider } from './views/widgets/delete-slider.ts';
import { dialogBase } from './views/widgets/dialog-base.ts';
import { DialogUtils } from './views/widgets/dialog-utils.ts';
import { choiceListDialog, InfoDialog } from './views/widgets/dialogs.ts';
import { dropdown } from './views/widgets/dropdown.ts';
import { Input } from './views/widgets/input.ts';

/**
 * All that the host shell, embedded pages and tests reach on the window, in one list. The app's own code
 * imports instead.
 */
export const globals = {
  // The host shell calls these.
  onStdLoad,
  _onSize: onSize,
  _onBack,
  ...lifecycleEntries,
  onLoadFileRequest: (url: string): boolean => kivo.app.onLoadFileRequest(url),
  onUserClickedShowDravix: () => Messenger.sendBroadcastMessage({ name: 'showDravixTOClicked' }),

  kivo,
  App,
  Locale,
  LOG,
  METRICS,
  SETTINGS,
  COMMS,
  SERVICES,
  USER,
  WSP,
  RavOroSocket,
  MODEL,
  DEPLOYU,
  WZAUTHMODEL,
  resetForNewLogin: WZAUTHMODEL.resetForNewLogin,
  ...serverErrors,
  DATASTORE_IDB,
  STORAGE,
  CONTACTS,
  ContactHelper,
  ContactQuery,
  PHONE_CACHE,
  IMAGE_CACHE,
  PRESENCE,
  CONTENT,
  ContactRelatedContent,
  VIEW: View,
  VIEW_UTILS: ViewUtils,
  button,
  buttonTable,
  Chooser,
  dropdown,
  Input,
  DeleteSlider,
  dialogBase,
  choiceListDialog,
  InfoDialog,
  DialogUtils,
  FULLSCREEN,
  PROTOCOLCHECK,
  Swiper,
  holdoff,
  alt,
  logRequestTime,
  logCumulativeCheckpoint,
  qd$,
  Utils,
  UTILS: Utils,
  RAVORO: { UTILS: Utils },

  /** These two take functions; the bus's own operations of the same names take objects. */
  addAppMessageListener: Messenger.addAppMessageListenerFunc,
  removeAppMessageListener: Messenger.removeAppMessageListenerFunc,

  nullFunc,
  tryCall,
  reportException,
  loadLocale,
  templates: templateBuilders,
  ...eventOperations,
  ...transitionOperations,
  ...globalFunctions,

  screenStack,
  MAINMENU,
  pushTypeDetail,
  __userInputEnabled: true,
  SHORTCUT_URL: 0,
  SHORTCUT_CONTACT: 1,
  SHORTCUT_PHONE: 2,
};

export function publishGlobals(): void {
  Object.assign(globalThis, globals, { global: globalThis });

  // What is replaced as a whole is read anew each time.
  Object.defineProperty(globalThis, 'settings', {
    configurable: true,
    get: () => settings,
    set: replaceSettings,
  });
  Object.defineProperty(globalThis, 'DATASTORE', {
    configurable: true,
    get: () => DATASTORE ?? null,
    set: useDatastore,
  });
  for (const name of Object.keys(slots) as (keyof typeof slots)[]) {
    Object.defineProperty(globalThis, name, {
      configurable: true,
      get: () => slots[name],
      set(facility: never) {
        slots[name] = facility;
      },
    });
  }
}
