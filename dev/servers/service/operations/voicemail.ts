import { randomUUID } from 'node:crypto';
import { voicemailNumber } from '../../company/calls/numbers.ts';
import { isListed } from '../../company/late.ts';
import { allRecordings, deleteMessage, markRead, type Recording } from '../../company/mailbox.ts';
import { AppError, inTexts, withoutEmpty, type Context, type Operations } from './operation.ts';

/** The number of wrong PINs in a row that locks a mailbox. */
const MOST_WRONG_PINS = 5;

const files = '/kvt/fs/voicemail';

export const voicemailOperations: Operations = {
  getQxmMessages(context, { mailbox, pin }) {
    const { account } = context;
    if (account.busyAnswers > 0) {
      account.busyAnswers--;
      throw new AppError('SYSTEM_BUSY', 'Try again later');
    }
    open(context, mailbox, pin);
    const messages = account.voicemail.filter(isListed).map(withoutEmpty);
    return messages.length ? inTexts({ messages }) : {};
  },
  getQxmMessageUrl(context, { recordingID, sessionHandle }) {
    const { company, person, origin } = context;
    const recording = inSession(context, sessionHandle, recordingID);
    const id = randomUUID();
    company.recordings.set(id, { person, recording });
    if (recording.fax) return { messageUrl: `${origin}${files}/${id}/fax.pdf` };
    const file =
      company.voiceMailType === 'DUVO' ? `message.mp3?id=${id}` : `message.wav?id=${id}&encoding=gsm610`;
    return { messageUrl: `${origin}${files}/${file}` };
  },
  markVoiceMessageRead: (context, { messageId }) =>
    markRead(context.company, context.person, find(context, messageId)),
  deleteQxmMessage: (context, { recordingID, sessionHandle }) =>
    deleteMessage(context.company, context.person, inSession(context, sessionHandle, recordingID)),
  changeMailboxPin(context, { mailbox, oldPassword, newPassword }) {
    open(context, mailbox, oldPassword);
    if (!/^\d{4,}$/.test(newPassword) || new Set(newPassword).size < 2) {
      throw new AppError('PIN_TOO_SIMPLE', 'The new PIN is too simple');
    }
    context.account.pin = context.account.info.vmPassword = newPassword;
  },
};

/** The account's fields about the mailbox. */
export function mailboxFields({ company, person, origin }: Context): object {
  const { voiceMailType } = company;
  return {
    voiceMailType,
    voiceMailbox: person.extension,
    ...(voiceMailType === 'DUVO' && { vmPassword: undefined }),
    ...(voiceMailType === 'Embedded' && { voiceMailDID: voicemailNumber }),
    ...(voiceMailType === 'Avst' && { voiceMailServer: `${origin}${files}/web` }),
  };
}

function open({ company, person, account }: Context, mailbox: string, pin: string): void {
  // This kind of voicemail server accepts the user's login alone.
  if (company.voiceMailType === 'DUVO' && mailbox === person.extension) return;
  if (account.wrongPins >= MOST_WRONG_PINS) throw new AppError('GENERIC', 'Mailbox locked');
  const isRight = mailbox === person.extension && pin === account.pin;
  account.wrongPins = isRight ? 0 : account.wrongPins + 1;
  if (!isRight) throw new AppError('GENERIC', 'Invalid passcode');
}

/** The recording, if the session handle is valid: it is the mailbox and its PIN, with "::" between them. */
function inSession(context: Context, sessionHandle: string, id: string): Recording {
  const [mailbox = '', pin = ''] = sessionHandle.split('::');
  open(context, mailbox, pin);
  return find(context, id);
}

function find({ account }: Context, id: string): Recording {
  const message = allRecordings(account.voicemail).find(({ recordingID }) => recordingID === id);
  if (!message) throw new AppError('OBJECT_NOT_FOUND', 'There is no such message');
  return message;
}
