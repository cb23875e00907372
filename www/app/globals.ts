import * as groupReach from './chat/group-reach.ts';
import { PUSH_HANDLER } from './cloud/push/index.ts';
import { PHOTO } from './store/photo.ts';
import { STATUS } from './presence/status/index.ts';
import { bridge } from './core/bridge/index.ts';
import { CHATMODEL } from './chat/index.ts';
import { NOTIFICATIONS } from './device/notices/index.ts';
import { sendDiagnostics, sendDiagnosticsEmail } from './device/diagnostics.ts';
import { App } from './application/app.ts';
import { hostForms } from './application/host-forms.ts';
import { onSize } from './core/view/layout.ts';
import { lifecycleEntries } from './application/lifecycle.ts';
import { pushTypeDetail } from './application/requests/notification-actions.ts';
import { onStdLoad } from './application/start.ts';
import { DIALER } from './calls/dial/dialer.ts';
import { PHONE_UI } from './calls/dial/phone-ui.ts';
import { PHONE } from './calls/dial/phone.ts';
import { CALLTHROUGH_HANDLER } from './calls/dial/callthrough.ts';
import { PICKUPCALL } from './calls/pickup.ts';
import { CALLS } from './calls/index.ts';
import { DTMF_SEQUENCE_PLAYER } from './calls/sound/dtmf-player.ts';
import { TONES } from './calls/sound/tones.ts';
import { qd$ } from './core/bridge/promises.ts';
import { Messenger, send } from './core/bus.ts';
import { eventOperations, templateBuilders } from './core/dom/operations.ts';
import { FULLSCREEN } from './core/view/fullscreen.ts';
import { holdoff } from './core/utils/holdoff.ts';
import { kivo } from './core/kivo.ts';
import { loadLocale } from './core/language.ts';
import { Locale } from './core/locale.ts';
import { LOG } from './core/log.ts';
import { METRICS } from './core/view/metrics.ts';
import { _onBack, nullFunc, reportException, tryCall } from './core/namespace.ts';
import { PROTOCOLCHECK } from './core/bridge/protocol-check.ts';
import { slots } from './core/slots.ts';
import { Swiper } from './core/input/swiper.ts';
import * as globalFunctions from './application/toolbox/global-functions.ts';
import { alt, logCumulativeCheckpoint, logRequestTime } from './core/tracing/usage-metrics.ts';
import * as toolbox from './application/toolbox/utils.ts';
import { ViewUtils } from './core/view/view-utils.ts';
import { View } from './core/view/view.ts';
import { WZAUTHMODEL } from './deploy/cloud-sign-in/index.ts';
import { DEPLOYU } from './deploy/deployu.ts';
import { ContactRelatedContent } from './items/person/contact-related-content.ts';
import { CONTENT } from './items/registry.ts';
import { COMMS } from './server/http/index.ts';
import { MODEL } from './application/model/index.ts';
import { SERVICES } from './server/services/index.ts';
import { SETTINGS } from './server/settings/index.ts';
import { replaceSettings, settings } from './core/settings/tree.ts';
import { WSP } from './server/socket/index.ts';
import { RavOroSocket } from './server/socket/reconnecting.ts';
import { USER } from './server/user/index.ts';
import { ContactHelper } from './store/contacts/helper.ts';
import { ContactQuery } from './store/contacts/query.ts';
import { CONTACTS } from './store/contacts/index.ts';
import { DATASTORE, useDatastore } from './store/datastore.ts';
import { DATASTORE_IDB } from './store/idb/index.ts';
import { IMAGE_CACHE } from './store/image-cache.ts';
import { PHONE_CACHE } from './store/numbers/phone-index.ts';
import { STORAGE } from './store/storage.ts';
import { PRESENCE } from './presence/index.ts';
import { CALL_UI } from './calls/ui/index.ts';
import { screens } from './application/screens.ts';
import { screenStack } from './views/main/pages/settings-history.ts';
import { MAINMENU } from './views/menu/index.ts';
import { button, buttonTable } from './widgets/button.ts';
import { Chooser } from './widgets/dialogs/chooser.ts';
import { DeleteSlider } from './widgets/swiping/delete-slider.ts';
import { dialogBase } from './widgets/dialogs/dialog-base.ts';
import { DialogUtils } from './widgets/dialogs/dialog-utils.ts';
import { choiceListDialog, InfoDialog } from './widgets/dialogs/dialogs.ts';
import { dropdown } from './widgets/menus/dropdown.ts';
import { Input } from './widgets/input.ts';
import { GROUPS } from './store/groups/index.ts';
import { SHORTCUTS } from './shortcuts/index.ts';
import { QuickLaunch } from './widgets/quick-launch.ts';
import { UpdateShortcutDialog } from './items/shortcut/update-dialog.ts';
import { SelectContactsRequest } from './items/person/select-contacts-request.ts';
import { CALL_LOGS } from './calls/history/index.ts';
import { VOICEMAIL } from './calls/voicemail/index.ts';
import { CallContent } from './items/calls/call-content.ts';
import { VoicemailContent } from './items/calls/voicemail-content.ts';
import { CallQuery } from './calls/history/query.ts';
import { VmQuery } from './calls/voicemail/query.ts';
import { CallLogItem } from './calls/history/entry.ts';
import { PSP } from './softphone/index.ts';
import { WEB_RTC } from './softphone/web/credentials.ts';
import { SEARCHES } from './items/recent-searches.ts';
import { WALKTHROUGHS } from './views/walkthroughs/registry.ts';
import { UserInteraction } from './views/footer/user-interaction.ts';
import { AvailabilityChooser } from './views/footer/availability.ts';
import { setupDialInVoicemail, setupKarvelVoicemail } from './views/voicemail/setup.ts';
import { Ferrun } from './cloud/index.ts';
import { WZ_CHAT_VIEW } from './views/chat/cloud/host/index.ts';
import { RAYBAUM } from './e911/index.ts';
import { MEETAPP_MODEL } from './meet/app-launch/launch.ts';
import { DAVAVA } from './meet/channels/index.ts';
import { DAVAVAJSSDK } from './meet/channels/live-feed.ts';
import { DAVAVACOMMS } from './meet/service/comms.ts';
import { DAVAVASERVICE } from './meet/service/index.ts';
import { RINGGROUP } from './presence/ring-groups.ts';
import { WHITELIST } from './presence/allowed/index.ts';
import { LOCATIONS } from './presence/places/index.ts';
import { SCHEDULES } from './presence/schedules.ts';
import { TimePicker } from './views/schedules/time-picker.ts';
import { HomingSpindle } from './widgets/wheel.ts';
import { MEET_MODEL } from './meet/channel-meets/index.ts';
import { ZEBCREATE_MODEL } from './meet/adhoc/index.ts';
import { AVDEVICEMODEL } from './softphone/devices.ts';
import { PSP_IDS, PSP_NAMES } from './softphone/native/ids.ts';
import { PSP_PLUGIN } from './softphone/native/plugin.ts';
import { PSP_HANDLER, PspHandler } from './softphone/native/handler.ts';
import { PSPCALL } from './softphone/native/call.ts';
import { PSPSLOT } from './softphone/native/slot.ts';
import { PSPCALLHANDLER } from './softphone/native/call-handler.ts';
import { PspStack } from './softphone/native/stack.ts';

/** A record of its own, as a module's exports can't be replaced, and hosts may do that. */
const Utils = { ...toolbox };

/**
 * All that the host shell, embedded pages and tests reach on the window, in one list. The app's own code
 * imports instead.
 */
export const globals = {
  // The host shell calls these.
  onStdLoad,
  _onSize: onSize,
  _onBack,
  onBack: _onBack,
  downloadFile: bridge.downloadFile,
  ...lifecycleEntries,
  onLoadFileRequest: (url: string): boolean => kivo.app.onLoadFileRequest(url),
  onUserClickedShowDravix: () => send('showDravixTOClicked'),

  kivo,
  App,
  Locale,
  LOG: Object.assign(LOG, { sendDiagnostics, sendDiagnosticsEmail }),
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
  DATASTORE_IDB,
  STORAGE,
  CONTACTS,
  GROUPS: Object.assign(GROUPS, groupReach),
  VOICEMAIL,
  setupDialInVoicemail,
  setupKarvelVoicemail,
  CALL_LOGS,
  ContactHelper,
  ContactQuery,
  PHONE_CACHE,
  IMAGE_CACHE,
  PRESENCE,
  STATUS,
  SCHEDULES,
  LOCATIONS,
  WHITELIST,
  RINGGROUP,
  PHOTO,
  CALLS,
  CALLTHROUGH_HANDLER,
  PICKUPCALL,
  PHONE,
  PHONE_UI,
  DIALER,
  TONES,
  DTMF_SEQUENCE_PLAYER,
  CHATMODEL,
  Ferrun,
  PUSH_HANDLER,
  WZ_CHAT_VIEW,
  MEETAPP_MODEL,
  DAVAVA,
  DAVAVASERVICE,
  DAVAVACOMMS,
  DAVAVAJSSDK,
  CALL_UI,
  viewinCall: screens.viewinCall,
  viewinCallTO: screens.viewinCallTO,
  viewinboundCall: screens.viewinboundCall,
  viewtransferCall: screens.viewtransferCall,
  viewphonekeypad: screens.viewphonekeypad,
  PSP,
  PSP_IDS,
  PSP_NAMES,
  PSP_PLUGIN,
  PSP_HANDLER,
  PSPCALL,
  PSPSLOT,
  PSPCALLHANDLER,
  PspStack,
  PspHandler,
  AVDEVICEMODEL,
  RAYBAUM,
  WEB_RTC,
  NOTIFICATIONS,
  CONTENT,
  ContactRelatedContent,
  CallLogItem,
  VmQuery,
  CallQuery,
  VoicemailContent,
  CallContent,
  VIEW: View,
  VIEW_UTILS: Object.assign(ViewUtils, { removeClasses: globalFunctions.removeClasses }),
  button,
  buttonTable,
  Chooser,
  dropdown,
  Input,
  DeleteSlider,
  TimePicker,
  HomingSpindle,
  dialogBase,
  choiceListDialog,
  InfoDialog,
  DialogUtils,
  FULLSCREEN,
  PROTOCOLCHECK,
  MEET_MODEL,
  ZEBCREATE_MODEL,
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
  ...globalFunctions,

  screenStack,
  MAINMENU,
  AvailabilityChooser,
  UserInteraction,
  WALKTHROUGHS,
  SEARCHES,
  SelectContactsRequest,
  UpdateShortcutDialog,
  QuickLaunch,
  SHORTCUTS,
  pushTypeDetail,
  __userInputEnabled: true,
  SHORTCUT_URL: 0,
  SHORTCUT_CONTACT: 1,
  SHORTCUT_PHONE: 2,
};

export function publishGlobals(): void {
  Object.assign(globalThis, globals, hostForms, { global: globalThis });
  Object.assign(kivo, { deepCopy: Utils.deepCopy });
  // Read only when somebody asks for it: in a page that may store nothing, `sessionStorage` throws.
  Object.defineProperty(kivo, 'storage', { configurable: true, get: () => sessionStorage });

  // Settings and store are replaced as a whole, so they are read anew each time.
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
    // A host may have brought it before the app's script ran.
    slots[name] ??= (globalThis as unknown as Record<string, never>)[name] ?? null!;
    Object.defineProperty(globalThis, name, {
      configurable: true,
      get: () => slots[name],
      set(facility: never) {
        slots[name] = facility;
      },
    });
  }
}
