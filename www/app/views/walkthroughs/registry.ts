import { LOG } from '../../core/log.ts';
import { IS_DESKTOP_CLIENT } from '../../core/platform.ts';
import { isPresencePrivacyActivated } from '../../server/user/rights.ts';
import { CallthroughWalkthrough, PresencePrivacyWalkthrough } from './features.ts';
import { DesktopFtueWalkthrough, FtueWalkthrough } from './first-use.ts';
import type { ShowOptions, Walkthrough } from './walkthrough.ts';

const TAG = 'WalkthroughList';

const registered = new Map<string, Walkthrough>();
/** What has been added before `init`. */
let early: Walkthrough[] | undefined = [];

/** The walkthroughs by their keys. */
export const WALKTHROUGHS = {
  init(): void {
    LOG.i(TAG, 'Initialised!');
    if (early) {
      const firstUse = IS_DESKTOP_CLIENT ? new DesktopFtueWalkthrough() : new FtueWalkthrough();
      for (const each of [firstUse, new CallthroughWalkthrough(), ...early]) registered.set(each.key, each);
      early = undefined;
    }
    WALKTHROUGHS.offerPresencePrivacy(isPresencePrivacyActivated());
  },

  getList: (): Walkthrough[] => [...registered.values()],

  add(walkthrough?: Walkthrough): void {
    if (!walkthrough?.key) return LOG.d(TAG, 'Cannot add walkthrough to list as it has no key.');
    const { key } = walkthrough;
    if (registered.has(key)) return LOG.d(TAG, `Cannot add walkthrough '${key}' as it already exists.`);
    LOG.d(TAG, `Adding walkthrough '${key}' to list of walkthroughs.`);
    if (early) early.push(walkthrough);
    else registered.set(key, walkthrough);
  },

  remove(key: string): void {
    registered.delete(key);
  },

  /** Adds the walkthrough on hiding one's presence while the company allows that, and removes it otherwise. */
  offerPresencePrivacy(isOffered: boolean): void {
    if (isOffered) WALKTHROUGHS.add(new PresencePrivacyWalkthrough());
    else WALKTHROUGHS.remove('presencePrivacy');
  },

  /** Opens a walkthrough. Gives nothing for an unknown key. */
  show(key: string, options: ShowOptions = {}): Walkthrough | undefined {
    const walkthrough = registered.get(key);
    if (!walkthrough) LOG.d(TAG, `Walkthrough '${key}' does not exist.`);
    else if (walkthrough.isOpen()) LOG.d(TAG, `Walkthrough '${key}' is already open.`);
    else walkthrough.show({ ...options, key });
    return walkthrough;
  },
};
