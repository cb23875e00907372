/*
 * Defines the numbers by which the app and the phone stack talk, and sends the stack's events.
 * Requests, events and properties are numbered separately, so a number means something only within
 * its table: 3001 answers a call as a request, but announces an outgoing one as an event. An event
 * passes from `emitOnLine` through `emit`, which turns its values into text, to `tell`, which
 * calls the app back.
 */
import { build } from '../../../../www/app/core/build.ts';
import { app } from '../../app.ts';
import { answer } from '../../shell.ts';

// The stack's messages. Written separately from the app's tables: if both used the same, a mistake would go
// unnoticed.

/** The keys of properties. */
// prettier-ignore
export const P = {
  slot: 0, number: 2, callId: 4, flag: 12, state: 17, hold: 18, transferNumber: 19, digits: 20, name: 21,
  assertedName: 22, transferId: 23, status: 24, assertedNumber: 28, integer: 31, config: 34, text: 37,
  audioPath: 38, videoInput: 39, url: 41, password: 42, list: 46, httpStatus: 48, count: 49, paused: 50,
  direction: 51, location: 57, organisation: 58, localStatistics: 60, remoteStatistics: 61,
} as const;

/** The stack's events. */
// prettier-ignore
export const E = {
  finalized: 0, pong: 3, initialized: 4,
  configured: 1000, misconfigured: 1001, redirected: 1003, notRedirected: 1004, directory: 1006, tested: 1007,
  registered: 2000, notRegistered: 2002, registrationLost: 2003, registering: 2004, hotdesk: 2005,
  incoming: 3000, outgoing: 3001, ringing: 3002, answered: 3003, failed: 3004, terminated: 3005, changed: 3006,
  transferResult: 3007, updated: 3010, callList: 3011, conferenceResult: 3012, accepted: 3014, digits: 3016,
  statistics: 3018, disconnected: 6002,
  audioPaths: 7001, videoInputs: 7002, audioPath: 7003, videoInput: 7004, microphone: 7005, speaker: 7010,
} as const;

/** The app's requests. */
// prettier-ignore
export const M = {
  initialize: 0, finalize: 1, ping: 2, configure: 1000, redirect: 1001, directory: 1003, test: 1004,
  register: 2000, call: 3000, answer: 3001, reject: 3002, terminate: 3003, hold: 3004, resume: 3005,
  videoOn: 3006, videoOff: 3007, transfer: 3008, mute: 3009, unmute: 3010, digits: 3011, answerAudio: 3012,
  callsOn: 3015, callsOff: 3016, callList: 3017, conference: 3018, muteSpeaker: 3019, unmuteSpeaker: 3020,
  deflect: 3023, location: 3024, muteRinger: 3026, connected: 5000, disconnected: 5001,
  audioPaths: 6001, videoInputs: 6002, setAudioPath: 6003, setVideoInput: 6004, audioPath: 6005,
  videoInput: 6006, microphone: 6007, speaker: 6014,
} as const;

/**
 * The outermost kind of a callback. All events of `E` travel under `message`, with their own
 * number inside the text.
 */
export const codes = { started: 1, stopped: 2, message: 3, video: 4, error: 999 } as const;

/**
 * The slot of the one line. Events about the stack as a whole use slot 0 instead, and the line's
 * account is found under this number in the configuration.
 */
export const LINE = '50';

export const isPhone = build.android || build.ios;

/**
 * The keys arrive as text from JSON, but `asked[2]` still finds "2", as JavaScript turns numeric
 * keys into text.
 */
export type Asked = Partial<Record<number, string>>;
/** Handlers by request. `isRefused` is set if a test wants this one to fail. */
export type Handlers = Partial<Record<number, (asked: Asked, isRefused: boolean) => unknown>>;

/** Sends a message to the app, each in a separate task. */
export function tell(code: number, msg?: unknown): void {
  // `PSP_PLUGIN` is looked up when the task runs. If the app has none by then, the message is
  // dropped and not kept for later.
  answer(() => app.PSP_PLUGIN?.callback({ type: 'psp', code, msg }));
}

export function emit(messageId: number, values: Record<number, unknown> = {}): void {
  // Numbers and booleans become text, while objects such as the directory's list stay as they are:
  // `{ 31: 4, 12: true }` is sent as `{ "31": "4", "12": "true" }`.
  const asText = (key: string, value: unknown) => (key && typeof value !== 'object' ? String(value) : value);
  // Undefined values must go first, or they would be sent as the word "undefined".
  const given = Object.entries(values).filter(([, value]) => value !== undefined);
  const properties = Object.fromEntries(given.map(([key, value]) => [key, asText(key, value)]));
  tell(codes.message, JSON.stringify({ messageId, properties }));
}

/**
 * Adds the line's slot. As `values` comes last, a slot given there would win.
 */
export function emitOnLine(messageId: number, values: Record<number, unknown> = {}): void {
  emit(messageId, { [P.slot]: LINE, ...values });
}
