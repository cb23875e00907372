import { BaseContentInterface } from './base.ts';
import { InCallContainer } from './containers/line/InCallContainer.ts';
import { LineContainer } from './containers/line/LineContainer.ts';
import { MeetContainer } from './containers/line/MeetContainer.ts';
import { SearchContainer } from './containers/line/SearchContainer.ts';
import { ContactContent } from './person/ContactContent.ts';
import { ContactInformationContent } from './person/ContactInformationContent.ts';
import { ContactRelatedContent } from './person/ContactRelatedContent.ts';
import { WhiteListContent } from './person/WhiteListContent.ts';
import { CONTENT, defineContainer, defineContent } from './registry.ts';

/** Puts all contents and containers into `CONTENT`, by their keys. */
export function defineItems(): void {
  Object.assign(CONTENT.CLASSES, { BaseContentInterface, ContactRelatedContent });
  defineContent('CONTACT', { ContactContent });
  defineContent('CONTACT_INFORMATION', { ContactInformationContent });
  defineContent('WHITELIST', { WhiteListContent });
  defineContainer('LINE', { LineContainer });
  defineContainer('SEARCH', { SearchContainer });
  defineContainer('IN_CALL', { InCallContainer });
  defineContainer('MEET', { MeetContainer });
}
