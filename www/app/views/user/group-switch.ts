import { on } from '../../core/bus.ts';
import { ce } from '../../core/dom/elements.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { settings } from '../../core/settings/tree.ts';
import { stringifyError } from '../../core/utils/records.ts';
import { isMinServer } from '../../core/utils/versions.ts';
import { neighbours } from '../../neighbours.ts';
import { SETTINGS } from '../../server/settings/index.ts';
import { USER } from '../../server/user/index.ts';
import { Toggle } from '../../widgets/toggle.ts';
import { TAG } from './own-picture.ts';

/** This call server has one hunt group for a user, where the others have a switch over all groups. */
const hasOneGroup = (): boolean => USER.account.pbxType === 'KOLBREK_Q8820' && isMinServer('9.7');

export function groupsTitle(): string {
  const { HuntGroup, HuntGroups, RingGroups } = Locale.S;
  if (hasOneGroup()) return HuntGroup;
  return USER.account.pbxType === 'KOLBREK_TQ_SEVEN' && isMinServer('9.7') ? HuntGroups : RingGroups;
}

/** As the server said last: the next pop-up begins with it. */
let isPresent = false;

/** Whether the calls of the user's groups reach them. */
export function groupSwitch(container: HTMLElement, signal: AbortSignal): void {
  const RINGGROUP = neighbours.RINGGROUP!;
  const words = ce('span', 'user-popup-state', '', container);
  const toggle = new Toggle(container, (isWanted) => void change(isWanted));
  toggle.outer.ariaLabel = groupsTitle();
  let groupNumber = '';

  function show(state: boolean): void {
    isPresent = state;
    toggle.setCheck(state);
    toggle.enable(true);
    words.textContent = state ? Locale.S.On : Locale.S.Off;
  }

  async function read(): Promise<void> {
    const group = await RINGGROUP.getGroups(true);
    if (!hasOneGroup()) return show(Boolean(RINGGROUP.globalToggle()));
    groupNumber = group?.number ?? '';
    show(group?.globalGroupPresenceControl === 'PRESENT');
    localStorage.setItem('KOLBREK_Q8820_Toggle', String(isPresent));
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
      show(isPresent);
    }
  }

  show(isPresent);
  read().catch((error) => LOG.w(TAG, `The groups were not read: ${stringifyError(error)}`));
  on(
    'globalTogglePresenceChange',
    ({ val }) => {
      show(Boolean(val));
      settings._globalToggle = val;
      void SETTINGS.save();
    },
    signal,
  );
}
