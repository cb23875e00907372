import { playModels } from '../application/models.fixture.ts';
import { Device } from '../server/settings/device.fixture.ts';
import type { Destination } from '../server/user/numbers/destination-record.ts';
import type { CtiCallEvent } from './model/cti-event.ts';
import type { CallModelEvent } from './model/events.ts';

export const desk: Destination = {
  id: 501,
  label: 'Desk',
  number: '2001',
  type: 'DeskPhone',
  dialableFrom: true,
};

const MASK = {
  RING: 262_154,
  OUT: 262_144,
  ACTIVE: 2_885_632,
  HELD: 4_458_496,
  ASIDE: 4_194_432,
  ONLY_RETRIEVE: 4_194_304,
  C_DIAL: 4096,
  C_RING: 12_288,
  C_ACTIVE: 537_216,
  CONF: 2_884_608,
  NONE: 0,
};

const people: Record<string, [string, string]> = { 71: ['2002', 'Bob Hale'], 72: ['2004', 'Dev Patel'] };

/** The call model of Ann's app, with a record of what it says and of what it asks the server. */
export async function startCalls(platform: 'browser' | 'android' = 'browser') {
  const device = new Device();
  const app = await device.start(platform);
  const { globals } = await import('../globals.ts');
  const { en } = await import('../../lang/en.ts');
  const { CALLS, SERVICES, DialogUtils, Locale, USER } = globals;
  Object.assign(Locale, en);
  let time = 0;

  const stage = {
    ...globals,
    app,
    device,
    events: [] as CallModelEvent[],
    /** Each request as "<feature> <session> …", or as "dial <phone> <number>". */
    requests: [] as string[],
    toasts: [] as string[],
    /** The server's replies to the next requests. It agrees to all that come after them. */
    replies: [] as (() => Promise<unknown>)[],

    /** The server reports: "Established 71_1 ACTIVE", perhaps with a cause behind it. */
    report(line: string, more: CtiCallEvent = {}): void {
      const [name, id, mask, cause] = line.split(' ') as [string, string, keyof typeof MASK, string?];
      const callId = id.split('_')[0]!;
      const [number, label] = people[callId] ?? [];
      const event = {
        EVENT__NAME: /^(Device|Extension|Remote)/.test(name) ? `${name}Event` : `Call${name}Event`,
        SESSION_ID: id,
        EVENT_TIME: String(++time),
        EVENT_CAUSE_TEXT: cause,
        EVENT_CALL_ID: `e${callId}`,
        GLOBAL_CALL_ID: `g${callId}`,
        MONITOR_ID: 'm',
        THIS_DEVICE_NUM: '2001',
        DI2_OTHER_DEVICE_DN: number,
        DI2_OTHER_DEVICE_NAME: label,
        ALLOWED_FEATURES: String(MASK[mask]),
        ...more,
      };
      const message = { nameValueList: JSON.stringify(event) };
      CALLS.handleCallNotification({ service: 'baseCallNotification', message });
    },

    /** Each call as "71 ACTIVE LOCAL_HOLD with 72". */
    calls: () =>
      CALLS.currentCalls.map(({ ctiCallId, state, holdState, consultLink }) => {
        const words = [
          ctiCallId,
          CALLS.CALL_STATE.toString(state),
          holdState && CALLS.HOLD_STATE.toString(holdState),
        ];
        return [...words, consultLink && `with ${consultLink}`].filter(Boolean).join(' ');
      }),
    call: (id: string) => CALLS.getCallBySessionId2(id)!,
    session: (id: string) => CALLS.getSessionBySessionId(id)!,

    reset(): void {
      CALLS.clearCtiCalls();
      for (const list of [stage.events, stage.requests, stage.toasts, stage.replies, device.logged])
        list.length = 0;
      USER.account = { pbxType: 'VORLUND_8820', tenant: 't1', extensionLength: 4 };
      USER.destinations = [desk];
    },
  };

  const ask = (...words: unknown[]) => {
    stage.requests.push(words.filter(Boolean).join(' '));
    return stage.replies.shift()?.() ?? Promise.resolve();
  };
  Object.assign(SERVICES, {
    makeWebCall: (number: string, source: string) => ask('dial', source, number),
    modifyWebCall: (feature: string, id: string) => ask(feature, id),
    transferWebCall: (feature: string, id: string, ...rest: object[]) =>
      ask(feature, id, Object.values(rest[3]!)[0]),
    sendWebCallDTMF: (id: string, ...rest: string[]) => ask('DialDigits', id, rest[3]),
  });
  const toast = (text: string) => (stage.toasts.push(text), () => {});
  Object.assign(DialogUtils, {
    showToast: toast,
    autoDismissToast: toast,
    extendedDismissToast: toast,
    steadyToast: toast,
  });
  await playModels({
    CALL_LOGS: { fetchCallLogs: async () => {} },
    CALL_UI: {
      handleCallEvents: (event: CallModelEvent) => stage.events.push(event) > 0,
      filterDestsActive: (all: Destination[]) => all,
      filterDestsIdle: (all: Destination[]) => all,
      isNewCallAllowed: (allowed: object) =>
        Boolean(Object.assign(allowed, { cti: true, softphone: true, ehdu: true })),
      isFeaturePending: () => false,
    },
  });
  app.SETTINGS.set('currentServerVersion', '9.6');
  app.settings.logLevel = 15;
  await CALLS.onStart();
  return stage;
}

export type Stage = Awaited<ReturnType<typeof startCalls>>;
