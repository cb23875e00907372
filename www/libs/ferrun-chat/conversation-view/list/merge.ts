import type { ChatViewConfig } from '../../records/config.ts';
import { contentTypes } from '../../records/content-types.ts';
import {
  attachmentIdOf,
  checkAllowedPlatformSystemMessage,
  isAttachment,
  isAttachmentSystemMessage,
  isSystemMessage,
  isWhisperUserMessage,
} from '../../records/message-utils.ts';
import { isConfirmed, isLocal, isSameMessage, sendOf, timeOf, type Message } from '../../records/message.ts';
import { elasticDelay } from '../../services/hub/echo-window.ts';

/** After this many pages, the messages that the service hasn't confirmed are removed. */
const mostPagesToReconcile = 3;
const groupMinutes = 5;

/**
 * Brings a shown record up to the service's copy. The record itself stays, and with it its row.
 * True when its item has something new to read.
 */
export function absorb(shown: Message, copy: Message): boolean {
  shown.wzCompChat_isDb = shown.wzCompChat_needsResync = false;
  if (timeOf(copy.modifiedOn) < timeOf(shown.modifiedOn)) return false;
  const isEdited = shown.body !== copy.body;
  // A translation is of the old words.
  if (isEdited) delete shown._embedded?.translations;
  Object.assign(shown, copy);
  return isEdited || Boolean(copy._embedded);
}

/** The list with the page's messages, and those of its records that have changed. */
export function mergePage(shown: readonly Message[], page: readonly Message[]) {
  const byId = new Map(shown.map((message) => [message.messageId, message]));
  const messages = [...shown];
  const changed: Message[] = [];
  for (const copy of page) {
    const known = byId.get(copy.messageId);
    if (!known) messages.push(copy);
    else if (absorb(known, copy)) changed.push(known);
    byId.set(copy.messageId, known ?? copy);
  }
  return { messages, changed };
}

export const isListed = (message: Message, config?: ChatViewConfig): boolean =>
  message.contentType !== contentTypes.HIDDEN &&
  !message.parentMessageId &&
  checkAllowedPlatformSystemMessage(message, config);

/**
 * A message's place in the list. What is being sent stands last, as it was written, whatever the device's clock says.
 */
const placeOf = (message: Message) =>
  isLocal(message) && message.wzCompChat_state !== 'failed'
    ? Number.MAX_SAFE_INTEGER
    : timeOf(message.createdOn);

const startOfDay = (time: number, daysLater = 0) => {
  const date = new Date(time);
  date.setDate(date.getDate() + daysLater);
  return date.setHours(0, 0, 0, 0);
};

/**
 * Filters copies out of a list, oldest first: of a message that the service stored twice, everybody sees the same one.
 */
function isFirstOfItsSend(): (message: Message) => boolean {
  const bySend = new Map<string, Message[]>();
  return (message) => {
    if (!isConfirmed(message)) return true;
    const send = sendOf(message);
    const ofSend = bySend.get(send) ?? [];
    const first = ofSend.find((each) => isSameMessage(each, message));
    if (first) first.wzCompChat_state ??= message.wzCompChat_state;
    else bySend.set(send, [...ofSend, message]);
    return !first;
  };
}

/** The messages that the list shows, in its order, with the first of each day marked. */
export function arrange(messages: readonly Message[], config?: ChatViewConfig): Message[] {
  const announced = new Set(messages.filter(isAttachmentSystemMessage).map(attachmentIdOf));
  const list = [...new Set(messages)]
    .filter((message) => isListed(message, config))
    .map((message) => ({ message, place: placeOf(message) }))
    .sort((a, b) => a.place - b.place)
    .map(({ message }) => message)
    .filter(isFirstOfItsSend())
    .filter((message) => !(isAttachment(message) && isConfirmed(message) && announced.delete(message.body)));

  const days = new Set([NaN]);
  let [day, nextDay] = [NaN, NaN];
  for (const message of list) {
    const time = timeOf(message.createdOn);
    // Working out a day takes long, and most messages are of the same day as the one before.
    const isSameDay = time >= day && time < nextDay;
    if (!isSameDay) [day, nextDay] = [startOfDay(time), startOfDay(time, 1)];
    message.wzCompChat_isStartOfDay = !isSameDay && !days.has(day);
    days.add(day);
  }
  return list;
}

const isUnconfirmed = (message: Message): boolean =>
  Boolean(message.wzCompChat_isDb || message.wzCompChat_needsResync);

/**
 * Decides about messages from the cache, or from before a reload, that no page has brought: they were deleted, or
 * belong to older pages. Undefined if the next older page is needed to tell. Those that may be too new for the
 * service's lists stay, and are also given as `spared`.
 */
export function reconcile(messages: readonly Message[], pages: number, hasOlder: boolean, now = Date.now()) {
  const oldest = (list: readonly Message[]) =>
    list.reduce((time, { createdOn }) => Math.min(time, timeOf(createdOn)), Infinity);
  const open = messages.filter(isUnconfirmed);
  const reach = oldest(messages.filter((message) => isConfirmed(message) && !isUnconfirmed(message)));
  if (open.length && hasOlder && pages < mostPagesToReconcile && reach >= oldest(open)) return undefined;

  const isInReach = (message: Message) => !hasOlder || timeOf(message.createdOn) >= reach;
  const spared = open.filter(
    (message) => isInReach(message) && Math.abs(now - timeOf(message.createdOn)) <= elasticDelay,
  );
  const stays = (message: Message) =>
    !isUnconfirmed(message) ||
    spared.includes(message) ||
    (isInReach(message) && isWhisperUserMessage(message));
  return { messages: messages.filter(stays), spared };
}

/** Whether a message goes on under its author's name above. A hidden one shows no name. */
export function isContinuationMessage(messages: readonly Message[], at: number): boolean {
  const message = messages[at]!;
  let above = at - 1;
  while (messages[above]?.wzCompChat_hidden) above--;
  const previous = messages[above];
  if (previous?.createdBy !== message.createdBy || isSystemMessage(previous) !== isSystemMessage(message))
    return false;
  return (
    Math.abs(Math.floor((timeOf(message.createdOn) - timeOf(previous.createdOn)) / 60_000)) <= groupMinutes
  );
}
