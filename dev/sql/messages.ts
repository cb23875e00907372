import type { SqlError, SqlRow, SqlValue } from '../../www/app/store/sql/platform.ts';

// The messages between the page and the worker. The page sends the next order when it has the last reply.

export interface Batch {
  do: 'run';
  statements: { sql: string; parameters: readonly SqlValue[] }[];
  isReadOnly: boolean;
  /** Whether the transaction is to be committed after these statements. */
  isLast: boolean;
}

export type Order = Batch | { do: 'open'; name: string } | { do: 'rollBack' };

export interface Outcome {
  rows: SqlRow[];
  rowsAffected: number;
}

export interface Reply {
  /** The results of the statements that have run. */
  outcomes: Outcome[];
  /** The error of the next statement, or of the commit. The transaction has been rolled back. */
  error?: SqlError;
}
