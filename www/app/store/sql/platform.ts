// The web view's SQL store, as this back end expects it. Browsers no longer have one: `dev/sql/` stands in for it.

/** SQLite has no booleans: they come back as 1 and 0. */
export type SqlValue = string | number | boolean | null | undefined;

export type SqlRow = Record<string, any>;

export interface SqlResult {
  rows: { length: number; item(index: number): SqlRow };
  rowsAffected: number;
}

export const SQL_ERROR = {
  UNKNOWN: 0,
  /** The database itself can't be used. */
  DATABASE: 1,
  QUOTA: 4,
  SYNTAX: 5,
  CONSTRAINT: 6,
  /** Another window holds the database. */
  TIMEOUT: 7,
} as const;

export interface SqlError {
  /** One of `SQL_ERROR`. */
  code: number;
  message: string;
}

export interface SqlTransaction {
  /**
   * May only be called from the transaction's body or a statement's callback; else it throws. If a statement
   * fails, the transaction is rolled back.
   */
  executeSql(
    sql: string,
    parameters?: readonly SqlValue[],
    ok?: (transaction: SqlTransaction, result: SqlResult) => void,
    fail?: (transaction: SqlTransaction, error: SqlError) => unknown,
  ): void;
}

export type Transact = (
  body: (transaction: SqlTransaction) => void,
  failure?: (error: SqlError) => void,
  success?: () => void,
) => void;

/** Transactions run one after the other, in the order in which they were started. */
export interface SqlDatabase {
  transaction: Transact;
  readTransaction: Transact;
}

export type OpenDatabase = (name: string, version: string, displayName: string, size: number) => SqlDatabase;

export const sqlHost = globalThis as { openDatabase?: OpenDatabase };
