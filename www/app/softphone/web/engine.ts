import { build } from '../../core/build.ts';
import { kivo } from '../../core/kivo.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { USER } from '../../server/user/index.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { busyStates, stackStates } from '../constants.ts';
import { hasCalls } from '../front/call-end.ts';
import { endpointName } from '../front/sip-config.ts';
import { onLineGone, setStackState } from '../front/stack-state.ts';
import { chooseWebPSP, front, hasLegacyPhone, isPSPActive, isUsingWebPSP } from '../front/state.ts';
import { onStartupFailed } from '../front/start-stop.ts';
import { SoftPhone } from '../sip/sip-phone.ts';
import { LoggingSeverities, type PhoneListeners } from '../sip/types.ts';
import { callStateChanged, mediaEvent, mediaStatsUpdated } from './calls.ts';
import { getPsp3Config } from './config.ts';
import { web } from './state.ts';

/** The call servers that take a web softphone, and from which of their releases on. */
const FIRST_RELEASES: Record<string, string> = {
  VORLUND_7710: '20.4.0.57',
  KOLBREK_TQ_SEVEN: '7.3.2.0.14',
  KOLBREK_Q8820: '0',
};

/** Decides by the account and the server whether the browser runs the web softphone. */
export function updatePSPType(): void {
  if (!build.browser) return;
  const { pbxType, pbxSwVersion } = USER.account;
  if (!pbxType) return LOG.e('PSP', 'updatePSPType() called before USER.account was ready!');
  const first = FIRST_RELEASES[pbxType];
  const isTooOld = Boolean(first && pbxSwVersion) && !isMinServer(first!, pbxSwVersion);
  if (isTooOld) LOG.i('PSP', `updatePSPType() ${pbxType} ${pbxSwVersion} is older than ${first}`);
  const isWanted = isMinServer('9.5') && (Boolean(first) || USER.devFeatures.includes('beta')) && !isTooOld;
  if (isWanted !== isUsingWebPSP()) {
    LOG[web.phone || hasLegacyPhone() ? 'e' : 'i']('PSP', `updatePSPType() web softphone: ${isWanted}`);
  }
  chooseWebPSP(isWanted);
}

export function holdsConfiguration(): boolean {
  return Boolean(web.config);
}

export function hasValidConfiguration(): boolean {
  return Boolean((web.config ??= getPsp3Config()));
}

export function rebuildConfiguration(): void {
  web.config = getPsp3Config();
}

export function sendLocation(location?: string): void {
  web.phone?.setLocationData({
    locationRefs: location ? [location] : [],
    geolocationRouting: Boolean(location),
  });
}

/** Starts the web softphone, which in a browser runs for calls only. */
export function start(register: boolean): void {
  if (web.phone) return;
  if (!register) return onStartupFailed();
  const phone = (web.phone = SoftPhone.getInstance());
  phone.loggingSeverity = LoggingSeverities.DEBUG;
  phone.setEventListenersV2({
    registrationStateChanged,
    networkStateChanged,
    callStateChanged,
    holdRefused: () => DialogUtils.autoDismissToast(Locale.S.HoldRefused),
    logMessage,
    mediaEvent,
    mediaStatsUpdated,
  });
  setStackState(stackStates.PSP_ConfiguringSlot, busyStates.PSP_Busy_Starting);
  void registerPhone(phone);
}

async function registerPhone(phone: SoftPhone): Promise<void> {
  const isStarting = () => web.phone === phone && front.state === stackStates.PSP_ConfiguringSlot;
  try {
    const version = await phone.getVersion();
    LOG.i('WebPSP', `version: ${version}`);
    rebuildConfiguration();
    if (!web.config) throw new Error('There is no configuration');
    web.config.userAgent = userAgent(version);
    await phone.register(web.config);
    if (isStarting()) setStackState(stackStates.PSP_SlotConfigured);
  } catch (error) {
    // Only the error's name is logged: the library's message quotes the value that it doesn't take.
    LOG.e('WebPSP', `register() failed: ${(error as Error).name}`);
    if (isStarting()) setStackState(stackStates.PSP_ConfigFailed, 0);
  }
}

/** The phone's name for itself. Call servers look for "WebRTC/" right behind the bracket. */
function userAgent(version: string): string {
  const { BF = '', majVer = '' } = kivo.platformData ?? {};
  return `${endpointName()} (${version.replace(/^(.*)(WebRTC\/)/, '$2$1')}/${BF} ${majVer})`;
}

/** Stops the phone after the last call, also one that is only being dialled: a new configuration restarts it unasked. */
export function stop(): void {
  web.isStopPending = hasCalls();
  if (web.isStopPending) return;
  setStackState(stackStates.PSP_ShuttingDown, busyStates.PSP_Busy_ShuttingDown);
  if (web.phone) web.phone.unregister();
  else finishStop();
}

/** Ends a stop. The old phone's events are ignored from now on, as the next one may run already. */
function finishStop(): void {
  web.phone?.setEventListenersV2({});
  web.phone = undefined;
  setStackState(stackStates.PSP_Uninitialized, busyStates.PSP_NotBusy_Stopped);
}

function registrationStateChanged(event: Parameters<PhoneListeners['registrationStateChanged']>[0]): void {
  const { state, reason } = event;
  switch (state.name) {
    case 'Registering':
      return setStackState(stackStates.PSP_RegisteringSlot);
    case 'Registered':
      return setStackState(stackStates.PSP_Ready, busyStates.PSP_NotBusy_Started);
    case 'Unregistering':
      if (front.state === stackStates.PSP_ConfiguringSlot) return;
      return setStackState(stackStates.PSP_ShuttingDown, busyStates.PSP_Busy_ShuttingDown);
    case 'Unregistered':
      if (front.state === stackStates.PSP_ShuttingDown && !web.isConnected) finishStop();
      return;
    case 'Failed':
      LOG.e('WebPSP', `Registration failed! -> Reason ${reason?.name}`);
      if (reason?.name === 'UserGone') return onLineGone();
      return setStackState(stackStates.PSP_RegistrationFailed, busyStates.PSP_NotBusy_Started);
  }
}

function networkStateChanged({ state }: { state: { name: string } }): void {
  web.isConnected = state.name === 'Connected';
  if (web.isConnected) return;
  const { PSP_Busy_Starting, PSP_Busy_Restarting, PSP_NotBusy_Started } = busyStates;
  if (front.busy === PSP_Busy_Starting || front.busy === PSP_Busy_Restarting) {
    setStackState(stackStates.PSP_Offline, PSP_NotBusy_Started);
  } else if (isPSPActive()) {
    setStackState(stackStates.PSP_Offline);
  } else if (front.state === stackStates.PSP_ShuttingDown) {
    finishStop();
  }
}

function logMessage({ channel, severity, message }: Parameters<PhoneListeners['logMessage']>[0]): void {
  const { DEBUG, INFO, WARNING, ERROR, FATAL } = LoggingSeverities;
  const writers = { [DEBUG]: LOG.d, [INFO]: LOG.i, [WARNING]: LOG.w, [ERROR]: LOG.e, [FATAL]: LOG.e };
  const shown = message.replace(/^(Proxy-)?Authorization:.*\r?\n?/gim, '');
  writers[severity.value as keyof typeof writers]?.('WebPSP', `[${channel}] ${shown}`);
}
