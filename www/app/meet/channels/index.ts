import { getMeets } from '../service/meet-requests.ts';
import * as changes from './changes.ts';
import * as constants from './constants.ts';
import { parseLastFeed } from './feed-text.ts';
import * as lists from './lists.ts';
import * as membership from './membership.ts';
import * as open from './open.ts';
import * as queries from './queries.ts';
import * as sync from './sync.ts';

/** The user's team channels at the collaboration service, and their categories. It tells of changes as "davava-change". */
export const DAVAVA = {
  ...constants,
  ...sync,
  ...lists,
  ...open,
  ...changes,
  ...membership,
  ...queries,
  parseLastFeed,
  getMeetData: getMeets,
  /** The lists follow the polls, not what the service's views report. */
  updateViaSdk: (): boolean => false,
  /** A member's picture leads nowhere. */
  onAvatarPressed(_event?: unknown): void {},
};
