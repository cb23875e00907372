import { accountOf } from './account.ts';
import { findByNumber, type Company } from './company.ts';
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
  /** Seconds. */
  length: number;
  fax?: true;
  /** Those that were forwarded inside it. */
  child?: Recording[];
}

interface NewMessage {
  /** "****" when it is withheld. */
  callerID: string;
  seconds?: number;
  fax?: boolean;
  /** The number of somebody whose message is forwarded inside it. */
  forwards?: string;
}

export function leaveMessage(company: Company, person: Person, message: NewMessage): void {
  accountOf(company, person).voicemail.unshift(record(company, message));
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

/** Also those that lie inside others. */
export function allRecordings(recordings: readonly Recording[]): Recording[] {
  return recordings.flatMap((recording) => [recording, ...allRecordings(recording.child ?? [])]);
}

export function markRead(company: Company, person: Person, recording: Recording): void {
  changeMailbox(company, person, () => (recording.read = 1));
}

/** Its addresses end with it. */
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

/** The lamp goes out with the last unread message. */
function changeMailbox(company: Company, person: Person, change: () => unknown): void {
  const isWaiting = () => accountOf(company, person).voicemail.some(({ read }) => !read);
  const wasWaiting = isWaiting();
  change();
  if (wasWaiting && !isWaiting()) notify(company, person, 2002, { event: 'MWI_OFF' });
}
