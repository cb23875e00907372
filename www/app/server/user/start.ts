import { roof } from '../../core/roof.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { executePromiseList } from '../../core/utils/steps.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { within } from '../../core/utils/waiting.ts';
import { STORAGE } from '../../store/storage.ts';
import { isWZAuthEnable } from '../settings/account.ts';
import { getAccountInfo, setAccount } from './account.ts';
import { getTqSevenCLINumbers, loadCallerLines } from './phones/caller-lines.ts';
import { getContact, setContact } from './contact.ts';
import { getDestinations, setDestinations } from './numbers/destinations.ts';
import { getFeatures } from './features.ts';
import { loadRaybaumScript } from './location-script.ts';
import { changes, tell } from './messages.ts';
import { isTelephonyOnlyMode } from './rights.ts';
import { getServerInfo, getServerVersion } from './server.ts';
import { forgetUser, held, user } from './state.ts';

/** How long the start waits for what it can do without, in ms. */
const INFO_WAIT = 2000;

let requests: Promise<void> | undefined;

/** The requests of the last start; none before the first. */
export function started(): Promise<void> | undefined {
  return requests;
}

/** Follows the login, which has fetched the account. A clean start is one of another user or with another server. */
export async function onStart(clean = false): Promise<void> {
  roof.RAYBAUM.forgetStaleLocation();
  if (clean) forgetUser();
  await (requests = askServer(kivo.app.throttleStartupRequests));
  void finishStart();
}

async function askServer(throttle: boolean): Promise<void> {
  await executePromiseList(throttle, [
    { method: () => getServerVersion(true) },
    { method: askForServerInfo },
  ]);
  await executePromiseList(throttle, [
    { method: () => getFeatures(true) },
    { method: () => getDestinations(true, throttle) },
  ]);
}

/** Asks what the server can do. Only conferences go by that: nobody waits long for it. */
async function askForServerInfo(): Promise<void> {
  try {
    await within(INFO_WAIT, getServerInfo());
  } catch (error) {
    LOG.w('User', `No server info: ${stringifyError(error)}`);
  }
}

/** Loads the numbers that callers are shown. The login goes on without them. */
async function finishStart(): Promise<void> {
  const report = (error: unknown) => LOG.w('User', `No caller-line numbers: ${stringifyError(error)}`);
  getTqSevenCLINumbers().catch(report);
  await loadCallerLines().catch(report);
  kivo.app.androidPushSupportedServer = isMinServer('9.0');
  if (!isWZAuthEnable() && !isTelephonyOnlyMode()) {
    roof.Ferrun.setFerrunEnabled(Boolean(user.account.ferrunEnabledOnServer));
  }
}

/** A start without the server: shows what it said last. What was never stored is asked for all the same. */
export async function loadFromDatastore(): Promise<void> {
  roof.RAYBAUM.forgetStaleLocation();
  const features = await STORAGE.getFeatures();
  if (features) {
    held.rights = features;
    tell({ type: changes.FEATURES_UPDATED });
  } else {
    await getFeatures(true);
  }

  const account = await STORAGE.getAccountInfo();
  if (account) setAccount(account);
  else await getAccountInfo(true);
  const contact = await STORAGE.getUserContact();
  if (contact) setContact(contact);
  else await getContact(true);
  loadRaybaumScript();

  const destinations = await STORAGE.getDestinations();
  if (destinations.length) await setDestinations(destinations);
  else await getDestinations(true);
}
