import { post } from '../../core/bus.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { CALL_LOGS } from '../../calls/history/index.ts';
import { VOICEMAIL } from '../../calls/voicemail/index.ts';
import { ZEBCREATE_MODEL } from '../../meet/adhoc/index.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { MEET_MODEL } from '../../meet/channel-meets/index.ts';
import { WHITELIST } from '../../presence/allowed/index.ts';
import { RINGGROUP } from '../../presence/ring-groups.ts';
import { STATUS } from '../../presence/status/index.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { userProfileChangeRestartClient } from '../../server/user/profile.ts';
import { SHORTCUTS } from '../../shortcuts/index.ts';
import { PSP } from '../../softphone/index.ts';
import { CONTACTS } from '../../store/contacts/index.ts';
import { GROUPS } from '../../store/groups/index.ts';
import { notifications } from './notifications.ts';
import type { NamedStep } from './owed.ts';

interface NotifiedStep extends NamedStep {
  /** Whether a late start also includes it. Not where the step depends on the account or updates an open page. */
  isInLateStart?: boolean;
}

const step = (name: string, method: () => unknown): NotifiedStep => ({ name, method: async () => method() });
const lateStep = (name: string, method: () => unknown): NotifiedStep => ({
  ...step(name, method),
  isInLateStart: true,
});

/** Does what the notification with this command does, without any content. */
const as = (command: number) => () => notifications[command]!(undefined);

/**
 * Fetches everything that the server otherwise sends as notifications. If it has forgotten the session, any of them may
 * have been missed. What decides which phones ring comes first.
 */
export const notified: readonly NotifiedStep[] = [
  lateStep('status', () => STATUS.startSync()),
  // Before the account is fetched, as this compares with the old one.
  step('profile', () => isMinServer('9.3') && userProfileChangeRestartClient()),
  step('account and numbers', as(2003)),
  step('softphone line', () => PSP.confirmClaim()),
  step('devices', as(2054)),
  step('caller numbers', as(2060)),
  lateStep('schedules', as(2005)),
  step('places', as(2004)),
  lateStep('groups', () => GROUPS.startSync(true)),
  step('ring groups', async () => {
    await RINGGROUP.startSync();
    post('groupPresenceUpdated', { groupPresenceUpdated: true });
  }),
  step('shortcuts', () => SHORTCUTS.load()),
  step('allowed list', () => WHITELIST.startSync(true)),
  step('voicemail messages', () => VOICEMAIL.startSync()),
  lateStep('call history', () => CALL_LOGS.startSync()),
  step('deleted calls', as(2052)),
  step('conferences', () => ZEBCREATE_MODEL.getAdhocMeets(true)),
  step('team channels', () => (DAVAVA.isEnabled() ? DAVAVA.startSync(false, true) : DAVAVA.syncAgain())),
  step('meets', () => DAVAVA.isEnabled() && MEET_MODEL.getMeets(true)),
  lateStep('server version', SETTINGS.startSync),
  step('server info', () => USER.getServerInfo()),
  // A sync that is under way goes on.
  step('directory', () => (CONTACTS.isSyncDone() || CONTACTS.contactsSyncFailed) && CONTACTS.startSync()),
];
