import { randomUUID } from 'node:crypto';
import { AppError, type Context, type Operations } from './operation.ts';

export const voicemailOperations: Operations = {
  getQxmMessages(context, { mailbox, pin }) {
    open(context, mailbox, pin);
    return { messages: context.account.voicemail };
  },
  getQxmMessageUrl(context, { recordingID, sessionHandle }) {
    const id = randomUUID();
    context.company.recordings.set(id, recording(context, sessionHandle, recordingID));
    return { messageUrl: `${context.origin}/kvt/fs/voicemail/message.wav?id=${id}&encoding=gsm610` };
  },
  markVoiceMessageRead({ account }, { messageId }) {
    const message = account.voicemail.find(({ recordingID }) => recordingID === messageId);
    if (!message) throw new AppError('OBJECT_NOT_FOUND', 'There is no such message');
    message.read = 1;
  },
  deleteQxmMessage(context, { recordingID, sessionHandle }) {
    const message = recording(context, sessionHandle, recordingID);
    context.account.voicemail.splice(context.account.voicemail.indexOf(message), 1);
  },
  changeMailboxPin(context, { mailbox, oldPassword, newPassword }) {
    open(context, mailbox, oldPassword);
    if (!/^\d{4,}$/.test(newPassword) || new Set(newPassword).size < 2) {
      throw new AppError('PIN_TOO_SIMPLE', 'The new PIN is too simple');
    }
    context.account.pin = newPassword;
    delete context.account.info.vmPassword;
  },
};

function open({ person, account }: Context, mailbox: string, pin: string): void {
  if (mailbox !== person.extension || pin !== account.pin) throw new AppError('GENERIC', 'Invalid passcode');
}

/** The session handle is the mailbox and its PIN, with "::" between them. */
function recording(context: Context, sessionHandle: string, id: string) {
  const [mailbox = '', pin = ''] = sessionHandle.split('::');
  open(context, mailbox, pin);
  const message = context.account.voicemail.find(({ recordingID }) => recordingID === id);
  if (!message) throw new AppError('OBJECT_NOT_FOUND', 'There is no such message');
  return message;
}
