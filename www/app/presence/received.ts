import { LOG } from '../core/log.ts';
import { getUserLogin } from '../server/user/identity.ts';
import { answerBackground } from './background.ts';
import { tellDesktop } from './desktop.ts';
import { known } from './known.ts';
import { takeOwnPresence } from './own.ts';
import { paint } from './paint.ts';
import { isRefusal, isSameRecord, readRecord } from './record.ts';
import { forgetRefusal, onRefusal } from './refusals.ts';
import { takeAnswer, watchedAs } from './subscriptions.ts';

/** Takes what the server says of somebody. */
export function handleMessage(message: unknown): void {
  const record = readRecord(message);
  if (!record) return;
  const id = (record.id = watchedAs(record.id));
  if (isRefusal(record)) {
    LOG.d('PresenceModel', () => `Empty subscription received: ${LOG.stringifyRedacted(record)}`);
    return onRefusal(id);
  }
  forgetRefusal(id);
  const isOwn = id === getUserLogin();
  const before = known.get(id);
  const isAnswer = takeAnswer(id);
  if (before && !isOwn && !isAnswer && isSameRecord(before, record)) return;
  LOG.d('PresenceModel', () => `handle presence update: ${LOG.stringifyRedacted(record)}`);
  known.set(id, record);
  answerBackground(id);
  if (isOwn) takeOwnPresence(record);
  paint([record]);
  tellDesktop(record);
}
