import { build } from '../../core/build.ts';
import { Deferred } from '../../core/deferred.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { getContact } from '../../server/user/contact.ts';
import { useJsSdk } from '../channels/open.ts';
import { getClientId, getOrgId, getServerType } from '../service/deployment.ts';
import { DavavaLoginFailReasons, DavavaServerTypeEnum, service } from '../service/state.ts';
import { nativeCallback } from './events.ts';

// How the service's SDK in the native part comes by the user's account: set up, unlinked, then linked to a token.

/** In ms. */
const PATIENCE = 20_000;
const AFTER_SET_UP = 200;

type Stage = 'none' | 'setUp' | 'unlinked' | 'linked';

/** What the SDK has reported last. */
let stage: Stage = 'none';
/** Who waits for each stage. The SDK's answers carry no id, so each stage has one request at a time. */
const awaited = new Map<Stage, Deferred>();

export function hasNativeSdk(): boolean {
  return slots.PLATFORM_PLUGIN !== null && !useJsSdk();
}

export function onStageReached(reached: Stage): void {
  stage = reached;
  awaited.get(reached)?.resolve();
}

export function onLinkFailed(): void {
  awaited.get('linked')?.reject(DavavaLoginFailReasons.FAIL_REASON_INIT_ACCOUNT_FAILED);
}

async function reach(wanted: Stage, ask: () => void): Promise<void> {
  const asked = awaited.get(wanted);
  const answer = asked ?? new Deferred();
  awaited.set(wanted, answer);
  try {
    if (!asked) ask();
    await within(PATIENCE, answer.promise);
  } finally {
    if (awaited.get(wanted) === answer) awaited.delete(wanted);
  }
}

/** Makes the SDK ready for a token. Android's is set up anew for each login. */
export async function prepareSdk(unlinks: boolean): Promise<void> {
  if (stage === 'none' || build.android) await reach('setUp', setUp);
  if (!unlinks) return;
  await pause(AFTER_SET_UP);
  await logout();
}

function setUp(): void {
  const { SANDBOX, PRODUCTION } = DavavaServerTypeEnum;
  const links = service.deployment?._links;
  slots.PLATFORM_PLUGIN?.davavaSetup(
    getClientId(),
    build.settings.davavaSdkSecret,
    (_succeeded, event) => nativeCallback(event),
    false,
    getServerType() === 'production' ? PRODUCTION : SANDBOX,
    links?.channelServerUrl?.href,
    links?.wssUrl?.href,
  );
}

/** Takes the account from the SDK. Without a server it stays: another could not be linked. */
export async function logout(): Promise<void> {
  if (!hasNativeSdk() || kivo.app.launchedWithoutServer) return;
  await reach('unlinked', () => slots.PLATFORM_PLUGIN?.davavaUnlinkAccount());
}

export async function linkAccount(token: string): Promise<void> {
  const { firstName, lastName, pictureUrl } = await getContact();
  await reach('linked', () =>
    slots.PLATFORM_PLUGIN?.davavaInitializeUserAccount(token, firstName, lastName, getOrgId(), 1, pictureUrl),
  );
}

/** Passes a renewed token on. Android's SDK keeps its old one, and reports when that has expired. */
export function offerToken(token: string): void {
  if (!hasNativeSdk() || stage === 'none' || (build.android && stage === 'linked')) return;
  linkAccount(token).catch((error) => LOG.e('davavaservice', `The SDK did not take the new token: ${error}`));
}
