import { CHATMODEL } from '../chat/index.ts';
import { DEPLOYU } from '../deploy/deployu.ts';
import { SCHEDULES } from '../presence/schedules.ts';
import { DAVAVA } from '../meet/channels/index.ts';
import { STATUS } from '../presence/status/index.ts';
import { Ferrun } from '../cloud/index.ts';
import { CALLS } from '../calls/index.ts';
import { PHONE } from '../calls/dial/phone.ts';
import { handlePushMessage } from './model/dispatch.ts';
import { USER } from '../server/user/index.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { DATASTORE } from '../store/datastore.ts';
import { build } from '../core/build.ts';
import { post } from '../core/bus.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { slots } from '../core/slots.ts';
import { stringifyError } from '../core/utils/records.ts';
import { pause } from '../core/utils/waiting.ts';
import type { NetworkState } from './app.ts';
import { setUpSoftphone } from './login.ts';
import { noticeNetwork } from './network.ts';
import { GROUPS } from '../store/groups/index.ts';
import { SHORTCUTS } from '../shortcuts/index.ts';
import { CALL_LOGS } from '../calls/history/index.ts';
import { VOICEMAIL } from '../calls/voicemail/index.ts';
import { PSP } from '../softphone/index.ts';
import { WALKTHROUGHS } from '../views/walkthroughs/registry.ts';
import { SEARCHES } from '../items/recent-searches.ts';
import { MEET_MODEL } from '../meet/channel-meets/index.ts';

/** The screens wait so long, in ms, for what they show; longer lists come after. */
const LISTS_MAY_FOLLOW = 300;

const attempt = async (name: string, run: () => unknown): Promise<void> => {
  try {
    await run();
  } catch (error) {
    LOG.e('App', `loginLight: ${name} failed: ${stringifyError(error)}`);
  }
};

/**
 * Opens the app without its server, from what the device holds. Answers false, and leaves everything as it was,
 * when the device holds nothing of the user's.
 */
export async function loginLight(withoutInternet = false): Promise<boolean> {
  LOG.d('App', `loginLight start, withoutInternet: ${withoutInternet}`);
  const { app } = kivo;
  const before = app.networkState;
  Object.assign(app, {
    launchedWithoutServer: true,
    launchedWithoutInternet: withoutInternet,
    networkState: 0,
  });
  DEPLOYU.bypassLogin();
  await attempt('database', () => DATASTORE.onStart(false));
  await attempt('account', () => USER.loadFromDatastore());
  if (!USER.account.contactID) {
    LOG.i('App', 'loginLight: there is nothing to show');
    Object.assign(app, {
      launchedWithoutServer: false,
      launchedWithoutInternet: false,
      networkState: before,
    });
    return false;
  }
  const loaded = startModels().then(finishModels);
  void loaded.then(withoutInternet ? noticeNetwork : learnNetwork);
  await Promise.race([loaded, pause(LISTS_MAY_FOLLOW)]);
  LOG.d('App', 'loginLight completed');
  app.showMainView();
  app.sendBroadcastMessage({ name: 'showPage', pageName: 'notifications' });
  void attempt('softphone', startSoftphone);
  return true;
}

/** Starts the models independently: some depend on a service and fail without it. */
async function startModels(): Promise<void> {
  await Promise.all([
    attempt('directory', () => CONTACTS.onStart(false)),
    attempt('statuses', () => STATUS.onStart()),
    attempt('groups', () => GROUPS.onStart(false)),
    attempt('chats', () => CHATMODEL.onStart(false)),
    attempt('voicemail', () => VOICEMAIL.onStart(false)),
    attempt('schedules', () => SCHEDULES.onStart()),
    attempt('call history', () => CALL_LOGS.onStart(false)),
    attempt('searches', () => SEARCHES.onStart(false)),
    attempt('calls', () => CALLS.onStart()),
    attempt('team channels', async () => {
      await DAVAVA.onStart();
      await MEET_MODEL.onStart();
    }),
    attempt('walkthroughs', () => WALKTHROUGHS.init()),
    attempt('hot keys', () => !build.android && !build.ios && slots.HOTKEY?.onStart(false)),
    attempt('platform', () => slots.PLATFORM_PLUGIN?.onStart()),
  ]);
}

async function finishModels(): Promise<void> {
  if (!USER.isTelephonyOnlyMode()) Ferrun.setFerrunEnabled(Boolean(USER.account.ferrunEnabledOnServer));
  await Promise.all([
    attempt('callers', () => CALL_LOGS.updateContacts()),
    attempt('stored chats', () => CHATMODEL.pullFromBackground(handlePushMessage)),
    attempt('phone', () => PHONE.start()),
    attempt('shortcuts', () => SHORTCUTS.load(true, true)),
  ]);
}

/**
 * Learns whether there is a network. Until then the app counts as offline, so that its models take what the device
 * holds.
 */
function learnNetwork(): void {
  kivo.getNetworkStatus((state) => {
    kivo.app.networkState = state as NetworkState;
    post('networkStateChanged', { state });
  });
}

async function startSoftphone(): Promise<void> {
  await PSP.onStart();
  setUpSoftphone(false);
  const { PSP_Uninitialized } = PSP;
  if (build.ios && PSP.getStackState() === PSP_Uninitialized) PSP.listenForPush();
  kivo.app.postBroadcastMessage({ name: PSP.CHANGE_MESSAGE });
}
