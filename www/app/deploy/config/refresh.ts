import { isEqualWith } from 'es-toolkit';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { ServerCopy } from '../../server/server-copy.ts';
import { convertUPN } from '../../server/basic-auth.ts';
import { isSameAddress } from '../../core/text/names.ts';
import { PROVIDER_WZ_AUTH } from '../cloud-sign-in/constants.ts';
import { makePersistState } from '../../server/settings/sign-in-state.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import type { SettingPath } from '../../core/settings/paths.ts';
import { settings, type SettingsTree } from '../../core/settings/tree.ts';
import { WSP } from '../../server/socket/index.ts';
import { requestConfig, verifyConfig } from './config.ts';
import { hostOf } from './xhr.ts';
import { softphoneIdle } from '../softphone-idle.ts';
import { asText } from '../../core/utils/records.ts';

const STORED_ADDRESS = /^(?:https?:\/\/)?([\w.:-]+)\/jxrapi\/v1\/getconfigforuser\/([a-z\d-]+)$/i;

const ACCOUNT = 'accounts.name_of_account.zam';
const PASSWORD = `${ACCOUNT}.password`;
const PROVIDER = `${ACCOUNT}.auth_provider`;
const EMAIL = `${ACCOUNT}.email`;
const USER_NAME = `${ACCOUNT}.user_name`;
const VERSION = 'general.config_version';
const TIME_FORMAT = 'general.time_format';

/** Several requests may be under way. A stale answer can't undo a newer configuration. */
const atServer = new ServerCopy<Record<string, unknown>>();

/**
 * Fetches the configuration anew and applies it, which restarts the app. `onNoChange` hears when there was
 * nothing to apply. After a refused login, a password that has been waiting is tried first.
 */
export async function getConfig(onNoChange?: () => void, loginRefused = false): Promise<unknown> {
  const { newPassword } = settings;
  if (onNoChange && loginRefused && newPassword) {
    settings.newPassword = null;
    SETTINGS.setAccountValue('password', newPassword);
    return SETTINGS.applyConfig();
  }

  Object.assign(settings, { configDownloadDate: 0, settingsUnlocked: false, newPassword: null });
  const address = String(settings.configRequestUrl ?? '');
  const [, host, token] = STORED_ADDRESS.exec(address) ?? [];
  if (!host || !token) {
    LOG.e('deployu', `getConfig() unknown host or token! ${hostOf(address)}`);
    onNoChange?.();
    throw new Error('There is no address to fetch the configuration from');
  }

  await softphoneIdle();
  let config: SettingsTree;
  try {
    const answer = await atServer.read(async () => {
      const reply = await requestConfig(host, token);
      if (!reply.answer || reply.answer.error) throw new Error(`${reply.answer?.error ?? reply.status}`);
      return reply.answer;
    });
    ({ config } = verifyConfig(answer, address));
  } catch (error) {
    LOG.e('deployu', `getConfig() failed: ${error}`);
    onNoChange?.();
    return undefined;
  }
  settings.configDownloadDate = Date.now();
  return takeNews(config, loginRefused, onNoChange);
}

async function takeNews(config: SettingsTree, loginRefused: boolean, onNoChange?: () => void): Promise<void> {
  const isSignedIn = WSP.getStatus() === WSP.WSP_Success;
  keepNames(config, isSignedIn && !loginRefused);
  const current = SETTINGS.zamPassword();
  const offered = valueAt(config, PASSWORD) || current;
  const version = valueAt(config, VERSION);
  const changed = changesOf(config);
  keepOwnValues(config, changed, isSignedIn && !loginRefused);

  SETTINGS.updateSettings(config);
  if (changed.provider && !changed.isCloud) forgetTokens();
  const merged = SETTINGS.mergeSettings(config, true);
  merged.provisioned = config;

  if (!kivo.app.passwordWasChanged && isSame(merged, settings)) {
    LOG.i('deployu', "getConfig() config hasn't changed");
    if (version) put(settings, VERSION, version);
    void SETTINGS.save();
    return onNoChange?.();
  }
  const isRenamed = isOwn(config, EMAIL) && valueAt(merged, USER_NAME) !== valueAt(settings, USER_NAME);
  if (!changed.isCloud && loginRefused && offered === current && !isRenamed && !isSignedIn) {
    LOG.e('deployu', "getConfig() auth failed but the login didn't change - forcefully failing!");
    return onNoChange?.();
  }

  if (version) put(merged, VERSION, version);
  // The password that was chosen above, also where the user has changed theirs on this device.
  if (!changed.isCloud && !changed.provider) put(merged, PASSWORD, valueAt(config, PASSWORD) || current);
  await SETTINGS.applyConfig(merged, true);
  if (changed.isCloud && (changed.email || changed.provider)) signInAnew(asText(valueAt(config, EMAIL)));
}

/**
 * Keeps names that the configuration omits or only writes differently. While the login works, another login name of the
 * same user is ignored, too.
 */
function keepNames(config: SettingsTree, loginWorks: boolean): void {
  for (const path of [`${ACCOUNT}.server_ip`, USER_NAME, EMAIL] as const) {
    if (own(path) && (isOwn(config, path) || !valueAt(config, path))) put(config, path, own(path));
  }
  if (loginWorks && isOwn(config, EMAIL) && own(USER_NAME)) put(config, USER_NAME, own(USER_NAME));
}

const own = (path: SettingPath): string => asText(valueAt(settings, path));

const isOwn = (config: SettingsTree, path: SettingPath): boolean =>
  own(path) !== '' && isSameAddress(own(path), asText(valueAt(config, path)));

interface Changes {
  /** The account signs in through the cloud platform from now on, or still does. */
  isCloud: boolean;
  provider: boolean;
  email: boolean;
}

function changesOf(config: SettingsTree): Changes {
  const differs = (path: SettingPath) => valueAt(config, path) !== valueAt(settings, path);
  const provider = valueAt(config, PROVIDER);
  const changes = {
    isCloud: provider === PROVIDER_WZ_AUTH,
    provider: Boolean(provider) && differs(PROVIDER),
    email: Boolean(provider && valueAt(config, EMAIL)) && differs(EMAIL) && !differs(USER_NAME),
  };
  LOG.i('deployu', `getConfig() provider changed: ${changes.provider}, email changed: ${changes.email}`);
  return changes;
}

/**
 * Copies the device's own values into the configuration where they take precedence, so that they don't count as
 * changes.
 */
function keepOwnValues(config: SettingsTree, changed: Changes, oldPasswordWorks: boolean): void {
  const current = SETTINGS.zamPassword();
  const offered = valueAt(config, PASSWORD);
  const wasCloud = valueAt(config, PROVIDER) && valueAt(settings, PROVIDER) === PROVIDER_WZ_AUTH;
  if (!offered && !wasCloud) {
    LOG.i('deployu', 'getConfig() picking password from settings');
    put(config, PASSWORD, current);
  } else if (oldPasswordWorks && offered !== current && !SETTINGS.isWZAuthEnable()) {
    LOG.i('deployu', 'getConfig() the old password still works, keeping the new one for later');
    settings.newPassword = asText(offered);
    put(config, PASSWORD, current);
  }
  // A cloud account's access token stands in the password's place.
  if (changed.isCloud && !changed.provider) put(config, PASSWORD, current);

  for (const path of [VERSION, TIME_FORMAT] as const) {
    const own = valueAt(settings, path);
    if (own && (path === VERSION || valueAt(config, path))) put(config, path, own);
  }
  const userName = valueAt(config, USER_NAME);
  if (SETTINGS.getUPN() && userName && userName !== valueAt(settings, USER_NAME)) {
    SETTINGS.setUPN(convertUPN(asText(userName)));
  }
}

/** Compares the accounts and the general settings. Access masks come as texts and are kept as numbers. */
function isSame(merged: SettingsTree, current: SettingsTree): boolean {
  const sections = ({ accounts, general }: SettingsTree) => ({ accounts, general });
  return isEqualWith(sections(merged), sections(current), (a, b, name) =>
    name === 'access' ? Number(a) === Number(b) : undefined,
  );
}

function forgetTokens(): void {
  for (const name of ['refresh_token', 'access_token'] as const) SETTINGS.set(name, '');
}

function signInAnew(email: string): void {
  forgetTokens();
  SETTINGS.setAuthProvider(PROVIDER_WZ_AUTH);
  makePersistState('__wzun_', email);
  kivo.app.restart('', Locale.S.RestartNewAccountInfo, Locale.S.AccountInfoUpdate);
}

function valueAt(tree: SettingsTree, path: SettingPath): unknown {
  return SETTINGS.getSettingsFromDottedString(path, true, tree)?.value;
}

function put(tree: SettingsTree, path: SettingPath, value: unknown): void {
  SETTINGS.getSettingsFromDottedString(path, false, tree).value = value;
}
