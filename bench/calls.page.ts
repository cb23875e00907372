/*
 * Feeds the call model with made-up server notifications and times how it copes, with no screens
 * loaded. The prepare step has to come first: it puts stubs in place of the server, storage and
 * toasts, fills the phone index and starts the model. The other steps then share that state, each
 * returning a time in ms, and those that check their outcome throw when it is wrong, so a fast but
 * broken run gives no figure.
 */
import { dialRules } from '../dev/servers/company/calls/numbers.ts';
import { connectFloors } from '../www/app/application/floors.ts';
import { PHONE_UI } from '../www/app/calls/dial/phone-ui.ts';
import { CALLS } from '../www/app/calls/index.ts';
import { pairOf } from '../www/app/calls/merge/pair.ts';
import { findPartner } from '../www/app/calls/merge/partner.ts';
import { CallV2 } from '../www/app/calls/model/call.ts';
import type { PspCall } from '../www/app/calls/model/psp-call.ts';
import { kivo } from '../www/app/core/kivo.ts';
import { Locale } from '../www/app/core/locale.ts';
import { settings } from '../www/app/core/settings/tree.ts';
import { SERVICES } from '../www/app/server/services/index.ts';
import { USER } from '../www/app/server/user/index.ts';
import type { ContactLite } from '../www/app/store/contacts/types.ts';
import { PHONE_CACHE } from '../www/app/store/numbers/phone-index.ts';
import { STORAGE } from '../www/app/store/storage.ts';
import { en } from '../www/lang/en.ts';
import { CALL_LOGS } from '../www/app/calls/history/index.ts';
import { DIALER } from '../www/app/calls/dial/dialer.ts';
import { DialogUtils } from '../www/app/widgets/dialogs/dialog-utils.ts';

/**
 * Contact n and call n share the number +4930555 followed by 20001 + n, so each caller is a known
 * contact as long as there are at least as many contacts as calls. With 50,000 contacts the last
 * is 70000, still five digits like the extension length set below.
 */
const FIRST = 20_001;
const desk = { id: 501, number: '2001', type: 'DeskPhone', dialableFrom: true };
/**
 * Goes up by one per report, so that no two events have the same time and later ones have the
 * greater.
 */
let clock = 0;

/**
 * Events with the same call number share a SESSION_ID, which ties them to one call. Without a
 * cause, JSON.stringify leaves EVENT_CAUSE_TEXT out altogether.
 */
function report(name: string, call: number, mask: number, cause?: string): void {
  const event = {
    EVENT__NAME: name,
    EVENT_TIME: String(++clock),
    EVENT_CAUSE_TEXT: cause,
    SESSION_ID: `${call}_1`,
    THIS_DEVICE_NUM: desk.number,
    DI2_OTHER_DEVICE_DN: `+4930555${FIRST + call}`,
    ALLOWED_FEATURES: String(mask),
  };
  CALLS.handleCallNotification({
    service: 'baseCallNotification',
    message: { nameValueList: JSON.stringify(event) },
  });
}

export const stage = {
  async prepare(contacts: number, rules: number): Promise<void> {
    connectFloors();
    Object.assign(Locale, en);
    Object.assign(kivo, { app: { networkState: 2 }, logCheckpoint: () => {} });
    Object.assign(USER, { account: { pbxType: 'VORLUND_8820', extensionLength: 5 }, destinations: [desk] });
    Object.assign(CALL_LOGS, { fetchCallLogs: async () => {} });
    Object.assign(STORAGE, { setRegexInfo: async () => {} });
    Object.assign(DialogUtils, { autoDismissToast: () => () => {} });
    // Repeats the known rules until there are enough, each as an object of its own.
    const regex = Array.from({ length: rules }, (_, index) => ({ ...dialRules[index % dialRules.length] }));
    Object.assign(SERVICES, { getDialDigitRegex: async () => ({ result: { regex } }) });
    settings.callUsing = desk.id;
    for (let index = 0; index < contacts; index++) {
      const _searchList = [[`+4930555${FIRST + index}`, true, 'phone']];
      PHONE_CACHE.addContact({ id: `c${index}`, firstName: 'Ann', _searchList } as unknown as ContactLite);
    }
    // The stubs above must be in place by now. Transforming one number here keeps any work of the
    // first use out of the time that dial measures.
    await Promise.all([CALLS.onStart(), DIALER.transformNumber('1')]);
  },

  /** The time for an event, in ms, measured over this many calls. Some of them overlap. */
  events(calls: number, atOnce: number): number {
    // A sliding window. With 1000 calls and 20 at once, turn 20 clears call 0 before call 20
    // arrives, so at most 20 are alive. Turns 1000 to 1019 only clear the calls 980 to 999.
    const start = performance.now();
    for (let call = 0; call < calls + atOnce; call++) {
      if (call >= atOnce) report('CallClearedEvent', call - atOnce, 0);
      if (call >= calls) continue;
      report('CallReceivedEvent', call, 262_154);
      report('CallEstablishedEvent', call, 2_885_632);
      report('CallHeldEvent', call, 4_458_496, 'HardHoldInvoked');
    }
    // A call left behind would make the later events work on an ever longer list, and the mean
    // would mean nothing.
    if (CALLS.currentCalls.length || CALLS.sessionIndex.size)
      throw new Error('Something is left of the calls');
    // Three reports on the way in and one to clear make four events for each call.
    return (performance.now() - start) / (calls * 4);
  },

  /** The time to find the other report for each of this many softphone calls, in ms for all together. */
  partners(count: number): number {
    const numbers = Array.from({ length: count }, (_, index) => String(FIRST + index));
    const servers = numbers.map((displayNumber) => Object.assign(new CallV2(), { displayNumber }));
    // The server's calls exist before the clock starts, but the pairs are built within it: 20
    // softphone calls against 20 others make 400 pairs.
    const start = performance.now();
    for (const displayNumber of numbers) {
      const pairs = servers.map((call) => pairOf(null, call, { displayNumber } as PspCall));
      if (findPartner(pairs, 'bench')?.pair.ctiNumber !== displayNumber) throw new Error('A wrong partner');
    }
    return performance.now() - start;
  },

  /** The time from the press to the request, in ms. */
  dial(): Promise<number> {
    // The promise resolves when the dialling code reaches the stubbed request, which has to be
    // installed before the press. If no request is made, it stays pending.
    const start = performance.now();
    return new Promise((resolve) => {
      Object.assign(SERVICES, { makeWebCall: async () => resolve(performance.now() - start) });
      PHONE_UI.makePhoneCall('+49 (0) 30 555-2002');
    });
  },
};

// The bench calls these functions by name in strings, so they must be global.
Object.assign(globalThis, { stage });
