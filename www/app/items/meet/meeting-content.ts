import { Locale } from '../../core/locale.ts';
import { nullFunc } from '../../core/namespace.ts';
import type { Range } from '../../core/text/search.ts';
import { isExpired, type MeetRecord } from '../../meet/meets/record.ts';
import { BaseContentInterface } from '../base.ts';
import type { SearchLine } from '../records.ts';

/** What the rows of meets and of conferences have in common. Their state is the models'. */
export abstract class MeetingContent extends BaseContentInterface {
  declare item: MeetRecord;
  /** What a search has found in the name. */
  highlightSection: Range[] | undefined;

  constructor(record: MeetRecord) {
    super();
    this.item = record;
  }

  get meetId(): string {
    return this.item.meetId;
  }

  override updateContent(record: MeetRecord): boolean {
    this.item = record;
    return false;
  }
  override getFirstLinePrimaryContent(): string {
    const { meetName, channelName, topic } = this.item;
    return meetName ?? channelName ?? topic ?? '';
  }
  override getFirstLineSecondaryContent(): string {
    return isExpired(this.item) ? Locale.S.DavavaMeetExpiredBadge : Locale.S.Ongoing;
  }
  override getSearchFirstLinePrimaryContent(): SearchLine {
    const text = this.getFirstLinePrimaryContent();
    const marks = (this.highlightSection ?? []).flatMap(({ start, end }) => [start, end]);
    return { text, highlightIndexArray: [0, ...marks, text.length] };
  }
  override getSearchFirstLineSecondaryContent(): SearchLine {
    const text = this.getFirstLineSecondaryContent();
    return { text, highlightIndexArray: [0, text.length] };
  }
  override requiresAcceptButton(): boolean {
    return !isExpired(this.item);
  }
  getButtonContent(): string {
    return Locale.S.DavavaMeetJoin;
  }
  override showActivityDate(): string {
    return '';
  }

  abstract override acceptInvite(): Promise<unknown>;

  /** Joins. The model tells the user of a failure. */
  joinMeeting(): void {
    this.acceptInvite().catch(nullFunc);
  }
}
