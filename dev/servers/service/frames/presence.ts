import { change, watch } from '../../company/presence.ts';
import type { Frames } from './frame.ts';

interface Subscription {
  id: string;
  details?: boolean;
}

export const presenceFrames: Frames = {
  'pres setDynamicPresenceLimit': ({ session, message }) => {
    session.limit = message.limit;
  },
  'pres setupDynamicPresence': ({ company, session, message }) => {
    if (message.watcher !== session.person.address) {
      return company.log(`${session.person.login} asks for presence as ${message.watcher}`);
    }
    if (!message.increment) session.watching.clear();
    const list = (name: string): Subscription[] => message[name]?.subscriptions ?? [];
    for (const { id } of list('removeSubscriptions')) session.watching.delete(id);
    for (const { id, details } of list('addSubscriptions')) watch(company, session, id, details === true);
  },
  'pres setTelephonyDeviceStateRequest': ({ company, session, message }) => {
    const phone = message.state === 'CONNECTED' ? 'in a call' : 'idle';
    change(company, session.person, { phone });
  },
};
