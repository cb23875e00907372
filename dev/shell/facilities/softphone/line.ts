/*
 * Registers one SIP account, places its calls and turns the phone's changes of state into messages
 * for the app. Requests come in through `lineHandlers`; `connect` needs `line.account` to be set
 * and does nothing without it. From then on the phone's listeners keep `line.isRegistered` up to
 * date, which decides what a later `connect` does. An emergency location comes ahead in its own
 * request or with the call, and `placeCall` merges the two.
 */
import { SoftPhone } from '../../../../www/app/softphone/sip/sip-phone.ts';
import type {
  ConferenceMode,
  ExtensionHeader,
  PhoneConfig,
} from '../../../../www/app/softphone/sip/types.ts';
import { callListeners, dial, hasCalls } from './calls.ts';
import { openMicrophone } from './devices.ts';
import { E, emitOnLine, isPhone, M, P, type Asked, type Handlers } from './wire.ts';

/** The keys of the line's configuration. */
export const C = { registrar: 1000, user: 1002, password: 1003, pbx: 1031, conference: 1036, expires: 1039 };
const [PBX_BY_KEYS, PBX_BY_RESUME] = ['2', '6'];
const EMERGENCY_NUMBERS = ['911', '112'];
/** The SIP status for each of the phone's reasons. */
const statuses: Record<string, number> = {
  UserGone: 410,
  Rejected: 403,
  Redirected: 301,
  'Authentication Error': 401,
};

export const line = {
  account: undefined as Asked | undefined,
  phone: undefined as SoftPhone | undefined,
  isRegistered: false,
  /** The emergency location. A desktop sends it to the stack in advance, a phone with the call. */
  whereabouts: {} as Asked,
};
/**
 * `configOf` hands this very array to the phone at registration, so `placeCall` empties and
 * refills it in place. A new array would not reach a phone that is registered already.
 */
const emergencyHeaders: ExtensionHeader[] = [];

export const lineHandlers: Handlers = {
  [M.connected]: (_asked, isRefused) => connect(isRefused),
  [M.register]: (_asked, isRefused) => connect(isRefused),
  // With running calls, the line waits for the next network.
  [M.disconnected]: () => (hasCalls() ? (line.isRegistered = false) : disconnect()),
  [M.location]: (asked) => (line.whereabouts = asked),
  [M.call]: placeCall,
};

function connect(isRefused: boolean): void {
  if (!line.account) return;
  if (isRefused) return emitOnLine(E.notRegistered, { [P.status]: 403 });
  // Nothing is registered anew here. The app only gets the two events it would see after a real
  // registration.
  if (line.isRegistered) return [E.registering, E.registered].forEach((event) => emitOnLine(event));
  // Registration is lost but calls still run: `disconnect` would end them, so the same phone
  // reconnects.
  if (hasCalls()) return line.phone?.reconnect();
  disconnect();
  const phone = (line.phone = SoftPhone.getInstance());
  phone.setEventListenersV2({
    ...callListeners(phone),
    registrationStateChanged({ state: { name }, reason }) {
      // Events that arrive after `disconnect` has cleared `line.phone` must not change the line's
      // state or reach the app.
      if (phone !== line.phone) return;
      line.isRegistered = name === 'Registered';
      // A failure carries a SIP status: the reason "Rejected" gives 403, and a missing or unlisted
      // reason gives 503.
      if (name === 'Registering') emitOnLine(E.registering);
      else if (name === 'Registered') emitOnLine(E.registered);
      else if (name === 'Failed')
        emitOnLine(E.notRegistered, { [P.status]: statuses[reason?.name ?? ''] ?? 503 });
    },
    networkStateChanged({ state: { name } }) {
      if (phone !== line.phone || name === 'Connected') return;
      line.isRegistered = false;
      emitOnLine(E.registrationLost);
    },
  });
  phone.register(configOf(line.account)).catch(() => emitOnLine(E.notRegistered, { [P.status]: 400 }));
}

/** Ends the line, and with it its calls. */
export function disconnect(): void {
  const { phone } = line;
  // Cleared before `unregister`, so that the listeners above ignore what the unregistering itself
  // sets off.
  [line.phone, line.isRegistered] = [undefined, false];
  phone?.unregister();
}

function placeCall(asked: Asked, isRefused: boolean): void {
  const number = asked[P.number] ?? '';
  // The location sent ahead counts only for emergency numbers, and the call's own values win over
  // it. With "A" sent ahead, a call to 911 without a location gets "A", while a call to another
  // number gets "-", which means none.
  const known = EMERGENCY_NUMBERS.includes(number) ? line.whereabouts : {};
  // From here on, `location` is the caller's place and hides the browser's global of that name,
  // which `configOf` uses.
  const { [P.location]: location = '-', [P.organisation]: organisation = '-' } = { ...known, ...asked };
  const isEmergency = location !== '-';
  // Emptied for each call, or the organisation of an earlier call would go out with this one.
  emergencyHeaders.length = 0;
  if (organisation !== '-') {
    emergencyHeaders.push({ name: 'E911-Organization-ID', value: organisation, types: 'CallEmergency' });
  }
  line.phone?.setLocationData({ locationRefs: [location], geolocationRouting: true });
  // A refused call is still handed to `dial`, but without a phone.
  void dial(isRefused ? undefined : line.phone, number, { isEmergency, locationEnabled: isEmergency });
}

/**
 * The configuration of the SIP phone. It uses the company's gateway for browsers, as a page can only open web
 * sockets.
 */
function configOf(account: Asked): PhoneConfig {
  const { [C.registrar]: registrar = '', [C.user]: user = '', [C.password]: password = '' } = account;
  // A page loaded over http opens its socket to its own host, any other page an encrypted one to
  // the registrar.
  return {
    wsServers: location.protocol === 'http:' ? `ws://${location.host}` : `wss://${registrar}:5063`,
    userDomain: `${user}@${registrar}`,
    password,
    registrar,
    sessionExpires: 0,
    registerExpires: Number(account[C.expires]),
    userAgent: 'Native stand-in',
    codecs: { audio: ['opus', 'g722', 'pcmu', 'pcma'] },
    conference: conferenceMode(account),
    contactUri: { user, params: [] },
    staticExtensionHeaders: emergencyHeaders,
    extensionHeaderNames: [],
    // On other platforms, the app plays this tone.
    soundResources: isPhone ? { Ringback: 'resources/ringtones/ringback.wav' } : {},
    openMicrophone,
    allowReferral: async () => ({}),
    mediaStatsInterval: 30_000,
    sendKeepAlives: false,
    bandwidthOptimization: false,
    allowedCallNotify: 1,
  };
}

/**
 * The kind of exchange decides how calls are joined: "6" resumes, "2" sends keys, and all else, a
 * missing value too, refers. Only a missing code takes the default, so "2" with the code "5" gives
 * `dtmf` with "5", and without a code "3".
 */
function conferenceMode({ [C.pbx]: pbx, [C.conference]: code }: Asked): ConferenceMode {
  if (pbx === PBX_BY_RESUME) return { mode: 'resume' };
  if (pbx === PBX_BY_KEYS) return { mode: 'dtmf', accessCode: code ?? '3' };
  return { mode: 'refer', accessCode: code ?? '*40', referResumeDelay: 1 };
}
