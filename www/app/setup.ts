/*
 * Puts the client together at startup. It first fills the shared objects through which modules
 * reach each other, such as `kivo` and `SERVICES`, then registers the views and items, and then
 * subscribes handlers to the events of the bus. The `App` is made after all of that, so its
 * constructor already finds the views and handlers in place.
 */
import { CALLS } from './calls/index.ts';
import { forgetKeptProperties } from './calls/model/pending-properties.ts';
import { UserContainer } from './views/user/user-container.ts';
import { defineContainer } from './items/registry.ts';
import { connectFloors } from './application/floors.ts';
import { App } from './application/app.ts';
import { bridge } from './core/bridge/index.ts';
import { Messenger, on } from './core/bus.ts';
import { domOperations } from './core/dom/operations.ts';
import { followFocus } from './core/input/focus.ts';
import { kivo } from './core/kivo.ts';
import { installFormat, namespace } from './core/namespace.ts';
import { slots } from './core/slots.ts';
import { DATASTORE_WEBSQL } from './store/sql/index.ts';
import { nativeAnswers } from './device/plugin/index.ts';
import { installPromiseTracing } from './core/tracing/promise-trace.ts';
import { screens } from './application/screens.ts';
import { ViewFactory } from './core/view/view-factory.ts';
import { setScreens, View } from './core/view/view.ts';
import { publishGlobals } from './globals.ts';
import { SERVICES } from './server/services/index.ts';
import { operations } from './server/services/operations.ts';
import { MainView } from './views/main/main-view.ts';
import { ViewRoot } from './views/main/pages/view-root.ts';
import { ViewSetting } from './views/settings/view.ts';
import { defineItems } from './items/index.ts';
import { onChannelChange } from './shortcuts/channels.ts';
import { startRenewal } from './deploy/cloud-sign-in/renewal-timer.ts';
import { WHITELIST } from './presence/allowed/index.ts';
import { showOthersAsUnknown } from './presence/unknown.ts';
import { WSP } from './server/socket/index.ts';
import { followLink } from './server/socket/lost-link.ts';
import { endMeeting } from './application/model/session-status.ts';
import { resumePoll as resumeAdhocPoll } from './meet/adhoc/joining.ts';
import { onTokenRenewed } from './meet/service/login.ts';
import { restoreMeet, resumePoll as resumeMeetPoll } from './meet/channel-meets/joining.ts';
import { followForms } from './widgets/dialogs/half-filled.ts';

/** Modules only define when they load; this puts them together, in the one order that works. */
export function setUp(): void {
  installFormat();
  connectFloors();
  // Where two of these sources have the same name, the later one wins, so their order matters.
  Object.assign(kivo, namespace, bridge, nativeAnswers, domOperations);
  Object.assign(SERVICES, operations);
  slots.DATASTORE_WEBSQL = DATASTORE_WEBSQL;
  installPromiseTracing();
  followFocus();
  followForms();
  // Handing the function over here spares the bus an import of the views.
  Messenger.setViewTree(View.sendBroadcastMessage);
  setScreens(screens);
  // Registers a function, so the view is built when that is called. The exclamation marks here and
  // below are promises to the type checker and test nothing at run time: main and root need a
  // message, root and settings a parent.
  ViewFactory.registerClass('main', (initMsg, container) => new MainView(initMsg!, container));
  ViewFactory.registerClass(
    'root',
    (initMsg, container, parent) => new ViewRoot(initMsg!, container, parent!),
  );
  ViewFactory.registerClass(
    'settings',
    (initMsg, container, parent, tag) => new ViewSetting(initMsg, container, parent!, tag),
  );
  defineItems();
  defineContainer('USER', { UserContainer });
  on('davava-change', onChannelChange);
  // Nobody waits for the restored meeting; `void` marks the promise as dropped on purpose.
  on('loggedIn', () => void restoreMeet());
  on('appResumed', resumeMeetPoll);
  on('appResumed', resumeAdhocPoll);
  // The link is followed both on status messages and when the app resumes.
  on(WSP.STATUS_MESSAGE, followLink);
  on('appResumed', followLink);
  // A lost connection has four separate handlers: presence, the session's meeting, the calls and
  // the kept call properties. A new model whose data depends on the connection can add its own
  // beside them.
  on('wspConnectionLost', showOthersAsUnknown);
  on('wspConnectionLost', endMeeting);
  // The arrow function keeps `CALLS` as the receiver and doesn't pass on the event's data.
  on('wspConnectionLost', () => CALLS.clearCtiCalls());
  on('wspConnectionLost', forgetKeptProperties);
  on('cloudTokenDue', startRenewal);
  on('channelTokenRenewed', onTokenRenewed);
  // Passes on just these two fields, so a further field of the event has to be added here too.
  on('markWhiteListRequestAsRead', ({ contactLogin, element }) =>
    WHITELIST.markWhiteListRequestAsRead({ contactLogin, element }),
  );
  // The start after a login reads and writes flags on `kivo.app`, so this must have happened
  // before any login.
  kivo.app = new App();
  publishGlobals();
}
