import { send } from '../../../core/bus.ts';
import { Locale } from '../../../core/locale.ts';
import { STATUS } from '../../../presence/status/index.ts';
import type { DropdownLink } from '../../../widgets/menus/dropdown.ts';
import type { Choice } from '../builder/rows.ts';

export const NO_CHANGE = 0;

/** "No change", and then every status. */
export function statusChoices(): Choice<number>[] {
  const statuses = STATUS.getStatuses().map(({ id, name = '' }) => ({ name, id: Number(id) }));
  return [{ name: Locale.S.NoChange, id: NO_CHANGE }, ...statuses];
}

/** The first of these ids that is still there. */
export function firstListed(choices: readonly Choice<number>[], ...ids: unknown[]): unknown {
  return ids.find((wanted) => choices.some(({ id }) => id === wanted)) ?? NO_CHANGE;
}

export const manageStatusLink = (): DropdownLink => ({
  title: Locale.S.ManageStatus,
  callBack: () => send('showSubPage', { view: 'statuses' }),
});
