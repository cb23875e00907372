import { build } from '../../../core/build.ts';
import { Locale, type TextKey } from '../../../core/locale.ts';
import type { SettingPath, SipField } from '../../../core/settings/paths.ts';
import { slots } from '../../../core/slots.ts';
import { SETTINGS } from '../../../server/settings/index.ts';
import { asChoices, type SettingsPage } from '../builder/page.ts';
import type { Limits } from '../builder/rows.ts';
import { storeText, textOf } from '../builder/values.ts';

const ACCOUNT = 'accounts.name_of_account';
const PORTS: Limits = { min: 1, max: 65_535 };

/** Adds a row for the setting at this key. */
type Add = (page: SettingsPage, label: string, key: SettingPath) => void;

const text: Add = (page, label, key) => page.addStringOption(label, key);
const secret: Add = (page, label, key) => page.addStringOption(label, key, true);

function number(shown: number, limits?: Limits): Add {
  return (page, label, key) => page.addNumberOption(label, key, shown, limits);
}

/** A choice of one value. Where a list is stored, its first one counts. */
function oneOf(values: string[], usual: string): Add {
  return (page, label, key) => {
    const current = textOf(key)?.toLowerCase().replace(/\s/g, '').split(',')[0] || usual;
    page.addSelectOption(label, current, asChoices(values.filter(isUsable)), (value) =>
      storeText(key, value),
    );
  };
}

const isUsable = (value: string) =>
  value !== 'g729' || !build.ios || !slots.PLATFORM_PLUGIN?.isG729Disabled();

/** The pages of settings, which the call server and the remote-worker service have alike. */
const pages = {
  Server: [
    ['Username', 'sip_user_name', text],
    ['Password', 'sip_password', secret],
    ['ProxyIP', 'sip_proxy_ip', text],
    ['ProxyPort', 'sip_proxy_port', number(5060, PORTS)],
    ['OutboundProxyIP', 'sip_outbound_proxy', text],
    ['OutboundProxyPort', 'sip_outbound_proxy_port', number(5060, PORTS)],
  ],
  TransportSecurity: [
    [
      'SipUseBasicCodecs',
      'sip_use_basic_codecs',
      oneOf(['opus', 'g722.1', 'g722', 'g729', 'pcmu', 'pcma'], 'opus'),
    ],
    ['SipSrtpMode', 'sip_srtp_mode', oneOf(['off', 'optional', 'mandatory'], 'off')],
    ['SipTransportProtocol', 'sip_transport_protocol', oneOf(['udp', 'tcp', 'tls'], 'tcp')],
    ['DtmfMethod', 'sip_dtmf_method', oneOf(['sipinfo', 'rfc2833'], 'rfc2833')],
  ],
  Video: [
    ['MaxH264TxRate', 'max_h264_tx_rate', number(768)],
    ['MaxH264RxRate', 'max_h264_rx_rate', number(768)],
    ['VideoMaxKbitRate', 'video_max_kbitrate', number(768)],
  ],
  Network: [
    ['TosSip', 'tos_sip', number(104)],
    ['TosRtp', 'tos_rtp', number(184)],
    ['VideoRtp', 'tos_video_rtp', number(184)],
  ],
} satisfies Record<string, [label: TextKey, field: SipField, add: Add][]>;

/** Adds the softphone's settings for supporters. The softphone applies changes when a page is left. */
export function addSipOptions(calls: SettingsPage): void {
  const { S } = Locale;
  const leaving = { exitCallback: SETTINGS.onPSPPageDone };
  calls.addBlankOption();
  for (const [way, account] of [
    ['Pbx', 'pbx'],
    ['Quorrel', 'quorrel'],
  ] as const) {
    const section = calls.addSubPage(S[way], leaving);
    for (const [name, fields] of Object.entries(pages)) {
      const page = section.addSubPage(S[`${way}${name as keyof typeof pages}`], leaving);
      for (const [label, field, add] of fields) add(page, S[label], `${ACCOUNT}.${account}.${field}`);
    }
  }
  calls.addStringOption(S.ConferenceAccessCode, 'general.conference_access_code');
}

export function addAccountOptions(page: SettingsPage): void {
  const { LoginCred, OfficeNumber, ServerPort } = Locale.S;
  if (!build.browser) page.addViewOption(LoginCred, { view: 'deployu', msg: { changeCredentials: true } });
  page.addPhoneOption(OfficeNumber, `${ACCOUNT}.zam.office_number`);
  page.addNumberOption(ServerPort, 'serverPort', undefined, PORTS);
}
