import { kivo } from '../../../core/kivo.ts';
import { Locale } from '../../../core/locale.ts';
import { canAddParticipants, offersMeetingWith, startMeetingWith } from '../../../items/chat/actions.ts';
import { Ferrun } from '../../../cloud/index.ts';
import { isDualModeChat } from '../../../server/user/gates.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';
import type { ContextAction } from '../../../widgets/menus/context-menu.ts';

/** Whether the server's conversations can only be read, as the cloud has taken over. */
export function isCloudOnly(): boolean {
  return Ferrun.getIsEnabled() && !isDualModeChat();
}

export function canAdd(): boolean {
  return canAddParticipants() && !isCloudOnly();
}

interface MenuFacts {
  others: readonly ContactLite[];
  /** Both only while they can be done. */
  add: (() => void) | false;
  clear: (() => void) | false;
}

export function menuOf({ others, add, clear }: MenuFacts): ContextAction[] {
  const { Add, ClearConversation, ConferenceAdHoc } = Locale.S;
  const entries: ContextAction[] = [
    { label: Add, icon: 'person-add', disabled: !add, fn: () => add && add() },
  ];
  if (clear) entries.push({ label: ClearConversation, icon: 'delete', fn: clear });
  if (offersMeetingWith(others)) {
    const disabled = kivo.app.launchedWithoutServer;
    entries.push({ label: ConferenceAdHoc, icon: 'meeting', disabled, fn: () => startMeetingWith(others) });
  }
  return entries;
}
