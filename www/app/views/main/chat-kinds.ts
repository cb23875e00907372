import { isDualModeChat } from '../../server/user/gates.ts';
import { DAVAVA } from '../../meet/channels/index.ts';
import { Ferrun } from '../../cloud/index.ts';
import { isBasicUser, mayChat } from '../../server/user/rights.ts';

/** The kinds of messages that the user has. */
export interface Messaging {
  isFerrunChatEnabled: boolean;
  isLegacyChatEnabled: boolean;
  isFerrunStreamEnabled: boolean;
  isDavavaStreamEnabled: boolean;
}

export const noMessaging: Messaging = {
  isFerrunChatEnabled: false,
  isLegacyChatEnabled: false,
  isFerrunStreamEnabled: false,
  isDavavaStreamEnabled: false,
};

/** The kinds of messages that the user has now. What was once there stays, as its history can still be read. */
export function messagingNow(before: Messaging, hasServerChats: boolean): Messaging {
  const isCloudOn = Ferrun.getIsEnabled();
  const isBasic = isBasicUser();
  const isDual = isDualModeChat();
  return {
    isFerrunChatEnabled: before.isFerrunChatEnabled || (mayChat() && isCloudOn && (isDual || !isBasic)),
    isLegacyChatEnabled:
      before.isLegacyChatEnabled || hasServerChats || (mayChat() && (isDual || !isCloudOn)),
    isFerrunStreamEnabled: before.isFerrunStreamEnabled || isCloudOn,
    isDavavaStreamEnabled: before.isDavavaStreamEnabled || (!isBasic && DAVAVA.isAccessible()),
  };
}
