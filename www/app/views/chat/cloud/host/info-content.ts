import { Locale } from '../../../../core/locale.ts';
import type { CloudContent } from '../../../../items/chat/cloud/cloud-content.ts';
import { FerrunStreamContent } from '../../../../items/chat/cloud/ferrun-stream-content.ts';
import type { InfoAction, InfoElement } from './elements.ts';

const ordinary = (title: string, key: string): InfoAction => ({ title, key, color: 'var(--action-strong)' });
const removing = (title: string, key: string): InfoAction => ({ title, key, color: 'var(--danger)' });

export function getAbout(conversation: CloudContent): InfoElement['about'] {
  const creator = conversation instanceof FerrunStreamContent && conversation.getNameOfCreator();
  const name = { title: Locale.S.Name, description: conversation.name };
  return creator ? [name, { title: Locale.S.CreatedBy, description: creator }] : [name];
}

export function getButtons(): InfoElement['buttons'] {
  return [
    { type: 'participants', title: Locale.S.Members, imgSrc: 'assets/images/wz-chat/contacts.svg' },
    { type: 'allAttachments', title: Locale.S.Files, imgSrc: 'assets/images/wz-chat/attachment.svg' },
  ];
}

export function getActions(conversation: CloudContent): InfoAction[] {
  const { S } = Locale;
  if (conversation.getIsStream())
    return [ordinary(S.EditStream, 'editStream'), removing(S.LeaveStream, 'leaveStream')];
  const home = conversation.existsOnHome()
    ? removing(S.RemoveFromHome, 'removeShortcut')
    : ordinary(S.AddToHome, 'addShortcut');
  return [
    ordinary(S.AddParticipants, 'addParticipants'),
    ...(conversation.person ? [home] : []),
    removing(S.HideConversation, 'hideConversation'),
  ];
}
