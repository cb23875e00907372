import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { TONES } from '../../calls/sound/tones.ts';
import { textAt } from '../../core/settings/lookup.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import {
  applicationId,
  codecOrder,
  getCurrentAccountSettings,
  getSipPhoneId,
  instanceId,
} from '../front/sip-config.ts';
import { quoted } from '../sip/headers.ts';
import { soundOfKey } from '../sip/sounds.ts';
import { ExtHeaderMessageTypes, SoundTypes } from '../sip/types.ts';
import type { ConferenceMode, ExtensionHeader, PhoneConfig } from '../sip/types.ts';
import { WEB_RTC } from './credentials.ts';
import { openMicrophone, useSpeaker } from './devices.ts';
import { pseudoMacAddress } from '../../server/user/phones/mac-address.ts';
import { allowReferral } from './referral.ts';

const GATEWAY_PORT = 5063;
/** The keys, in the order of their tones' files. */
const KEYS = '0123456789*#'.split('');

export function webMacAddress(): string {
  const name = WEB_RTC.cachedCreds?.pbxUsername;
  return name ? pseudoMacAddress(name) : '';
}

/** The web softphone's configuration. None without a complete SIP account. */
export function getPsp3Config(): PhoneConfig | undefined {
  const credentials = WEB_RTC.getCredentials();
  if (!credentials?.pbxUsername || !credentials.pbxHost || !credentials.pbxPassword) {
    LOG.e('WebPSP', 'getPsp3Config() missing credentials!');
    return undefined;
  }
  const { pbxUsername, pbxHost, pbxPassword, destId, zrgHost, zrgUsername } = credentials;
  getSipPhoneId(destId);
  const mac = webMacAddress();
  const clientId = `${mac}${zrgUsername}`.toLowerCase();
  const isSingleLine = Boolean(SETTINGS.isACD());
  const account = getCurrentAccountSettings();
  const isPlain = build.debug && location.protocol === 'http:';
  return {
    wsServers: isPlain ? `ws://${location.host}` : `wss://${zrgHost}:${GATEWAY_PORT}`,
    userDomain: `${pbxUsername}@${pbxHost}`,
    password: pbxPassword,
    registrar: pbxHost,
    sessionExpires: 0,
    registerExpires: isSingleLine ? 300 : 1800,
    sendKeepAlives: isSingleLine,
    userAgent: applicationId(),
    instanceId: instanceId(),
    codecs: { audio: codecOrder(account) },
    conference: conferenceMode(),
    contactUri: { user: pbxUsername, params: [{ key: 'wrtcid', value: clientId }] },
    staticExtensionHeaders: clientHeaders(clientId, zrgUsername, mac),
    extensionHeaderNames: [
      'X-Vorlund-Global-Call-Id',
      'X-Vorlund-Calling-Party-Name',
      'X-Vorlund-Calling-Party-Number',
      'X-Vorlund-Calling-Party-UserId',
    ],
    soundResources: sounds(),
    openMicrophone,
    allowReferral,
    useSpeaker,
    bandwidthOptimization: false,
    allowedCallNotify: 1,
    mediaStatsInterval: 30_000,
  };
}

function conferenceMode(): ConferenceMode | undefined {
  const code = USER.account.sipConferenceFAC || textAt('general.conference_access_code');
  switch (USER.account.pbxType) {
    case 'VORLUND_7710':
      return { mode: 'refer', accessCode: code || '*40', referResumeDelay: 2 };
    case 'KOLBREK_Q8820':
      return { mode: 'refer', accessCode: code || '*40', referResumeDelay: 1 };
    case 'KOLBREK_TQ_SEVEN':
      return { mode: 'dtmf', accessCode: code || '3' };
    case 'KOLBREK_Q770':
      return { mode: 'resume' };
    default:
      return undefined;
  }
}

function clientHeaders(clientid: string, setside: string, mac: string): ExtensionHeader[] {
  const { BF: browser = '', ver: version = '' } = kivo.platformData ?? {};
  return [
    { name: 'X-WebRTC-Client-Id', value: pairs({ clientid, browser, version, setside }) },
    { name: 'X-WebRTC-Supported', value: 'keepalive' },
    { name: 'X-Kolbrek-Id', value: pairs({ type: '33', model: '01', mac }) },
    {
      name: 'E911-Organization-ID',
      types: ExtHeaderMessageTypes.CallEmergency,
      // The administrator may change it while the phone runs.
      get value() {
        return USER.account.heldOrdId ?? '';
      },
    },
  ];
}

function pairs(values: Record<string, string>): string {
  return Object.entries(values)
    .map(([key, value]) => `${key}=${quoted(value)}`)
    .join(' ');
}

function sounds(): PhoneConfig['soundResources'] {
  return {
    ...Object.fromEntries(KEYS.map((key, tone) => [soundOfKey(key), `resources/DTMF/tone${tone}.wav`])),
    [SoundTypes.Busy]: TONES.getTone(TONES.toneType.Busy),
    [SoundTypes.Ringback]: TONES.getTone(TONES.toneType.Ringback),
  };
}
