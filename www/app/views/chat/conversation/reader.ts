import { countsAsUnread } from '../../../chat/reading.ts';
import { CHATMODEL } from '../../../chat/index.ts';
import type { ServerChatMessage } from '../../../chat/records.ts';
import { send } from '../../../core/bus.ts';
import { kivo } from '../../../core/kivo.ts';
import type { View } from '../../../core/view/view.ts';
import { isInSight, onChanceToSee } from '../../parts/in-sight.ts';

/** Marks a page's messages as read, once somebody can have seen them. */
export class Reader {
  private readonly view: View;
  private unread: ServerChatMessage[] = [];
  /** The messages that came while the user read further up. */
  private below: ServerChatMessage[] = [];
  private isMarking = false;

  constructor(view: View) {
    this.view = view;
    onChanceToSee(() => void this.mark(), view.signal);
  }

  private get isSeen(): boolean {
    return kivo.app.isTopView(this.view) && isInSight(this.view.container);
  }

  /**
   * Takes new messages, and tells whether they begin what the user hasn't seen. `isBelow`: they are out of sight until
   * `reachEnd`.
   */
  add(messages: readonly ServerChatMessage[], isBelow = false): boolean {
    const wasBehind = [...this.unread, ...this.below].some(countsAsUnread);
    (isBelow ? this.below : this.unread).push(...messages.filter(({ _read }) => !_read));
    const isSeen = this.isSeen && !isBelow;
    if (isSeen) void this.mark();
    else send('chatNotif');
    return !isSeen && !wasBehind && messages.some(countsAsUnread);
  }

  reachEnd(): void {
    this.unread.push(...this.below.splice(0));
    void this.mark();
  }

  /** Forgets the messages, which are no longer stored. */
  clear(): void {
    this.unread = [];
    this.below = [];
  }

  /** Marks the messages as read. Those that come while the store is at work follow in one batch. */
  private async mark(): Promise<void> {
    if (this.isMarking) return;
    this.isMarking = true;
    while (this.unread.length > 0 && this.isSeen) await CHATMODEL.markChatsAsRead(this.unread.splice(0));
    this.isMarking = false;
  }
}
