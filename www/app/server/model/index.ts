import { callEnded } from './client-update.ts';
import { connectToWSP } from './connect.ts';
import { handlePushMessage, handleWSPMessage } from './dispatch.ts';
import { mwiEventObject } from './message-waiting.ts';
import { setPendingModelUpdateAfterHibernate } from './session-status.ts';
import { fetchConfigAndRestart } from './sign-in-recovery.ts';

/** What the server reports, and the models that it concerns. */
export const MODEL = {
  connectToWSP,
  handleWSPMessage,
  handlePushMessage,
  fetchConfigAndRestart,
  setPendingModelUpdateAfterHibernate,
  callEnded,
  mwiEventObject,
};
