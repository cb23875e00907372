import { CHATMODEL } from '../../chat/index.ts';
import type { Step } from '../../core/utils/steps.ts';
import { pause, within } from '../../core/utils/waiting.ts';
import { SCHEDULES } from '../../presence/schedules.ts';
import { LOCATIONS } from '../../presence/places/index.ts';
import { WHITELIST } from '../../presence/allowed/index.ts';
import { RINGGROUP } from '../../presence/ring-groups.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { STATUS } from '../../presence/status/index.ts';
import { DIALER } from '../../calls/dial/dialer.ts';
import { PHONE } from '../../calls/dial/phone.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { PRESENCE } from '../../presence/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { GROUPS } from '../../store/groups/index.ts';
import { CALL_LOGS } from '../../calls/history/index.ts';
import { VOICEMAIL } from '../../calls/voicemail/index.ts';
import { SEARCHES } from '../../items/recent-searches.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';
import { ZEBCREATE_MODEL } from '../../meet/adhoc/index.ts';
import { askFor, type NamedStep } from './owed.ts';

// What each model does at the start, as lists. A model that the app does not carry is a step that is done at once.

/** Timeout for a step, in ms, so that none keeps the user out. A single request times out after half of it. */
const LIMIT = 60_000;

/** How long the menu waits for the team channels, in ms: if they come later, they are added to it. */
const CHANNELS_PATIENCE = 3000;

const step = (name: string, run: () => unknown): NamedStep => ({
  name,
  method: () => within(LIMIT, new Promise((resolve) => resolve(run()))),
});

/** The steps that load what the device holds. They run side by side, also on a slow server. */
export const localStart = (clean: boolean): Step[] => [
  step('groups', () => GROUPS.onStart()),
  step('chats', () => CHATMODEL.onStart(clean)),
  step('searches', () => SEARCHES.onStart(clean)),
  step('locations', () => LOCATIONS.onStart(clean)),
  step('schedules', () => SCHEDULES.onStart()),
  step('call history', () => CALL_LOGS.onStart(clean)),
  step('statuses', () => STATUS.onStart()),
];

/** The steps that ask the server for what the client can't work without. */
export const serverStart = (clean: boolean, throttle: boolean): Step[] => [
  step('settings', () => SETTINGS.onStart(clean)),
  step('dialling', () => DIALER.startSync(throttle)),
  step('directory', () => CONTACTS.onStart(clean)),
  {
    method: () => {
      const collaboration = step('collaboration', async () => {
        if (await DAVAVA.onStart(throttle)) void askFor([step('meets', () => MEET_MODEL.onStart())]);
      });
      return Promise.race([askFor([collaboration]), pause(CHANNELS_PATIENCE)]);
    },
  },
  step('conferences', () => {
    // That ends well without a list, too. Nobody waits for it, as each conference's own server is asked.
    const listed = ZEBCREATE_MODEL.onStart();
    void listed.then(() => askFor([step('conferences', () => ZEBCREATE_MODEL.getAdhocMeets())]));
  }),
];

/** The steps that ask the server what has changed, once the user is at work. */
export const lateStartSteps = (clean: boolean, throttle: boolean): NamedStep[] => [
  // First, as it waits for no answer: until then nobody can be written to.
  step('presence', () => PRESENCE.startSync()),
  step('statuses', async () => {
    await STATUS.startSync();
    void PHONE.startSync();
  }),
  step('groups', () => GROUPS.startSync(throttle)),
  step('voicemail', () => VOICEMAIL.onStart(clean)),
  step('places', () => LOCATIONS.startSync()),
  step('schedules', () => SCHEDULES.startSync()),
  step('server version', () => SETTINGS.startSync()),
  step('call history', () => CALL_LOGS.startSync(throttle)),
  step('allowed list', () => WHITELIST.startSync(throttle)),
  step('ring groups', () => RINGGROUP.startSync()),
  // A clean start of the voicemail has asked already.
  ...(clean ? [] : [step('voicemail messages', () => VOICEMAIL.startSync())]),
];
