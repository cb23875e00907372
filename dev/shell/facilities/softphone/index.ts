import { html } from 'lit/html.js';
import { build } from '../../../../www/app/core/build.ts';
import type { NativePlugin } from '../../../../www/app/softphone/native/plugin.ts';
import { zamPlugin } from '../../../../www/app/device/plugin/native.ts';
import { allWritten } from '../../../../www/host/text-files.ts';
import { provide, shell, type Facility } from '../../shell.ts';
import { callHandlers, ringer, tellCalls } from './calls.ts';
import { speaker } from './devices.ts';
import { C, disconnect, line, lineHandlers } from './line.ts';
import { serviceHandlers } from './services.ts';
import { codes, E, emit, emitOnLine, isPhone, LINE, M, P, tell, type Asked, type Handlers } from './wire.ts';
import { hasConnectionService } from '../android-version.ts';

/** The stages of the stack. Each accepts the requests of the stages before it, and more. */
const [OFF, STARTED, CONFIGURED, INITIALIZED] = [0, 1, 2, 3];
const KEPT = 1000;

let stage = OFF;
let disconnectTimer: ReturnType<typeof setTimeout> | undefined;
const media = { audioPath: '1', videoInput: '1' };
/** The ids of the app's messages, the newest last. */
const sent: number[] = [];
const refusals = new Set<number>();

const engineHandlers: Handlers = {
  ...serviceHandlers,
  [M.ping]: () => emit(E.pong),
  [M.configure]: configure,
  [M.initialize]() {
    if (stage !== CONFIGURED) return;
    stage = INITIALIZED;
    emit(E.initialized);
  },
  [M.finalize]() {
    fallBackTo(STARTED);
    emit(E.finalized);
  },
};

const stackHandlers: Handlers = {
  ...lineHandlers,
  ...callHandlers,
  [M.audioPaths]: () => emit(E.audioPaths, { [P.text]: isPhone ? '1,2' : '1' }),
  [M.videoInputs]: () => emit(E.videoInputs, { [P.text]: isPhone ? '1,2' : '1' }),
  [M.audioPath]: () => emit(E.audioPath, { [P.audioPath]: media.audioPath }),
  [M.videoInput]: () => emit(E.videoInput, { [P.videoInput]: media.videoInput }),
  [M.setAudioPath]: ({ [P.audioPath]: path = '1' }) =>
    emit(E.audioPath, { [P.audioPath]: (media.audioPath = path) }),
  [M.setVideoInput]: ({ [P.videoInput]: input = '1' }) =>
    emit(E.videoInput, { [P.videoInput]: (media.videoInput = input) }),
};

function configure(slots: Asked, isRefused: boolean): void {
  const account = slots[Number(LINE)] as Asked | undefined;
  const isSound = !isRefused && (account ? stage === INITIALIZED && account[C.registrar] : slots[0]);
  if (isSound && account) line.account = account;
  else if (isSound) stage = Math.max(stage, CONFIGURED);
  emit(isSound ? E.configured : E.misconfigured, { [P.slot]: account ? LINE : 0 });
}

function fallBackTo(lower: number): void {
  disconnect();
  [stage, line.account] = [lower, undefined];
}

const tellStart = (isFastStart = false) =>
  tell(codes.started, { isFastStart, connectionService: hasConnectionService() });

const plugin: NativePlugin = {
  startEngine() {
    const isFastStart = Boolean(line.account);
    stage = Math.max(stage, STARTED);
    tellStart(isFastStart);
    if (!isFastStart) return;
    emit(E.configured, { [P.slot]: 0 });
    emit(E.initialized);
    emitOnLine(E.configured);
    if (!line.isRegistered) return;
    emitOnLine(E.registered);
    tellCalls();
  },
  stopEngine() {
    fallBackTo(OFF);
    tell(codes.stopped);
  },
  sendMessage(text) {
    const { messageId, properties = {} } = JSON.parse(text);
    if (sent.push(messageId) > KEPT) sent.shift();
    const isOwn = messageId in engineHandlers;
    if (stage < (isOwn ? STARTED : INITIALIZED))
      return console.warn(`The stack refuses ${messageId}: too early`);
    (isOwn ? engineHandlers : stackHandlers)[messageId]?.(properties, refusals.delete(messageId));
  },
  schedulePspDisconnect(ms) {
    clearTimeout(disconnectTimer);
    if (!ms) return;
    disconnectTimer = setTimeout(() => {
      disconnect();
      emit(E.disconnected, { [P.flag]: true });
    }, ms);
  },
  canMakeNativeEmergencyCalls: () => isPhone,
  // These do nothing, as a page can't switch them. The calls are recorded.
  setSelfVideo() {},
  setPushFeature() {},
  setEarlyHoldOnGsm() {},
  setUseDeviceRingtone() {},
  startForegroundService() {},
  stopForegroundService() {},
};

/**
 * Allows the microphone, as a desktop's program has it from its installation, and an iPhone's user has said yes. The
 * browser asks at the first call.
 */
function grantMicrophone(): void {
  // All other permissions are left to other facilities.
  const { hasPermissions } = zamPlugin();
  zamPlugin().hasPermissions = (names) =>
    hasPermissions(names.filter((name) => !name.endsWith('.RECORD_AUDIO')));
}

const hotdesk = (cause: number, label = '') => emitOnLine(E.hotdesk, { [P.integer]: cause, [P.text]: label });

/** The line's account, while the app is being started by a call. */
const CALLED = 'shell.calledAccount';

/** Starts the app as the push of a call does: the engine registers and rings before the page is there. */
async function startByCall(): Promise<void> {
  sessionStorage.setItem(CALLED, JSON.stringify(line.account));
  await allWritten();
  location.reload();
}

function startBeforePage(): void {
  const account = sessionStorage.getItem(CALLED);
  if (!account) return;
  sessionStorage.removeItem(CALLED);
  [stage, line.account] = [INITIALIZED, JSON.parse(account)];
  lineHandlers[M.register]!({}, false);
}

/** The host's SIP stack. It makes real calls, with the SIP phone of the browser's softphone. */
export const softphone: Facility = {
  name: 'Softphone',
  platforms: ['android', 'ios', 'osx', 'win10'],
  install() {
    provide('pspPlugin', plugin);
    startBeforePage();
    if (!build.android) grantMicrophone();
    shell.hands.softphone = {
      sent,
      speaker,
      ringer,
      startByCall,
      refuseNext: (messageId: number) => refusals.add(messageId),
      emit: (event: { messageId: number; properties?: Asked }) => emit(event.messageId, event.properties),
    };
  },
  panel: () => html`<p>Last asked: ${sent.slice(-6).join(', ') || 'nothing'}</p>`,
  mishaps: () => ({
    'Hotdesk taken': () => hotdesk(4),
    'Hotdesk failed': () => hotdesk(100, 'Logged out by the call server'),
    'Stack error': () => tell(codes.error, { code: 2000, text: 'A developer has asked for it' }),
    'Refuse a hold': () => refusals.add(M.hold),
    'Engine begins anew': () => {
      fallBackTo(STARTED);
      tellStart();
    },
  }),
};
