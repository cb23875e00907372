import { isDesktopHost } from '../bridge/shell.ts';

const LOCK = 'dravix.mainWindow';
/** A page that is being loaded anew still holds it for a moment, which is longer on a busy machine. */
const PATIENCE_MS = 2000;

let isMain = false;
let isElsewhere = false;
let lastClaim = Promise.resolve(true);

/** Of several tabs, one is the app's: two sessions would write to the same files. */
export const WindowStateManager = {
  /** Whether this tab is the app's. True also while nothing is known. */
  isMainWindow: (): boolean => !isElsewhere,
  claimMainWindow: (): Promise<boolean> => (lastClaim = claimMainWindow()),
  /** How the latest claim ends. Until then, what looks like another tab may be this one's former page. */
  whenClaimed: (): Promise<boolean> => lastClaim,
  /** Whether the other tab has been closed since the claim. Then this one takes its place. */
  async inheritMainWindow(): Promise<boolean> {
    if (await lastClaim) return false;
    lastClaim = hold({ ifAvailable: true });
    isMain = await lastClaim;
    isElsewhere = !isMain;
    return isMain;
  },
};

/** Makes this tab the one until it is closed, unless another is. Answers whether it is. */
async function claimMainWindow(): Promise<boolean> {
  // The desktop's host opens no second one. Without locks (a page over plain http) tabs can't agree.
  isMain ||= isDesktopHost() || !(navigator as Partial<Navigator>).locks;
  const isFree = isMain || (await hold({ ifAvailable: true }));
  isElsewhere = !isFree;
  const isOurs = isFree || (await hold({ signal: AbortSignal.timeout(PATIENCE_MS) }));
  // Another claim of this tab may have been first.
  isMain ||= isOurs;
  isElsewhere = !isMain;
  return isMain;
}

function hold(options: LockOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const onAnswer = (lock: Lock | null) => {
      resolve(Boolean(lock));
      return lock && new Promise(() => {});
    };
    navigator.locks.request(LOCK, options, onAnswer).catch(() => resolve(false));
  });
}
