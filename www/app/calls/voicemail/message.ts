import { shortText } from '../../core/text/long-text.ts';
import { compareCodeUnits } from '../../core/text/names.ts';
import { asList, asText, asTime, isRecord, withNumbers } from '../../core/utils/records.ts';
import type { ContactLite, HighlightSection } from '../../store/contacts/types.ts';

/** A voice or fax message, as the server sends it. */
export interface VoicemailMessage {
  recordingID: string;
  /** "****" when it was withheld. */
  callerID?: string;
  callerDisplayName?: string;
  /** In UTC, or empty. Such texts sort as time does. */
  receivedDate: string;
  read?: 0 | 1 | true;
  /** In seconds. */
  length?: number;
  fax?: boolean;
  /** The messages that were forwarded inside this one. */
  child?: VoicemailMessage[];
  unpublished?: boolean;
  highlightSection?: HighlightSection;
}

export interface VoicemailEntry {
  message: VoicemailMessage;
  contact: ContactLite | null;
  /** Its kind in lists that mix it with others. */
  type?: 'VM';
}

export const isUnread = ({ read }: VoicemailMessage): boolean => read === 0;

/** The messages of an answer, newest first. What has no id can't be played, kept or deleted. */
export function messagesIn(received: readonly unknown[]): VoicemailMessage[] {
  const messages = received.filter(isRecord).filter(({ recordingID }) => asText(recordingID));
  return messages.map(messageOf).sort((a, b) => compareCodeUnits(b.receivedDate, a.receivedDate));
}

const isFalse = (flag: unknown) => /^(false|0)$/i.test(String(flag));

function messageOf({ child, read, fax, ...received }: Record<string, unknown>): VoicemailMessage {
  const time = asTime(received.receivedDate);
  return {
    ...withNumbers(received, 'length'),
    // Only a message of which that is said is unread.
    read: isFalse(read) ? 0 : 1,
    fax: Boolean(fax) && !isFalse(fax),
    recordingID: String(received.recordingID),
    callerID: shortText(String(received.callerID ?? '')),
    callerDisplayName: shortText(String(received.callerDisplayName ?? '')),
    receivedDate: Number.isNaN(time) ? '' : new Date(time).toISOString(),
    child: messagesIn(asList(child)),
  };
}

/** A clustered call server names its own extensions without the prefix under which the directory has them. */
export function withNodePrefix(callerID: string, prefix: string, extensionLength = 0): string {
  const isExtension = /^\d+$/.test(callerID) && prefix.length + callerID.length <= extensionLength;
  return isExtension && !callerID.startsWith(prefix) ? prefix + callerID : callerID;
}

/** The message of that id: this one, or one that lies in it at any depth. */
export function findMessage(message: VoicemailMessage, recordingID: string): VoicemailMessage | undefined {
  if (message.recordingID === recordingID) return message;
  return message.child?.map((child) => findMessage(child, recordingID)).find(Boolean);
}
