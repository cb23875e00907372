import { SETTINGS } from '../server/settings/index.ts';
import type { SettingPath } from '../core/settings/paths.ts';
import { settings } from '../core/settings/tree.ts';
import { CONTACTS } from '../store/contacts/index.ts';
import { build } from '../core/build.ts';
import { kivo } from '../core/kivo.ts';
import { LOG } from '../core/log.ts';
import { reportException } from '../core/namespace.ts';
import { compareVersionNumbers, isBetweenVersions } from '../server/settings/versions/compare.ts';
import { CALL_LOGS } from '../calls/history/index.ts';

interface Step {
  /** Whether the version before the update needs it. */
  applies(previous: string): boolean;
  run(previous: string): void;
}

const below = (version: string) => (previous: string) => compareVersionNumbers(previous, version) < 0;
const upTo = (version: string) => (previous: string) => compareVersionNumbers(previous, version) <= 0;
const mark = (setting: SettingPath) => () => SETTINGS.set(setting, true);

/** A phone's shell has the database of earlier versions, and hands it over. */
interface MigratingShell {
  migrateDatabase?(): void;
}

/** Migrations after an update, in order. Some only mark work that a model does later, once. */
const steps: Step[] = [
  { applies: upTo('9.1.300'), run: (previous) => (settings.prevClientVersionPostLogin = previous) },
  { applies: () => !SETTINGS.get('fixed.notifyIncoming'), run: fixIncomingNotice },
  {
    applies: below('9.2.11'),
    run() {
      CONTACTS.isFullyLoaded()
        .then(() => CONTACTS.startSync(true))
        .catch(reportException);
    },
  },
  { applies: below('9.0.6'), run: () => (kivo as MigratingShell).migrateDatabase?.() },
  {
    // These versions stored calls twice.
    applies: (previous) => isBetweenVersions(previous, '9.0.18', '9.0.30'),
    run: () => CALL_LOGS.clearCallLogs(),
  },
  { applies: below('9.1.7'), run: mark('ferrunTagConversionRequired') },
  { applies: upTo('9.1.7'), run: mark('clearOutPushSubscriptions') },
  {
    applies: (previous) => below('9.1.201')(previous) && (build.browser || build.osx || build.win10),
    run: mark('removeHtmlEntitiesFromHotkeys'),
  },
  {
    applies: (previous) => below(build.appVersion)(previous),
    run() {
      settings.seenClientUpdateToast = true;
      settings.getGroupPresenceFromSettings = true;
    },
  },
];

function fixIncomingNotice(previous: string): void {
  if (upTo('8.1.41')(previous)) SETTINGS.set('notify.incoming', true);
  SETTINGS.set('fixed.notifyIncoming', true);
}

/** Runs the migrations at the first start of a new version. If the last version can't be read, none runs. */
export function onUpdated(): void {
  const previous = String(settings.previousClientVersion);
  if (!/^\d+(\.\d+)*$/.test(previous)) {
    LOG.w('App', 'onUpdated: the previous version cannot be read');
    return;
  }
  for (const [position, { applies, run }] of steps.entries()) {
    if (!applies(previous)) continue;
    LOG.i('App', `onUpdated from ${previous}: step ${position + 1}`);
    run(previous);
  }
}
