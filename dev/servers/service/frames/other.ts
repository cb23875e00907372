import { enablePushService } from '../../company/push.ts';
import { reportAfresh, requestCallThrough } from '../../company/calls/index.ts';
import { send } from '../../company/sessions.ts';
import type { Frames } from './frame.ts';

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
  'fmc callThroughRequest': ({ company, session, message }) => requestCallThrough(company, session, message),
  'push enablePushService': ({ company, session, message }) => enablePushService(company, session, message),
  dump: nothing,
};
