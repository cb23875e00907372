import { build } from '../../core/build.ts';
import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { textAt } from '../../core/settings/lookup.ts';
import type { SipField } from '../../core/settings/paths.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { isSameId, isSipPhone, type Destination } from '../../server/user/numbers/destination-record.ts';
import { USER } from '../../server/user/index.ts';
import { configure } from '../front/sip-config.ts';
import { isPSPActive, isUsingWebPSP, supported } from '../front/state.ts';
import { enablePSPStack, restartPSP } from '../front/start-stop.ts';
import { PHONE } from '../../calls/dial/phone.ts';

interface WebCredentials {
  /** The SIP account at the call server, and its destination. */
  pbxUsername: string;
  pbxHost: string;
  pbxPassword: string;
  destId: number | string;
  /** The border gateway that carries the web socket, and the user's name there. */
  zrgHost: string;
  zrgUsername: string;
}

/** One of the user's lines, as the footer and the settings offer it. */
interface WebSipUser {
  label: string;
  number: string;
  displayLabel: string;
  userid: string;
  password: string;
  phoneid: number | string;
}

/** What the web softphone shares with its settings page and with pages that embed the app. */
export const webPage = globalThis as {
  webRtcSipUserList?: WebSipUser[];
  webRTCSelectedId?: number;
  webRtcZrgServer?: string;
  webRtcLoginSetside?: string;
};

const pbxSetting = (name: SipField): string => textAt(`accounts.name_of_account.pbx.${name}`);

/** Finds the browser's SIP account. */
export const WEB_RTC = {
  cachedCreds: undefined as WebCredentials | undefined,

  /** Starts the web softphone after a login, where nothing else does. */
  init(): void {
    if (!build.browser || !supported()) return;
    WEB_RTC.getCredentials();
    if (!isUsingWebPSP()) return;
    switchOnForReadyAccount();
    if (configure(true) && SETTINGS.get('general.use_softphone')) void enablePSPStack();
  },

  /** Gathered anew each time: a configuration may have come, or the user has chosen another line. */
  getCredentials(): WebCredentials | undefined {
    const lines = (USER.destinations ?? []).filter(isSipPhone);
    const index = indexOfOwnLine(lines);
    webPage.webRtcSipUserList = lines.map(sipUserOf);
    webPage.webRTCSelectedId = lines.length ? index : -1;
    return (WEB_RTC.cachedCreds = lines[index] && credentialsOf(lines[index]));
  },

  /** An administrator may give the line another number while the softphone runs on it. A call ends first. */
  followLine(): void {
    const before = WEB_RTC.cachedCreds;
    if (!before || !isUsingWebPSP() || !isPSPActive()) return;
    const now = WEB_RTC.getCredentials();
    if (!isSameId(now?.destId, before.destId) || now?.pbxUsername === before.pbxUsername) return;
    LOG.i('WebRTC', 'The line has another number: registering anew');
    void restartPSP();
  },

  /** Whether the page's softphone has this line. */
  runsOn({ id }: Destination): boolean {
    const selected = webPage.webRtcSipUserList?.[settings.selectedSipIndex ?? -1];
    return isSameId(selected?.phoneid, id) || isSameId(WEB_RTC.cachedCreds?.destId, id);
  },
};

/** The place of the line whose account the configuration holds or, without that, of the one that the user chose. */
function indexOfOwnLine(lines: Destination[]): number {
  const name = SETTINGS.isDeployed() && pbxSetting('sip_user_name');
  const configured = lines.findIndex(({ sipUserName, number }) => (sipUserName ?? number) === name);
  if (configured >= 0) return configured;
  const chosen = settings.selectedSipIndex ?? -1;
  return lines[chosen] ? chosen : 0;
}

function sipUserOf(line: Destination): WebSipUser {
  const { id, label = '', number = '', clDisplayLabel, zrgSipUserName = '', zrgSipPassword = '' } = line;
  const displayLabel = clDisplayLabel ?? `${label} (${number})`;
  return { label, number, displayLabel, userid: zrgSipUserName, password: zrgSipPassword, phoneid: id };
}

function credentialsOf(line: Destination): WebCredentials {
  const { account } = USER;
  const [pbxUsername = '', pbxHost = '', pbxPassword = ''] = SETTINGS.isDeployed()
    ? [pbxSetting('sip_user_name'), pbxSetting('sip_proxy_ip'), pbxSetting('sip_password')]
    : [line.sipUserName ?? line.number, account.pbxIP, line.zrgSipPassword];
  return {
    pbxUsername,
    pbxHost,
    pbxPassword,
    destId: line.id,
    zrgHost: webPage.webRtcZrgServer || account.zrgIPAddress || location.hostname,
    zrgUsername: line.zrgSipUserName ?? '',
  };
}

/** In development a new profile can talk at once. What its user chooses afterwards stands. */
function switchOnForReadyAccount(): void {
  if (!build.readyAccount?.softphone || settings.readySoftphoneTaken || !WEB_RTC.cachedCreds) return;
  LOG.i('WebRTC', 'Switching the softphone on for the first login');
  settings.readySoftphoneTaken = true;
  settings.selectedSipIndex = webPage.webRTCSelectedId;
  SETTINGS.set('general.use_softphone', true);
  PHONE.setCallUsing(WEB_RTC.cachedCreds.destId);
}
