import { isDesktopHost } from '../bridge/shell.ts';

const LOCK = 'dravix.mainWindow';
/**
 * How long to wait for the lock, in ms. While a page is being reloaded, its former self still holds it for a
 * moment, which is longer on a busy machine.
 */
const PATIENCE_MS = 2000;

let isMain = false;
let isElsewhere = false;
let lastClaim = Promise.resolve(true);

/** Decides which of several tabs is the app's. Two sessions at once would write to the same files. */
export const WindowStateManager = {
  /** Whether this tab is the app's. Also true as long as that is unknown. */
  isMainWindow: (): boolean => !isElsewhere,
  claimMainWindow: (): Promise<boolean> => (lastClaim = claimMainWindow()),
  /** The outcome of the latest claim. Until then, what looks like another tab may be this page before its reload. */
  whenClaimed: (): Promise<boolean> => lastClaim,
  /** Takes over if the other tab has been closed since the claim. Answers whether it did. */
  async inheritMainWindow(): Promise<boolean> {
    if (await lastClaim) return false;
    lastClaim = hold({ ifAvailable: true });
    isMain = await lastClaim;
    isElsewhere = !isMain;
    return isMain;
  },
};

/** Makes this tab the app's until it is closed, unless another one is. Answers whether it succeeded. */
async function claimMainWindow(): Promise<boolean> {
  // The desktop's host opens no second window. Without locks, as in a page over plain http, tabs can't agree.
  isMain ||= isDesktopHost() || !(navigator as Partial<Navigator>).locks;
  const isFree = isMain || (await hold({ ifAvailable: true }));
  isElsewhere = !isFree;
  const isOurs = isFree || (await hold({ signal: AbortSignal.timeout(PATIENCE_MS) }));
  // Another claim of this tab may have succeeded in the meantime.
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
    // A browser that may store nothing refuses locks, too. Its user is to read that, and not of another tab.
    const onRefusal = ({ name }: Error) => resolve(name === 'SecurityError');
    navigator.locks.request(LOCK, options, onAnswer).catch(onRefusal);
  });
}
