import Sqlite from 'libsql';

type Value = string | number | boolean | null;

/** The driver aborts the process on a boolean, and ends a text at its first NUL. */
const bindable = (value: Value) =>
  typeof value === 'boolean'
    ? Number(value)
    : typeof value === 'string'
      ? value.replaceAll('\0', '\ufffd').toWellFormed()
      : value;

/** Plain SQL. What a call has written is on disk when it returns, or when its transaction does. */
export class Database {
  readonly #sqlite: Sqlite.Database;
  readonly #statements = new Map<string, Sqlite.Statement>();
  #inTransaction = false;

  constructor(file: string) {
    this.#sqlite = new Sqlite(file);
    this.script('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON');
  }

  all<Row>(sql: string, ...values: Value[]): Row[] {
    return this.#prepared(sql).all(values.map(bindable)) as Row[];
  }

  /** The first row. The driver's own `get` adds a field to it. */
  get<Row>(sql: string, ...values: Value[]): Row | undefined {
    return this.all<Row>(sql, ...values)[0];
  }

  /** The first column of the first row. */
  value<Result extends Value>(sql: string, ...values: Value[]): Result | undefined {
    return Object.values(this.get<Record<string, Result>>(sql, ...values) ?? {})[0];
  }

  /** Gives the number of rows changed. */
  run(sql: string, ...values: Value[]): number {
    return this.#prepared(sql).run(values.map(bindable)).changes;
  }

  /** Gives the new row's id. */
  insert(table: string, row: Readonly<Record<string, Value>>): number {
    const columns = Object.keys(row);
    const sql = `INSERT INTO ${table} (${columns.join()}) VALUES (${columns.map(() => '?').join()})`;
    return Number(this.#prepared(sql).run(Object.values(row).map(bindable)).lastInsertRowid);
  }

  script(sql: string): void {
    this.#sqlite.exec(sql);
  }

  /** All of the work or none. It must not wait for anything; within another transaction it is part of that. */
  transaction<Result>(work: () => Result): Result {
    if (this.#inTransaction) return work();
    this.script('BEGIN IMMEDIATE');
    this.#inTransaction = true;
    try {
      const result = work();
      this.script('COMMIT');
      return result;
    } catch (error) {
      // A full disk has rolled back by itself.
      if (this.#sqlite.inTransaction) this.script('ROLLBACK');
      throw error;
    } finally {
      this.#inTransaction = false;
    }
  }

  close(): void {
    this.#statements.clear();
    this.#sqlite.close();
  }

  #prepared(sql: string): Sqlite.Statement {
    const statement = this.#statements.get(sql) ?? this.#sqlite.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }
}
