import type { Message } from '../../../core/bus.ts';
import { kivo } from '../../../core/kivo.ts';
import { alt } from '../../../core/tracing/usage-metrics.ts';
import { MEET_MODEL } from '../../../meet/channel-meets/index.ts';

/** The service's room for whichever meet is active: in a frame, or in a native view. */
export abstract class ServiceRoom {
  /** The meet that it shows. */
  protected meetId: string | undefined;
  private joinedAt = 0;

  protected abstract setUp(meetId: string): void;
  protected abstract tearDown(): void;

  onMessage(message: Message): void {
    if (message.name === 'unload') return this.close();
    if (message.name !== MEET_MODEL.CHANGE) return;
    if (message.type === MEET_MODEL.JOINED_MEET) return this.open(message.meet.meetId);
    // A meet that a list no longer has ends without a message of its own.
    const isOver =
      (message.type === MEET_MODEL.END_MEET || message.type === MEET_MODEL.LEFT_MEET) &&
      message.meet.meetId === this.meetId;
    if (isOver || !MEET_MODEL.isMeetActiveMeet(this.meetId ?? '')) this.close();
  }

  private open(meetId: string): void {
    if (meetId === this.meetId || !MEET_MODEL.isMeetActiveMeet(meetId)) return;
    this.close();
    this.meetId = meetId;
    this.joinedAt = Date.now();
    kivo.logCheckpoint(alt.checkpoint.ViewDavavaMeet);
    this.setUp(meetId);
  }

  protected close(): void {
    if (this.meetId === undefined) return;
    this.meetId = undefined;
    this.tearDown();
    kivo.logDynChoice(alt.dynchoice.QuilloTimeInMeeting, Date.now() - this.joinedAt);
  }
}
