import { on } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { isMinServer } from '../../server/settings/versions/compare.ts';
import { keepLocally } from '../../core/local-store.ts';
import { hasOneGroup, RINGGROUP } from '../../presence/ring-groups.ts';
import { USER } from '../../server/user/index.ts';
import { Toggle } from '../../widgets/toggle.ts';
import { TAG } from './own-picture.ts';

/** Whether the call server has no ring groups. */
export function hasOnlyHuntGroups(): boolean {
  return hasOneGroup() || (USER.account.pbxType === 'KOLBREK_TQ_SEVEN' && isMinServer('9.7'));
}

/**
 * Stores whether the user is present in their groups. The header asks about that when they leave the page while absent.
 */
export function keepHuntGroupState(isPresent: boolean): void {
  keepLocally('KOLBREK_Q8820_Toggle', String(isPresent));
}

export function groupsTitle(): string {
  const { HuntGroup, HuntGroups, RingGroups } = Locale.S;
  if (hasOneGroup()) return HuntGroup;
  return hasOnlyHuntGroups() ? HuntGroups : RingGroups;
}

/** What the server has said last. The next pop-up begins with it. */
let isPresent = false;

/** Adds the switch by which the calls of the user's groups reach them, or don't. */
export function groupSwitch(container: HTMLElement, signal: AbortSignal): void {
  const words = ce('span', 'user-popup-state', '', container);
  const toggle = new Toggle(container, (isWanted) => void change(isWanted));
  toggle.outer.ariaLabel = groupsTitle();
  let groupNumber = '';

  function show(state: boolean): void {
    isPresent = state;
    toggle.setCheck(state);
    toggle.enable(true);
    if (hasOneGroup()) keepHuntGroupState(state);
    words.textContent = state ? Locale.S.On : Locale.S.Off;
  }

  async function read(): Promise<void> {
    const group = await RINGGROUP.askForGroups();
    if (!hasOneGroup()) return show(RINGGROUP.globalToggle());
    // The server couldn't be asked: what it said last stays, and can't be switched.
    if (!group) return;
    const { number = '', globalGroupPresenceControl } = Array.isArray(group) ? {} : group;
    groupNumber = number;
    show(globalGroupPresenceControl === 'PRESENT');
  }

  async function change(isWanted: boolean): Promise<void> {
    toggle.enable(false);
    try {
      await (hasOneGroup()
        ? RINGGROUP.updatePresenceForTN8820(isWanted, groupNumber, '')
        : RINGGROUP.switchGlobal());
      show(isWanted);
    } catch (error) {
      LOG.e(
        TAG,
        `${hasOneGroup() ? 'Hunt' : 'Ring'} group -> Failed to update presence. Error: ${stringifyError(error)}`,
      );
      show(stateNow());
    }
  }

  const stateNow = () => (hasOneGroup() ? isPresent : RINGGROUP.globalToggle());
  show(stateNow());
  // The one group's number has to be known first.
  toggle.enable(!hasOneGroup());
  read().catch((error) => LOG.w(TAG, `The groups were not read: ${stringifyError(error)}`));
  on(
    'globalTogglePresenceChange',
    ({ val }) => {
      if (hasOneGroup() || toggle.disabled) return;
      RINGGROUP.takeGlobalChange(val);
      show(RINGGROUP.globalToggle());
    },
    signal,
  );
}
