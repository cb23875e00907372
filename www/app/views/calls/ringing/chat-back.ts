import { startChat } from '../../../chat/open-chat.ts';
import { kivo } from '../../../core/kivo.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { STATUS } from '../../../presence/status/index.ts';
import { isCloudChat, offersChat } from '../../../items/person/quick-launch.ts';
import { isAvailableIM, isContactPresencePrivacyEnabled } from '../../../presence/known.ts';
import { isDualModeChat } from '../../../server/user/gates.ts';
import { mayChat } from '../../../server/user/rights.ts';
import type { ContactLite } from '../../../store/contacts/types.ts';
import { isHalfFilled } from '../../../widgets/dialogs/half-filled.ts';
import type { Caller } from './caller.ts';

/** Whether both can write to each other now. */
export async function canChatBack({ contact, presenceContact }: Caller): Promise<boolean> {
  if (!contact || !presenceContact || !offersChat() || !mayChat()) return false;
  if (isCloudChat()) return true;
  if (!isContactPresencePrivacyEnabled(presenceContact) && !isAvailableIM(presenceContact)) return false;
  const status = await STATUS.fetchCurrentStatus();
  return Boolean(status?.availabilities?.availability?.includes('AvailableIM'));
}

/** Opens a chat. Answers whether it has opened. */
export function openChatWith(colleague: ContactLite): Promise<boolean> {
  kivo.logCheckpoint(alt.checkpoint.ChatChatback);
  // The cloud's would first say that a colleague has no account there, while their call rings on.
  const isOnServer = isDualModeChat() && !colleague.ferrunGuid && isAvailableIM(colleague);
  const ferrun = isCloudChat() && !isOnServer;
  // There is no time for a question while it rings. A half-filled form stays below the chat.
  return startChat([colleague], { showHistory: true, ferrun, flushSubPageStack: !isHalfFilled() });
}
