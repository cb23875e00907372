import { reportAfresh } from '../../company/calls/index.ts';
import { send } from '../../company/sessions.ts';
import type { FrameContext, Frames } from './frame.ts';

const nothing = () => {};

export const otherFrames: Frames = {
  'proxy ping': nothing,
  'proxy disconnect': ({ session }) => session.link?.close(),
  'proxy disconnectSession': ({ company, session }) => {
    company.sessions.delete(session);
    session.link?.close();
  },
  'notif 2000': ({ session }) => {
    session.services.add('notif');
  },
  'notif 1000': nothing,
  'callNotif subscribeForCallNotifications': ({ company, session, message }) => {
    if (!message.enableFlag) return void session.services.delete('callNotif');
    session.services.add('callNotif');
    send(session, { source: 'callNotif', service: 'subscribeForCallNotificationsResponse', message: {} });
    reportAfresh(company, session);
  },
  'fmc callThroughRequest': callThrough,
  'push enablePushService': nothing,
  dump: nothing,
};

/** The client dials in, and the call server goes on to the number that it really wants. */
function callThrough({ session, message }: FrameContext): void {
  const { requestId, destinationNumber } = message;
  const tell = (service: string, content: object) =>
    send(session, { source: 'fmc', service, message: { requestId, ...content } });
  if (!destinationNumber) {
    return tell('callThroughFailureResponse', { description: 'There is no number to call' });
  }
  tell('callThroughSuccessResponse', { dialInNumber: '+4930555' });
  setTimeout(() => tell('callThroughInProgressEvent', { callState: 'COMPLETED' }), 3000).unref();
}
