import { dateString, timeString } from '../../core/text/times.ts';
import { areSameDay } from '../../core/utils/calendar.ts';
import { LineContainer } from '../containers/line/line-container.ts';
import type { Line } from '../containers/line/line-template.ts';
import type { ConversationContent } from './conversation-content.ts';

/** A conversation's row in a list of conversations only: it needs no icon, and the name gets the room. */
export class ChatRow extends LineContainer<ConversationContent> {
  protected override describe(): Line {
    const line = super.describe();
    const date = this.contentObject.getLastActivityDate();
    const when = date && (areSameDay(date, new Date()) ? timeString(date) : dateString(date));
    const text = this.contentObject.getSecondLinePrimaryContent();
    const lead = text && this.drawWords(text);
    return { ...line, status: '', lead, leadClasses: '', leadLabel: '', text: '', date: when ?? '' };
  }
}
