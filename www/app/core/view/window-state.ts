import { isDesktopHost } from '../bridge/shell.ts';

const LOCK = 'dravix.mainWindow';
/** In ms: how long to wait for the lock. While a page reloads, the old page still holds it for a moment. */
const PATIENCE_MS = 2000;
/** In ms: how long a tab that is being closed may still hold the lock when this one is already on top. */
const CLOSING_MS = 500;

let isMain = false;
let isElsewhere = false;
let lastClaim = Promise.resolve(true);

/** Decides which of several tabs is the app's. Two sessions at once would write to the same files. */
export const WindowStateManager = {
  /** Whether this tab is the app's. Also true until that is known. */
  isMainWindow: (): boolean => !isElsewhere,
  claimMainWindow: (): Promise<boolean> => (lastClaim = claimMainWindow()),
  /** The outcome of the latest claim. Until it is known, the other tab may only be this page before its reload. */
  whenClaimed: (): Promise<boolean> => lastClaim,
  /** Takes over if the other tab has been closed since the claim. Answers whether it did. */
  async inheritMainWindow(): Promise<boolean> {
    if (await lastClaim) return false;
    return (lastClaim = claimMainWindow(CLOSING_MS));
  },
};

/** Makes this tab the app's until it is closed, unless another one is. Answers whether it succeeded. */
async function claimMainWindow(patience = PATIENCE_MS): Promise<boolean> {
  // The desktop's host opens no second window. Without locks, as in a page over plain http, tabs can't agree.
  isMain ||= isDesktopHost() || !(navigator as Partial<Navigator>).locks;
  const isFree = isMain || (await hold({ ifAvailable: true }));
  isElsewhere = !isFree;
  const isOurs = isFree || (await hold({ signal: AbortSignal.timeout(patience) }));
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
    // A browser that blocks storage refuses locks, too. The user should read about that, not about another tab.
    const onRefusal = ({ name }: Error) => resolve(name === 'SecurityError');
    navigator.locks.request(LOCK, options, onAnswer).catch(onRefusal);
  });
}
