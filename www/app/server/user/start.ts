import { roof } from '../../core/roof.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { nullFunc } from '../../core/namespace.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { executePromiseList } from '../../core/utils/steps.ts';
import { isMinServer } from '../settings/versions/compare.ts';
import { within } from '../../core/utils/waiting.ts';
import { STORAGE } from '../../store/storage.ts';
import { askAgain } from '../ask-again.ts';
import { isWZAuthEnable } from '../settings/account.ts';
import { getAccountInfo, setAccount } from './account.ts';
import { getContact, setContact } from './contact.ts';
import { getDestinations, setDestinations } from './numbers/destinations.ts';
import { getFeatures } from './features.ts';
import { loadRaybaumScript } from './location-script.ts';
import { changes, tell } from './account-changes.ts';
import { isTelephonyOnlyMode } from './rights.ts';
import { getServerInfo, getServerVersion } from './server.ts';
import { forgetUser, held, user } from './state.ts';

/** The longest wait for information that the start doesn't need, in ms. */
const INFO_WAIT = 2000;

let requests: Promise<void> | undefined;

/** Settles with the requests of the last start; undefined before the first. */
export function started(): Promise<void> | undefined {
  return requests;
}

/** Starts the model after a login, which has fetched the account. A clean start is one with another user or server. */
export async function onStart(clean = false): Promise<void> {
  roof.RAYBAUM.forgetStaleLocation();
  if (clean) forgetUser();
  await (requests = askServer(kivo.app.throttleStartupRequests));
  kivo.app.androidPushSupportedServer = isMinServer('9.0');
  if (!isWZAuthEnable() && !isTelephonyOnlyMode()) {
    roof.Ferrun.setFerrunEnabled(Boolean(user.account.ferrunEnabledOnServer));
  }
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

/** Asks which services the server has. Only conferences need that, so the wait is short. */
async function askForServerInfo(): Promise<void> {
  const info = getServerInfo().catch((error) => {
    LOG.w('User', `No server info: ${stringifyError(error)}`);
    askAgain(askForServerInfo, error);
  });
  await within(INFO_WAIT, info).catch(nullFunc);
}

/** Starts without the server, with what it said last. Requests are still sent for what was never stored. */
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
