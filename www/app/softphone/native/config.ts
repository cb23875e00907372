import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { LOG } from '../../core/log.ts';
import { slots } from '../../core/slots.ts';
import { isOn } from '../../core/settings/lookup.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isAndroidPushEnabled } from '../../server/user/gates.ts';
import { USER } from '../../server/user/index.ts';
import {
  applicationId,
  codecOrder,
  getCurrentAccountSettings,
  getSoftphoneMac,
  instanceId,
  usesGateway,
} from '../front/sip-config.ts';
import { front } from '../front/state.ts';
import { LINE_SLOT, PSP_IDS } from './ids.ts';
import { map } from './message.ts';

// The stack restarts when a text differs from the last one, so the same settings must give the same letters.

type Configuration = Partial<Record<keyof typeof PSP_IDS.Config, unknown>>;
type Account = Record<string, unknown>;

const SIP_PORT = 5060;
/** Type of service for sound and picture, and the code point for signalling. */
const EXPEDITED = 184;
const ASSURED = 26;
const VIDEO_RATE = 768;

const lower = (value: unknown): string => String(value ?? '').toLowerCase();

export const getGlobalConfigMessage = (): string => textOf(PSP_IDS.Config.SlotGlobal, getGlobalConfig());
export const getSlotConfigMessage = (): string => textOf(LINE_SLOT, getSlotConfig());

/** Keys that are numbers come out in ascending order. */
function textOf(slotId: number, record: Configuration | undefined): string {
  return record ? JSON.stringify({ [slotId]: map(PSP_IDS.Config, record) }) : '';
}

export function getUseTlsPeerAuthentication(): unknown {
  return (!build.browser && getCurrentAccountSettings().sip_tls_check_enabled) || false;
}

export function getCustomCaCertificate(): unknown {
  return (getUseTlsPeerAuthentication() && getCurrentAccountSettings().sip_tls_ca_chain) || undefined;
}

function getGlobalConfig(): Configuration {
  const account = getCurrentAccountSettings();
  const { UDP, TCP, TLS } = PSP_IDS.Transports;
  const prefersMobile = build.ios && isOn('general.prefer_mobile_network');
  return {
    IsTablet: Boolean(kivo.tablet),
    ApplicationId: applicationId(),
    ApplicationVersion: build.appVersion,
    ApplicationBuild: 0,
    ClientType: '32',
    ClientModel: build.osx ? '03' : '02',
    MacAddress: getSoftphoneMac(),
    SipInstanceIdUuid: instanceId(),
    SupportedTransports: UDP | TCP | TLS,
    AudioRtpTosValue: account.tos_rtp || EXPEDITED,
    VideoRtpTosValue: account.tos_video_rtp || EXPEDITED,
    SipDscpValue: Number(account.tos_sip) >> 2 || ASSURED,
    UseEchoCancelation: !(build.android && kivo.app.androidPushSupportedDevice),
    LogInEnabled: !front.pushOnly,
    VideoAllowed: true,
    CallWaitingEnabled: true,
    RTPInterruptTimeoutDisable: SETTINGS.get('general.rtp_interrupt_timeout_enabled') === '0',
    UseTlsPeerAuthentication: getUseTlsPeerAuthentication(),
    CustomCaCertificate: getCustomCaCertificate(),
    PreferWwanOverWifi: prefersMobile || undefined,
  };
}

/** The line's configuration. None without a registrar and a user. */
export function getSlotConfig(): Configuration | undefined {
  const account = getCurrentAccountSettings();
  if (!account.sip_proxy_ip || !account.sip_user_name) return void LOG.w('PSP', 'User config missing fields');
  const { RFC_2833, SIP_INFO } = PSP_IDS.DtmfMethods;
  const transport = transportOf(account);
  const srtpMode = ['optional', 'mandatory'].indexOf(lower(account.sip_srtp_mode)) + 1;
  const proxy = account.sip_outbound_proxy || undefined;
  const expires = expiryOf(proxy ? account.sip_outbound_proxy_port : account.sip_proxy_port);
  return {
    RegistrarHost: account.sip_proxy_ip,
    RegistrarPort: account.sip_proxy_port || SIP_PORT,
    Username: account.sip_user_name,
    AuthName: account.sip_user_name,
    Password: account.sip_password,
    OutboundProxyHost: proxy,
    OutboundProxyPort: proxy && (account.sip_outbound_proxy_port || SIP_PORT),
    PreferredTransport: transport,
    PreferredDtmfMethod: lower(account.sip_dtmf_method) === 'sipinfo' ? SIP_INFO : RFC_2833,
    PreferredAudioCodecs: codecsOf(account),
    JitterBufferSizeMs: 120,
    PbxType: pbxTypeOf(account),
    // SRTP only with TLS: without that, its keys would travel in the clear.
    SrtpModeAudio: transport === PSP_IDS.Transports.TLS ? srtpMode : 0,
    SrtpModeVideo: 0,
    VideoMaxTxRate: account.max_h264_tx_rate || VIDEO_RATE,
    VideoMaxRxRate: account.max_h264_rx_rate || VIDEO_RATE,
    HotdeskSubscribe: true,
    SipCti: true,
    FeatureIdConference:
      USER.account.sipConferenceFAC || SETTINGS.get('general.conference_access_code') || undefined,
    SipExpires: expires,
    SipExpirationThreshold: expires / 2,
    MediaStatsInterval: 30_000,
    ...qualityReports(),
  };
}

function transportOf({ sip_transport_protocol: protocol }: Account): number {
  const { UDP, TCP, TLS } = PSP_IDS.Transports;
  if (lower(protocol) === 'tls') return TLS;
  return lower(protocol) === 'udp' && !build.ios ? UDP : TCP;
}

/**
 * How long a registration holds, in seconds. A device that a push wakes needn't renew; the port "0" asks for a
 * look-up in the DNS.
 */
function expiryOf(port: unknown): number {
  if (isAndroidPushEnabled() || (build.ios && build.iOSCallKit)) return 86_400;
  return build.win10 && port === '0' ? 300 : 1800;
}

function codecsOf(account: Account): string {
  const lacksG729 = build.ios && slots.PLATFORM_PLUGIN?.isG729Disabled();
  const ids: Record<string, number> = PSP_IDS.AudioCodecs;
  return codecOrder(account)
    .filter((name) => !(lacksG729 && name === 'g729'))
    .map((name) => ids[name.replace('.', '').toUpperCase()])
    .join();
}

function pbxTypeOf(account: Account): number | string {
  const type = SETTINGS.get('accounts.name_of_account.pbx.type') || account.type;
  if (type === 'Vorlund8820') return type;
  const { PWH, TQSEVEN, Q770, Q8820, UNKNOWN } = PSP_IDS.PbxTypes;
  const ids: Record<string, number> = { pwh: PWH, tqseven: TQSEVEN, vorlund770: Q770, q8820: Q8820 };
  return ids[lower(type)] ?? UNKNOWN;
}

/** Where reports about calls' quality go. The border gateway takes them itself. */
function qualityReports(): Configuration {
  const { qvxServerIp, qvxPort } = USER.account;
  if (usesGateway()) return { VoiceQualityReportEnabled: true };
  if (!qvxServerIp) return {};
  const VoiceQualityServerUri = `<sip:${qvxServerIp}:${qvxPort || SIP_PORT};transport=UDP>`;
  return { VoiceQualityReportEnabled: true, VoiceQualityServerUri };
}
