import { roof } from '../../core/roof.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { asText, stringifyError } from '../../core/utils/records.ts';
import { answerTo } from '../ahead.ts';
import { checkHasResult, UnexpectedResponseError } from '../errors.ts';
import { SERVICES } from '../services/index.ts';
import { set as setSetting } from '../settings/values.ts';
import { readRecord } from './account-record.ts';
import { cached } from './cached.ts';
import { user, type Versions, type ZebServerInfo } from './state.ts';
import { store } from './store.ts';

/** Whether a desktop client names its type. Some servers refuse it then, and it no longer does. */
let namesClient = true;

export function getServerVersion(force = false): Promise<string> {
  return cached(force, user.versions?.serverVersion, fetchServerVersion);
}

export const askVersion = (): Promise<Versions> => SERVICES.getServerVersion(namesClient);

/** Asks for the server's release. If the server doesn't tell, its last answer still holds. */
async function fetchServerVersion(): Promise<string> {
  const known = user.versions?.serverVersion;
  let versions: Versions;
  try {
    versions = await answerTo(askVersion);
  } catch (error) {
    if (known) return known;
    if (build.win10 && namesClient) {
      namesClient = false;
      return fetchServerVersion();
    }
    LOG.e('App', `Failed to fetch the server version (err): ${stringifyError(error)}`);
    throw error;
  }
  const serverVersion = asText(versions.serverVersion);
  if (serverVersion) return keepVersions({ ...versions, serverVersion }, serverVersion);
  if (known) return known;
  LOG.e('App', `Failed to fetch the server version: ${JSON.stringify(versions)}`);
  throw new UnexpectedResponseError(versions);
}

function keepVersions(versions: Versions, serverVersion: string): string {
  user.versions = versions;
  setSetting('currentServerVersion', serverVersion);
  LOG.i('User', `Fetched server version: ${serverVersion}`);
  store('ServerVersion', serverVersion);
  if (user.account.pbxType) roof.PSP.updatePSPType();
  return serverVersion;
}

export async function getServerInfo(): Promise<void> {
  const reply = checkHasResult<object>(await answerTo(SERVICES.getServerInfo));
  const { cloudServiceProvider, rirIntegrated } = readRecord<Record<string, unknown>>(reply);
  Object.assign(user, { cloudServiceProvider, rirIntegrated });
}

export function getZebServerInfo(force = false): Promise<ZebServerInfo | undefined> {
  return cached<ZebServerInfo | undefined>(force, user.zebServerInfo, fetchZebServerInfo);
}

async function fetchZebServerInfo(): Promise<ZebServerInfo | undefined> {
  if (!user.account.collabServerType || !user.account.collabUsername) {
    LOG.i('App', "requestZebServerInfo() ZEB isn't supported!");
    return (user.zebServerInfo = undefined);
  }
  try {
    const data = await SERVICES.getZebServerInfo();
    LOG.d('App', `requestZebServerInfo() got success response: ${data.outerHTML}`);
    return (user.zebServerInfo = readZebServerInfo(data));
  } catch (error) {
    if (user.zebServerInfo) return user.zebServerInfo;
    LOG.e('App', `Failed to fetch the ZEB server info: ${stringifyError(error)}`);
    throw error;
  }
}

/** Reads the conferencing server's data. Of several elements with one name, the first counts. */
function readZebServerInfo(data: Element): ZebServerInfo {
  const elements = [...data.getElementsByTagNameNS('*', '*')].reverse();
  const texts = readRecord<Record<string, string | undefined>>(
    Object.fromEntries(elements.map(({ localName, textContent }) => [localName, textContent])),
  );
  const integer = (name: string) => parseInt(texts[name] ?? '', 10) || 0;
  return {
    hostName: texts.hostName,
    collabClientVersion: texts.collabClientVersion,
    ruzVersion: texts.ruzVersion,
    connectionPointPort: integer('connectionPointPort'),
    externalHostName: texts.externalHostName,
    externalConnectionPointPort: integer('externalConnectionPointPort'),
    collabServerType: integer('collabServerType'),
    portReservationEnabled: texts.portReservationEnabled === 'true',
    projectCodesRequired: texts.projectCodesRequired === 'true',
    deptCodesRequired: texts.deptCodesRequired === 'true',
  };
}
