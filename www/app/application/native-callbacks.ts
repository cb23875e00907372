import { CHATMODEL } from '../chat/index.ts';
import { PUSH_HANDLER } from '../cloud/push/index.ts';
import { DATASTORE, type MigratedStore } from '../store/datastore.ts';
import { showToast } from '../widgets/dialogs/ok-dialogs.ts';
import { build } from '../core/build.ts';
import { post } from '../core/bus.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { slots } from '../core/slots.ts';
import { onLocalNotifAction } from './requests/notification-actions.ts';
import { PSP } from '../softphone/index.ts';

/** By this name the server knows the app that the push goes to. */
const PUSH_APP = 'com.vorlund.zamng';

/** The shell's code for a sign-in page of the cloud whose host can't be found. */
const UNKNOWN_HOST = '1';

/** Also comes before the app knows whether its server can push. */
function onPushRegistered(token: string): void {
  if (build.ios) PSP.onPushRegistered(token);
  else if (build.android) PUSH_HANDLER.pushCallback({ type: 'pushToken', env: '', appId: PUSH_APP, token });
}

/** What the host shell calls on `kivo.app`, by these names. */
export const nativeCallbacks = {
  _pushRegistered: onPushRegistered,
  _pushRegFailed(error: unknown): void {
    LOG.e('App', `Push registration failed: ${error}`);
    PUSH_HANDLER.onRegistrationFailed();
  },
  _pushUnregistered: nullFunc,
  _pushUnregFailed: nullFunc,
  _localNotif: nullFunc,
  _push: onLocalNotifAction,
  _onLocalNotifAction: onLocalNotifAction,
  _statusBarTapped: (): void => post('scrollTop'),

  // A phone's shell hands over the database of an earlier version.
  onMigrationData(rows: string, table: MigratedStore): void {
    LOG.d('App', `onMigrationData called for table ${table}`);
    DATASTORE?.onMigrationData?.(rows, table);
  },
  /** Starts the chats with what there is, also where a table could not be taken over. */
  async onMigrationFinished(): Promise<void> {
    const tables = Object.values(DATASTORE?.dbMigrationDeferred ?? {});
    await Promise.allSettled(tables.map(({ promise }) => promise));
    LOG.d('App', 'onMigrationFinished -> actually finished, start chat model');
    await CHATMODEL.onStart();
  },

  onAuthLoadFailure(code: string, text: string): void {
    LOG.i('App', `ferrun authentication url loading failed : ${code} ; ${text}`);
    if (!build.win10 || code !== UNKNOWN_HOST || !text) return;
    slots.PLATFORM_PLUGIN?.foregroundApp();
    showToast(Locale.S.DnsError, Locale.S.NetworkError);
  },
};
