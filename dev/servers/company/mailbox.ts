import { accountOf } from './account.ts';
import { findByNumber, type Company } from './company.ts';
import { listLater } from './late.ts';
import { notify } from './notify.ts';
import type { Person } from './people.ts';

export const voiceMailTypes = ['Selvane', 'DUVO', 'Embedded', 'Avst'] as const;
export type VoiceMailType = (typeof voiceMailTypes)[number];

export interface Recording {
  recordingID: string;
  callerID: string;
  callerDisplayName: string;
  receivedDate: string;
  read: 0 | 1;
  /** In seconds. */
  length: number;
  fax?: true;
  /** The messages that were forwarded inside this one. */
  child?: Recording[];
}

interface NewMessage {
  /** "****" if the number is hidden. */
  callerID: string;
  seconds?: number;
  fax?: boolean;
  /** The number of the person whose message is forwarded inside this one. */
  forwards?: string;
}

export function leaveMessage(company: Company, person: Person, message: NewMessage): void {
  accountOf(company, person).voicemail.unshift(listLater(record(company, message)));
  notify(company, person, 2002, { event: 'MWI_ON' });
}

function record(company: Company, { callerID, seconds = 6, fax, forwards }: NewMessage): Recording {
  const caller = findByNumber(company, callerID);
  return {
    recordingID: `m${++company.callClock}`,
    callerID,
    callerDisplayName: caller ? `${caller.firstName} ${caller.lastName}` : '',
    receivedDate: new Date().toISOString(),
    read: 0,
    length: fax ? 0 : seconds,
    ...(fax && { fax }),
    ...(forwards && { child: [record(company, { callerID: forwards })] }),
  };
}

/** All recordings, including those that were forwarded inside others. */
export function allRecordings(recordings: readonly Recording[]): Recording[] {
  return recordings.flatMap((recording) => [recording, ...allRecordings(recording.child ?? [])]);
}

export function markRead(company: Company, person: Person, recording: Recording): void {
  changeMailbox(company, person, () => (recording.read = 1));
}

/** Deletes a message. Its addresses become invalid. */
export function deleteMessage(company: Company, person: Person, recording: Recording): void {
  const account = accountOf(company, person);
  const gone = allRecordings([recording]);
  for (const [secret, offered] of company.recordings) {
    if (gone.includes(offered.recording)) company.recordings.delete(secret);
  }
  changeMailbox(
    company,
    person,
    () => (account.voicemail = account.voicemail.filter((each) => each !== recording)),
  );
}

/** Changes the mailbox. If no message is unread any more, the clients are told that the lamp goes out. */
function changeMailbox(company: Company, person: Person, change: () => unknown): void {
  const isWaiting = () => accountOf(company, person).voicemail.some(({ read }) => !read);
  const wasWaiting = isWaiting();
  change();
  if (wasWaiting && !isWaiting()) notify(company, person, 2002, { event: 'MWI_OFF' });
}
