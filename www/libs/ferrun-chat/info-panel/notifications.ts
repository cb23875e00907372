import { unreadMessageDate } from '../helpers/dates.ts';
import { recordsIn } from '../helpers/records.ts';
import { t, translations } from '../services/texts.ts';
import type { InfoNotificationSettings } from './contract.ts';
import { noun } from './tabs.ts';

const hour = 3_600_000;

/** The choices for muting a conversation, each with its time in milliseconds. */
const muteTimes = new Map([
  ['wz_chat.muteForHour', hour],
  ['wz_chat.muteForDay', 24 * hour],
  ['wz_chat.always', null],
]);

export const dmMuteOptions = [...muteTimes.keys()];

export function muteUntilOf(option: string, now = Date.now()): Date | null {
  const time = muteTimes.get(option);
  return time ? new Date(now + time) : null;
}

export interface Situation {
  conversationId: string;
  isStream: boolean;
  settings?: InfoNotificationSettings | undefined;
  limit?: number | undefined;
}

export interface NotificationState {
  isEnabled: boolean;
  status: string;
  /** Whether the opt-in button or the mute list can't be used. */
  isLocked: boolean;
  /** The mute list's label; undefined where there is no such list. */
  muteLabel: string | undefined;
  notes: string[];
}

export function notificationState(situation: Situation): NotificationState {
  return situation.isStream ? ofStream(situation) : ofChat(situation);
}

function ofStream({ conversationId, settings, limit }: Situation): NotificationState {
  const optedIn = Array.isArray(settings?.optedInStreams) ? settings.optedInStreams : [];
  const isEnabled = optedIn.includes(conversationId);
  const words = {
    verb: 'optInTo',
    atLimit: 'optedInLimit',
    one: t('wz_chat.stream'),
    many: t('wz_chat.streams'),
  };
  return {
    isEnabled,
    status: statusText(isEnabled ? 'areEnabled' : 'notEnabled'),
    isLocked: !isEnabled && optedIn.length >= (limit ?? Infinity),
    muteLabel: undefined,
    notes: notesOn(limit, optedIn.length, words),
  };
}

function ofChat({ conversationId, settings, limit }: Situation): NotificationState {
  const muted = recordsIn(settings?.mutedDirects);
  const own = muted.find((entry) => entry.conversationId === conversationId);
  const time = unreadMessageDate(own?.muteUntil, translations.language);
  const untilLabel = time ? t('wz_chat.mutedUntil', { time }) : undefined;
  const [one, many] = [noun(t('wz_chat.conversation')), noun(t('wz_chat.conversations'))];
  return {
    isEnabled: !own,
    status: statusText(own ? 'areMuted' : 'areEnabled'),
    isLocked: Boolean(own) || muted.length >= (limit ?? Infinity),
    muteLabel: own ? untilLabel : t('wz_chat.mute'),
    notes: notesOn(limit, muted.length, { verb: 'mute', atLimit: 'mutedLimit', one, many }),
  };
}

const statusText = (key: string) => t(`wz_chat.${key}`, { settings: t('wz_chat.notifications') });

/** `verb` and `atLimit` are keys, the others texts. */
type Words = Record<'verb' | 'atLimit' | 'one' | 'many', string>;

function notesOn(limit: number | undefined, used: number, words: Words): string[] {
  if (typeof limit !== 'number') return [];
  const verb = t(`wz_chat.${words.verb}`).toLowerCase();
  const left = limit - used;
  const room =
    left > 0
      ? `${t('wz_chat.youCanOnly', { verb, number: left, object: left === 1 ? words.one : words.many })}.`
      : t(`wz_chat.${words.atLimit}`, { number: limit });
  return [room, t('wz_chat.workingOnUpdates', { verb, object: words.many })];
}
