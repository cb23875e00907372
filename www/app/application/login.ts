import { DAVAVA } from '../meet/channels/index.ts';
import { COMMS } from '../server/http/index.ts';
import { MODEL } from './model/index.ts';
import { askAhead, forgetAnswers } from '../server/ahead.ts';
import { SERVICES } from '../server/services/index.ts';
import { askVersion } from '../server/user/server.ts';
import { keystore } from '../shortcuts/keystore.ts';
import { SETTINGS } from '../server/settings/index.ts';
import { USER } from '../server/user/index.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { DATASTORE } from '../store/datastore.ts';
import { STORAGE } from '../store/storage.ts';
import { showToast } from '../widgets/dialogs/ok-dialogs.ts';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { Locale } from '../core/locale.ts';
import { LOG } from '../core/log.ts';
import { nullFunc } from '../core/namespace.ts';
import { slots } from '../core/slots.ts';
import { isAndroidPushEnabled } from '../server/user/gates.ts';
import { stringifyError } from '../core/utils/records.ts';
import { makeTimeLoggingFunc } from '../core/tracing/durations.ts';
import { dialAfterLogin } from './requests/call-to.ts';
import { cleanAndRestart, clearCookies } from './restart.ts';
import { PSP } from '../softphone/index.ts';
import { AVDEVICEMODEL } from '../softphone/devices.ts';

/** Brings the app up for a user whom the server knows. Answers false when the client restarts instead. */
export const login = makeTimeLoggingFunc(
  // Answers to requests sent ahead for this login must not serve another one.
  (...account: Parameters<typeof logIn>) => logIn(...account).finally(forgetAnswers),
  'App.login()',
);

async function logIn(server: string, user: string, password: string, force = false): Promise<boolean> {
  COMMS.setServer(server, user, password);
  const login = SETTINGS.setServer(server, user, password, force);
  askAhead(neededByStart());
  const changed = await login;
  if (changed) clearCookies();
  if (changed && kivo.app.alreadyLoggedIn) {
    LOG.d('App', 'User changed but already logged in, cleaning and restarting now');
    await cleanAndRestart();
    return false;
  }
  kivo.app.alreadyLoggedIn = true;
  try {
    await startApp(changed);
  } catch (error) {
    LOG.e('App', `The start after the login has failed: ${stringifyError(error)}`);
    throw error;
  }
  return true;
}

/** The start's requests that depend on neither the account nor another answer. */
const neededByStart = () => [
  askVersion,
  SERVICES.getServerInfo,
  SERVICES.getFeaturesV2,
  SERVICES.getDestinations,
  SERVICES.getAdminSettings,
  SERVICES.getCurrentStatus,
  SERVICES.getDialDigitRegex,
  SERVICES.getPeerDialPrefixes,
  keystore.read,
];

async function startApp(changed: boolean): Promise<void> {
  await PSP.onStart();
  if (!PSP.isAudioSupported()) showToast(Locale.S.MicPermMsg, Locale.S.PermError);
  if (build.ios) await startOnIos(changed);
  await MODEL.start(changed).finally(forgetAnswers);
  LOG.i('App', `Current server version: ${SETTINGS.getServerVersion()}`);
  if (isAndroidPushEnabled()) SETTINGS.set('general.use_quorrel', true);
  forgetAdminSettings();
  void MODEL.lateStart(changed);
  if (!build.ios) setUpSoftphone(changed);
  void check24Hour();
  // Not awaited: the directory takes long, and the user can work meanwhile.
  CONTACTS.startSync(changed).catch((error) => LOG.e('SYNC', `Directory: ${stringifyError(error)}`));
  AVDEVICEMODEL.onStart();
  dialAfterLogin();
}

/** On iOS a call may be waiting: the softphone comes before the database and the models. */
async function startOnIos(changed: boolean): Promise<void> {
  await USER.onStart(changed);
  setUpSoftphone(changed);
  PSP.listenForPush();
  await DATASTORE.onStart(changed);
}

/** Starts the softphone if it is wanted. Whoever may not use it still hears of calls by push. */
export function setUpSoftphone(changed: boolean): void {
  if (!PSP.supported()) return;
  const isWanted = SETTINGS.get('general.use_softphone') && PSP.hasValidConfiguration();
  if (!USER.isPspEnabled()) PSP.setPushOnly(true);
  else if (isWanted && !build.browser) PSP.init(changed);
}

/** What an administrator has unlocked on this device is locked again. */
export function forgetAdminSettings(): void {
  STORAGE.clearAdminSettings().catch(nullFunc);
}

/** Follows the device's 12- or 24-hour clock, unless the user has chosen one and team channels are off. */
export async function check24Hour(): Promise<void> {
  if (!DAVAVA.isEnabled() && SETTINGS.get('time_format_flag')) return;
  const is24Hour = await slots.PLATFORM_PLUGIN?.is24HourFormat();
  if (is24Hour === undefined) return;
  SETTINGS.set('general.time_format', is24Hour ? '24h' : '12h');
}
