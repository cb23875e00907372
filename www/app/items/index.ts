import { ChatMessageContainer } from './chat/chat-message-container.ts';
import { ChatMessageContent } from './chat/chat-message-content.ts';
import { ChatContent } from './chat/chat-content.ts';
import { BaseContentInterface } from './base.ts';
import { ContactCardContainer } from './containers/contact-card-container.ts';
import { ContactInformationContainer } from './containers/contact-information-container.ts';
import { InCallContent } from './calls/in-call-content.ts';
import { InCallContainer } from './containers/line/in-call-container.ts';
import { LineContainer } from './containers/line/line-container.ts';
import { MeetContainer } from './containers/line/meet-container.ts';
import { SearchContainer } from './containers/line/search-container.ts';
import { ContactContent } from './person/contact-content.ts';
import { ContactInformationContent } from './person/contact-information-content.ts';
import { ContactRelatedContent } from './person/contact-related-content.ts';
import { WhiteListContent } from './person/white-list-content.ts';
import { CONTENT, defineContainer, defineContent } from './registry.ts';
import { CallContent } from './calls/call-content.ts';
import { VoicemailContent } from './calls/voicemail-content.ts';
import { GroupContent } from './groups/group-content.ts';
import { LoadingContent, SpeeddialContent, UrlContent } from './shortcut/contents.ts';
import { ShortcutContainer } from './shortcut/shortcut-container.ts';

/** Puts all contents and containers into `CONTENT`, by their keys. */
export function defineItems(): void {
  Object.assign(CONTENT.CLASSES, { BaseContentInterface, ContactRelatedContent });
  defineContent('CHAT', { ChatContent });
  defineContent('CHAT_MESSAGE', { ChatMessageContent });
  defineContainer('CHAT_MESSAGE', { ChatMessageContainer });
  defineContent('CONTACT', { ContactContent });
  defineContent('CONTACT_INFORMATION', { ContactInformationContent });
  defineContent('CALL', { CallContent });
  defineContent('GROUP', { GroupContent });
  defineContent('VOICEMAIL', { VoicemailContent }, 'VM');
  defineContent('SPEED', { SpeeddialContent });
  defineContent('URL', { UrlContent });
  defineContent('LOADING', { LoadingContent });
  defineContent('IN_CALL', { InCallContent });
  defineContent('WHITELIST', { WhiteListContent });
  defineContainer('CONTACT_CARD', { ContactCardContainer });
  defineContainer('CONTACT_INFORMATION', { ContactInformationContainer });
  defineContainer('SHORTCUT', { ShortcutContainer });
  defineContainer('LINE', { LineContainer });
  defineContainer('SEARCH', { SearchContainer });
  defineContainer('IN_CALL', { InCallContainer });
  defineContainer('MEET', { MeetContainer });
}
