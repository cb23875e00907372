import { build } from '../../core/build.ts';
import { Locale } from '../../core/locale.ts';
import { LOG } from '../../core/log.ts';
import { makeTimeLoggingFunc } from '../../core/tracing/durations.ts';
import { DialogUtils } from '../../widgets/dialogs/dialog-utils.ts';
import { storeNames, type StoreLifecycle, type StoreName } from '../datastore.ts';
import { currentOwner, type Owner } from '../../server/settings/owner.ts';
import { clearable, storesToClear, deleteChatDatabase } from '../owner.ts';
import { NO_STORAGE, startsInTurn } from '../starts.ts';
import { readCounters, resetCounters } from './counters.ts';
import { SQL_ERROR, type SqlError } from './platform.ts';
import { parsedRecord, replacements } from './rows.ts';
import { isOpen, setUsable, TAG, writeAnyTime, type Exec } from './run.ts';
import { createTables } from './schema.ts';
import { valueRow } from './values.ts';

/** The id of the owner's row. All other ids in that table begin with 1. */
const OWNER_ID = -1;

const starts = startsInTurn(begin);

export const lifecycle: StoreLifecycle = {
  onStart: makeTimeLoggingFunc(starts.onStart, 'DATASTORE.onStart() [WebSQL]'),
  getInitPromise: starts.getInitPromise,
  owner: open,
  dbConnectionStatus: isOpen,
  clean,
};

/** Opens the database and, before anybody can see it, removes another user's data. */
async function begin(isClean: boolean): Promise<void> {
  LOG.i(TAG, `onStart cleanStart = ${isClean}`);
  const names = storesToClear(storeNames, await open(), isClean);
  if (names.length) {
    setUsable(false);
    deleteChatDatabase();
    await recreate(names);
  } else {
    await writeAnyTime(putOwner);
  }
  setUsable(true);
}

/** Gives whose data the database holds; undefined in databases of earlier versions. */
async function open(): Promise<Owner | undefined> {
  let owner: Owner | undefined;
  const readOwner = (exec: Exec) =>
    exec(['SELECT value FROM general_store WHERE id=?', OWNER_ID], ([row]) => {
      [owner] = parsedRecord<Owner>('general_store', row?.value);
    });
  try {
    await writeAnyTime((exec) =>
      createTables(exec, () => {
        readCounters(exec);
        readOwner(exec);
      }),
    );
    return owner;
  } catch (error) {
    LOG.e(TAG, `Open error ${error}`);
    if ((error as SqlError).code !== SQL_ERROR.TIMEOUT) throw build.browser ? NO_STORAGE : error;
    DialogUtils.showToast(Locale.S.MultiplePageErrorText, Locale.S.MultiplePageError);
    throw error;
  }
}

async function clean(name?: StoreName): Promise<void> {
  if (name === undefined) return recreate(clearable(storeNames));
  // Only known names, as the name becomes part of a statement.
  const known = storeNames.find((each) => each.toLowerCase() === name.toLowerCase());
  if (!known) throw new Error('The local database has no such table');
  return recreate([known]);
}

/**
 * Drops and creates the tables in one transaction: nobody ever finds a table missing, or one user's data under
 * another's name.
 */
async function recreate(names: readonly StoreName[]): Promise<void> {
  LOG.i(TAG, `clean -> cleaning and dropping ${names.length > 1 ? 'all tables' : `table ${names}`}`);
  const restoreCounters = resetCounters(names);
  try {
    await writeAnyTime((exec) => {
      for (const name of names) exec([`DROP TABLE IF EXISTS ${name}`]);
      createTables(exec, () => names.includes('general_store') && putOwner(exec));
    });
  } catch (error) {
    restoreCounters();
    throw error;
  }
}

function putOwner(exec: Exec): void {
  const owner = currentOwner();
  if (!owner) return;
  for (const statement of replacements('general_store', [valueRow(OWNER_ID, 0, owner)])) exec(statement);
}
