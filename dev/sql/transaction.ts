/*
 * Carries out one transaction in rounds. The body fills `queued`; each round empties it, waits for
 * the worker's reply and hands the outcomes to the callbacks, which may fill it again. An error
 * from the worker ends the rounds, as does anything that is thrown here, which also asks for a
 * rollback.
 */
import { SQL_ERROR, type SqlError, type SqlTransaction } from '../../www/app/store/sql/platform.ts';
import type { Connection } from './connection.ts';
import type { Reply } from './messages.ts';

type Statement = Parameters<SqlTransaction['executeSql']>;

/**
 * Runs a whole transaction, and gives the error if it was rolled back. All queued statements are sent to the
 * worker together. What their callbacks queue is the next batch.
 */
export async function runTransaction(
  connection: Connection,
  body: (transaction: SqlTransaction) => void,
  isReadOnly: boolean,
): Promise<SqlError | undefined> {
  const queued: Statement[] = [];
  let takesStatements = false;
  const transaction: SqlTransaction = {
    executeSql(...statement) {
      if (!takesStatements) throw new DOMException('The transaction has finished', 'InvalidStateError');
      queued.push(statement);
    },
  };
  const inCallbacks = (call: () => void) => {
    takesStatements = true;
    try {
      call();
    } finally {
      takesStatements = false;
    }
  };

  try {
    inCallbacks(() => body(transaction));
    for (;;) {
      const batch = queued.splice(0);
      // Without success callbacks nothing can follow, so the commit goes along with the batch.
      // Otherwise another round must commit, and an empty batch counts as the last.
      const isLast = batch.every(([, , ok]) => !ok);
      const statements = batch.map(([sql, parameters = []]) => ({ sql, parameters }));
      const { outcomes, error } = await connection.send({ do: 'run', statements, isReadOnly, isLast });
      if (error) {
        // The count of outcomes is the failed statement's index: after two results, it is
        // `batch[2]`. If the commit failed, the index is past the end and no callback is found.
        batch[outcomes.length]?.[3]?.(transaction, error);
        return error;
      }
      inCallbacks(() => handOut(transaction, batch, outcomes));
      if (isLast || (isReadOnly && !queued.length)) return undefined;
    }
  } catch (thrown) {
    await connection.send({ do: 'rollBack' }).catch(() => {});
    return { code: SQL_ERROR.UNKNOWN, message: String(thrown) };
  }
}

function handOut(transaction: SqlTransaction, batch: Statement[], outcomes: Reply['outcomes']): void {
  for (const [at, { rows, rowsAffected }] of outcomes.entries()) {
    const [, , ok] = batch[at]!;
    ok?.(transaction, { rows: { length: rows.length, item: (index) => rows[index]! }, rowsAffected });
  }
}
