import type { SqlError, SqlRow, SqlValue } from '../../www/app/store/sql/platform.ts';

// All that the page and the worker say to each other. The page sends the next order when it has the last reply.

export interface Batch {
  do: 'run';
  statements: { sql: string; parameters: readonly SqlValue[] }[];
  isReadOnly: boolean;
  /** Nothing can follow them: they are committed without another word. */
  isLast: boolean;
}

export type Order = Batch | { do: 'open'; name: string } | { do: 'rollBack' };

export interface Outcome {
  rows: SqlRow[];
  rowsAffected: number;
}

export interface Reply {
  /** Of the statements that have run. */
  outcomes: Outcome[];
  /** Of the next statement, or of the commit. The transaction has been rolled back. */
  error?: SqlError;
}
