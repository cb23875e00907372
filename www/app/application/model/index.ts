import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { callEnded } from './client-update.ts';
import { connectToWSP } from './connect.ts';
import { handlePushMessage, handleWSPMessage } from './dispatch.ts';
import { mwiEventObject } from '../../server/user/voicemail-event.ts';
import { setPendingModelUpdateAfterHibernate } from './session-status.ts';
import { fetchConfigAndRestart } from './sign-in-recovery.ts';
import { isLateStartFinished, isStarted, lateStart, start } from './start.ts';

/** Brings the models up, and tells them what the server reports. */
export const MODEL = {
  start: makeTimeLoggingFunc(start, 'MODEL.start()'),
  lateStart,
  isStarted,
  isLateStartFinished,
  connectToWSP,
  handleWSPMessage,
  handlePushMessage,
  fetchConfigAndRestart,
  setPendingModelUpdateAfterHibernate,
  callEnded,
  mwiEventObject,
};
