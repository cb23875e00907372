import { roof } from '../../core/roof.ts';
import { get, textAt } from '../../core/settings/lookup.ts';
import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { noticeSettings } from '../../core/notice-kinds.ts';
import { slots } from '../../core/slots.ts';
import { msSince, within } from '../../core/utils/waiting.ts';
import { isAndroidPushEnabled, oneNumberServiceActive } from '../user/gates.ts';
import { USER } from '../user/index.ts';
import { connection } from './connection.ts';
import { clientId } from './login.ts';

/** How the server reaches this device while it has no link. The optional fields are for Apple's devices. */
interface Registration {
  softphoneDN: string | null;
  enableFlag: boolean;
  serviceType: string;
  /** The device's push token. */
  serviceInfo: string;
  filter: { filter: string[] };
  clientId: string;
  appId?: string;
  env?: string;
  teamIdApple?: string;
  useAppleVoipV2?: boolean;
  badgeValue?: number;
  ctideviceid?: string | undefined;
  activedevice?: string;
}

/** The events that the user wants to be told of by push, by the server's names. */
export function getPushEventFilter(): string[] {
  return noticeSettings.flatMap(({ name, push: event, within, startsUnset }) => {
    const isWanted = (get(`notify.${name}`) ?? startsUnset) && (!within || get(`notify.${within}`));
    return event && isWanted ? [event] : [];
  });
}

/** An equal registration of the same type is not repeated within this time, in ms. */
const REPEAT = 5000;
const lastSent: Record<string, { text: string; time: number }> = {};

let softphoneNumber: string | undefined;
/** The softphone's SIP name; null if the account has none, undefined as long as nobody has asked. */
let sipUserName: string | null | undefined;

/** Forgets what is known of the softphone: the next registration looks it up again. */
export function clearPush(): void {
  softphoneNumber = sipUserName = undefined;
}

/**
 * Tells the server how to reach this device by push, and with which events. `softphonePush` allows a push to wake
 * the softphone.
 */
export async function configurePush(
  token: string,
  appId: string,
  teamIdApple: string,
  env: string,
  appleType: string,
  softphonePush: boolean,
  enableFlag: boolean,
): Promise<void> {
  const serviceType = build.ios ? appleType : 'FCM';
  const filter = filterFor(serviceType, softphonePush);
  if (!filter) return;
  // Asked only if unknown, as the link may be about to end.
  if (!softphoneNumber && sipUserName === undefined) await findSipUserName();
  softphoneNumber ??= roof.PHONE.getSipPhoneDestination()?.number;
  const registration: Registration = {
    softphoneDN: softphoneNumber ?? sipUserName ?? null,
    enableFlag,
    serviceType,
    serviceInfo: token,
    filter: { filter },
    clientId: clientId(),
    ...(build.ios && { appId, env, teamIdApple }),
    ...(isVoipV2() && { useAppleVoipV2: true }),
  };
  if (serviceType === 'APN') {
    const badgeValue = enableFlag ? await badge() : '';
    if (badgeValue !== '') return sendOnce({ ...registration, badgeValue });
  } else if (serviceType === 'APNV') {
    if (!oneNumberServiceActive()) return sendOnce(registration);
    Object.assign(registration, await findDevices());
  }
  send(registration);
}

/** The events that a type of push brings; undefined for an unknown type. */
function filterFor(type: string, softphonePush: boolean): string[] | undefined {
  const rings = softphonePush && get('general.use_softphone');
  const call = rings && get('notify.incoming') ? ['call'] : [];
  const sipreg = rings ? ['sipreg'] : [];
  // By Apple's second scheme, an ordinary push wakes the softphone.
  const [ordinary, voip] = isVoipV2() ? [sipreg, []] : [[], sipreg];
  switch (type) {
    case 'FCM':
      return isAndroidPushEnabled() ? [...getPushEventFilter(), ...call, ...sipreg] : undefined;
    case 'APN':
      return [...getPushEventFilter(), ...ordinary];
    case 'APNV':
      return oneNumberServiceActive() ? [...voip, ...call] : [...call, ...voip];
    default:
      return undefined;
  }
}

function isVoipV2(): boolean {
  return build.ios && roof.PUSH_HANDLER.isAppleVoipV2();
}

async function findSipUserName(): Promise<void> {
  try {
    const account = await USER.getAccountInfo();
    sipUserName = textAt('accounts.name_of_account.pbx.sip_user_name') || account?.softPhone || null;
  } catch (error) {
    LOG.w('Push', `The softphone's name is not known: ${error}`);
  }
}

/**
 * The longest wait for the badge, in ms. All later registrations wait for this one, even the one that ends the pushes.
 */
const BADGE_TIME = 2000;

/** The number on the app's icon; the empty text where the platform has none. */
async function badge(): Promise<number | ''> {
  try {
    return (await within(BADGE_TIME, Promise.resolve(slots.PLATFORM_PLUGIN?.applicationBadgeValue()))) ?? '';
  } catch {
    return '';
  }
}

/** The call server's ids of this device and of the one that rings. */
async function findDevices(): Promise<Pick<Registration, 'ctideviceid' | 'activedevice'>> {
  try {
    await USER.getTerminalData(true);
    await USER.getCtiDevices(true);
  } catch (error) {
    LOG.w('Push', `The devices are those of before: ${error}`);
  }
  const key = clientId().slice(0, 12);
  const own = USER.destinations?.find(({ clCtiId }) => clCtiId?.includes(key));
  const activedevice = USER.fetchTerminalData().activeDevice;
  return { ...(own && { ctideviceid: own.clCtiId }), ...(activedevice && { activedevice }) };
}

function sendOnce(registration: Registration): void {
  const text = JSON.stringify(registration);
  const last = lastSent[registration.serviceType];
  if (last?.text === text && msSince(last.time) < REPEAT) return LOG.d('Push', 'Message already sent');
  if (send(registration)) lastSent[registration.serviceType] = { text, time: Date.now() };
}

/** Sends a registration. Answers whether there was a link for it. */
function send(message: Registration): boolean {
  LOG.d('Push', `Sending push enable ${LOG.stringifyRedacted(message)}`);
  return connection.send({ dest: 'push', service: 'enablePushService', message });
}
