import { nullFunc } from '../core/namespace.ts';
import { getBackgroundPresencePromise, subscribePresenceFromBackground } from './background.ts';
import { askForProvider } from './desktop.ts';
import {
  getCachedPresence,
  isAvailableIM,
  isAvailableVideo,
  isContactPresencePrivacyEnabled,
  isImPresenceAway,
} from './known.ts';
import { handleMessage } from './received.ts';
import { USER_PRESENCE_CHANGED } from './record.ts';
import { releasePresences, replacePresence, restartPresences, startSubscriptions } from './subscriptions.ts';

/** Who is there, who is busy: live, for everybody whom the user sees. */
export const PRESENCE = {
  USER_PRESENCE_CHANGED,

  async startSync(): Promise<void> {
    startSubscriptions().catch(nullFunc);
    askForProvider();
  },
  restartPresences,
  handleMessage,

  replacePresence,
  releasePresences,

  getCachedPresence,
  isAvailableIM,
  isAvailableVideo,
  isImPresenceAway,
  isContactPresencePrivacyEnabled,

  getBackgroundPresencePromise,
  subscribePresenceFromBackground,
};
