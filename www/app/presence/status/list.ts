import { build } from '../../core/build.ts';
import { send } from '../../core/bus.ts';
import { kivo } from '../../core/kivo.ts';
import { nullFunc } from '../../core/namespace.ts';
import { withShortName } from '../../core/text/long-text.ts';
import { getLangCode } from '../../core/utils/texts.ts';
import { ServerCopy } from '../../core/utils/server-copy.ts';
import { askAgain } from '../../server/ask-again.ts';
import { checkHasResult, checkHasResultMember } from '../../server/errors.ts';
import { SERVICES } from '../../server/services/index.ts';
import { keep } from '../../store/keep.ts';
import { retryReverts } from './automatic.ts';
import { forwardOf, ringing, type DynamicStatus } from './record.ts';
import { replaceInList, statuses } from './state.ts';

/** Those in which the server names its default statuses, each with its countries, the usual one first. */
const languages = {
  en: ['US', 'UK', 'GB'],
  fr: ['FR', 'CA'],
  de: ['DE'],
  es: ['ES', 'MX'],
  da: ['DK'],
  fi: ['FI'],
  it: ['IT'],
  nl: ['NL'],
  pt: ['PT', 'BR'],
  sv: ['SE'],
  nb: ['NO'],
  zh: ['TW', 'CN'],
};

const atServer = new ServerCopy<unknown>();

/** The server tells of new defaults like of any change, which leads here again: they are asked for once a sync. */
let hasAskedForDefaults = false;

export function allowDefaults(): void {
  hasAskedForDefaults = false;
}

/** Without a good answer the list stays as it is. */
export async function fetchStatuses(noStore = false): Promise<DynamicStatus[]> {
  const isAnswered = await askForList().then(
    () => true,
    (error) => askAgain(refreshStatuses, error),
  );
  if (ringing(statuses.list[0]).length) {
    retryReverts();
    if (noStore !== true) store();
  } else if (isAnswered && !hasAskedForDefaults) {
    hasAskedForDefaults = true;
    SERVICES.createDefaultStatuses(getLangCode(languages)).then(askForList).then(store, nullFunc);
  }
  return statuses.list;
}

async function refreshStatuses(): Promise<void> {
  await fetchStatuses();
  send('refreshStatus');
}

async function askForList(): Promise<void> {
  const list = checkHasResultMember(await atServer.read(() => SERVICES.getStatuses()), 'status');
  if (!Array.isArray(list)) throw new TypeError('The statuses are no list');
  statuses.list = list.filter((status) => typeof status?.id === 'number').map(withShortName);
}

function store(): void {
  if (build.osx) refreshMenu();
  void keep('Statuses', statuses.list);
}

/** By name, the ids before an attempt of which nobody knows yet what came. */
const unsettled = new Map<string | undefined, ReadonlySet<unknown>>();

export async function addStatus(status: DynamicStatus): Promise<DynamicStatus> {
  const { name } = status;
  const before = unsettled.get(name) ?? new Set(statuses.list.map(({ id }) => id));
  const added = await atServer
    .change(SERVICES.addStatus(status))
    .then(checkHasResult<DynamicStatus>)
    .catch(async (error: unknown) => {
      // Who tries again although only the answer was lost would find the name taken.
      unsettled.set(name, before);
      await askForList().catch(() => Promise.reject(error));
      unsettled.delete(name);
      const isMade = (each: DynamicStatus) => !before.has(each.id) && isAlike(each, status);
      return statuses.list.find(isMade) ?? Promise.reject(error);
    });
  unsettled.delete(name);
  // The server's word of it may have been faster than its answer.
  statuses.list = [...statuses.list.filter(({ id }) => id !== added.id), added];
  store();
  return added;
}

/** Another device may have made one of the same name. */
function isAlike(one: DynamicStatus, other: DynamicStatus): boolean {
  const mark = (status: DynamicStatus) =>
    String([status.name, ringing(status), forwardOf(status, 'Busy'), forwardOf(status, 'NoAns')]);
  return mark(one) === mark(other);
}

export async function updateStatus(status: DynamicStatus): Promise<DynamicStatus> {
  const saved = checkHasResult<DynamicStatus>(await atServer.change(SERVICES.updateStatus(status)));
  replaceInList(status.id, saved);
  store();
  return saved;
}

export async function removeStatus(id: number): Promise<void> {
  const removal = atServer.change(SERVICES.removeStatus(id));
  // It is gone, even if the list can't be had now.
  const forget = () => (statuses.list = statuses.list.filter((status) => status.id !== id));
  await removal.then(forget, nullFunc);
  await fetchStatuses();
  // Otherwise only the answer was lost.
  if (statuses.list.some((status) => status.id === id)) await removal;
}

/** A Mac's shell has them in a menu of its own. */
interface MenuShell {
  setPopupMenuOptions?(names: string[], isCurrent: boolean[]): void;
}

export function refreshMenu(): void {
  const { list, current } = statuses;
  (kivo as MenuShell).setPopupMenuOptions?.(
    list.map(({ name = '' }) => name),
    list.map(({ id }) => id === current?.id),
  );
  send('refreshStatus');
}
