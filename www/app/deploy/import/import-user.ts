import { LOG } from '../../core/log.ts';
import { isSameAddress } from '../../core/text/names.ts';
import { slots } from '../../core/slots.ts';
import { checkHasResult, checkHasResultMember, ERROR_TYPE, isServerError } from '../../server/errors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isSameServer } from '../../server/settings/owner.ts';
import { readDestination, type Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { statusOf } from '../login/verify-login.ts';
import { getSelfDeployToken, LinksFailure } from '../self/entries.ts';
import { chooseDeployment, type Choice } from './choose.ts';
import { completed, type ImportCredentials, type Login } from './credentials.ts';
import { ERROR, ImportFailure } from './failure.ts';
import { askForPassword } from './password.ts';
import { runAlone, type Run } from './run.ts';

export interface ImportResult extends Choice {
  credentials: Login;
  /** Until when the target can be deployed without asking again, in ms since 1970. */
  expires: number;
}

export type ImportStep = 'askingUser' | 'askingServer';

/**
 * Finds this client's deployment by a user's credentials; without any, by those that a former client has left on
 * the device. Rejects with an `ImportFailure` or a `LinksFailure`.
 */
export function importUser(
  given?: ImportCredentials,
  onProgress: (step: ImportStep) => void = () => {},
): Promise<ImportResult> {
  LOG.i('deployu', `importUser:credentials ? ${given ? 'yes' : 'no'}`);
  return runAlone(given, async (run) => {
    const credentials = completed(given ?? (await formerAccount()));
    run.signal.throwIfAborted();
    if (!credentials) throw new ImportFailure(ERROR.MISSING_ACCOUNT_DATA);
    const result = await untilAccepted(credentials, run, onProgress);
    LOG.i('deployu', `importUser() finished successfully: ${result.deployTarget.label}`);
    return result;
  });
}

async function formerAccount(): Promise<ImportCredentials> {
  const found = await slots.PLATFORM_PLUGIN?.importUser().catch(() => undefined);
  if (!found) throw new ImportFailure(ERROR.IMPORT_NOT_SUPPORTED);
  return { ...found, autoDeploy: true };
}

/** Asks the user for as long as the server refuses what it is given. */
async function untilAccepted(
  first: Login,
  run: Run,
  onProgress: (step: ImportStep) => void,
): Promise<ImportResult> {
  let credentials = (run.credentials = first);
  for (let wasRefused = false; ; wasRefused = true) {
    if (!credentials.password) {
      onProgress('askingUser');
      run.signal.throwIfAborted();
      credentials = run.credentials = await askForPassword(credentials, wasRefused, run.signal);
    }
    onProgress('askingServer');
    try {
      return await findDeployment(credentials, run.signal);
    } catch (error) {
      run.signal.throwIfAborted();
      if (!isRefusal(error)) throw asFailure(error, credentials);
      credentials = run.credentials = { ...credentials, password: '' };
    }
  }
}

/**
 * Whether the server has refused the credentials. For the logged-in user's, the request for links is the first to tell.
 */
function isRefusal(error: unknown): boolean {
  return (error instanceof LinksFailure ? error.xhrStatus : statusOf(error)) === 401;
}

async function findDeployment(given: Login, signal: AbortSignal): Promise<ImportResult> {
  const credentials = { ...given, ...(knownAccount(given) ?? (await fetchAccount(given, signal))) };
  const { host, login, password, contactID, destinations } = credentials;
  const list = await getSelfDeployToken(host, login, password, contactID, destinations, signal);
  const choice = chooseDeployment(credentials, list);
  return { ...choice, credentials, expires: choice.deployTarget.expiresTime };
}

type AccountData = Pick<ImportCredentials, 'contactID' | 'destinations'>;

/** What the app already knows of the account, if the credentials are the logged-in user's. */
function knownAccount({ host, login }: Login): AccountData | undefined {
  const { zamServer, zamUser, zamUsername } = SETTINGS;
  const isOwn =
    isSameServer(host, zamServer()) &&
    [zamUser(), zamUsername(), zamUser(true)].some((name) => isSameAddress(name, login));
  const { account, destinations } = USER;
  if (!isOwn || !account.contactID || !destinations?.length) return undefined;
  LOG.i('deployu', 'importUser().getAccountData() - user account exists');
  return { contactID: account.contactID, destinations };
}

async function fetchAccount({ host, login, password }: Login, signal: AbortSignal): Promise<AccountData> {
  const account = checkHasResult<AccountData>(await SERVICES.getAccountInfo(host, login, password));
  signal.throwIfAborted();
  const reply = await SERVICES.getDestinations(host, login, password);
  const destinations = [checkHasResultMember<Destination[]>(reply, 'destination') ?? []].flat();
  return { contactID: account.contactID ?? '', destinations: destinations.map(labelled) };
}

function labelled(received: Destination): Destination {
  const destination = readDestination(received);
  const { label, number } = destination;
  return { ...destination, clDisplayLabel: label && label !== number ? `${label} (${number})` : number };
}

function asFailure(error: unknown, credentials: Login): Error {
  if (error instanceof ImportFailure || error instanceof LinksFailure) return error;
  const codes: Partial<Record<number, number>> = {
    [ERROR_TYPE.COMMS_TIMEOUT]: ERROR.NETWORK_TIMEOUT,
    [ERROR_TYPE.COMMS_FAILED]: ERROR.NETWORK,
    [ERROR_TYPE.ERROR_RESPONSE]: ERROR.NETWORK,
  };
  const code = (isServerError(error) && codes[error.errorType]) || ERROR.UNKNOWN;
  return new ImportFailure(code, { srcError: error, credentials });
}
