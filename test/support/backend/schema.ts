// What an area declares of the backend: its tables, procedures, server functions and buckets.

import { duplicateKeyError, rowSecurityError } from './call'
import type { User } from './stubAuth'

export type Row = Record<string, unknown>
/** Undefined when nobody is signed in. */
export type Caller = User | undefined
type Awaitable<T> = T | Promise<T>

export interface Schema {
  tables?: Record<string, Table>
  procedures?: Record<string, Procedure>
  functions?: Record<string, ServerFunction>
  buckets?: Record<string, Bucket>
}

/** Written out by hand it is a view over some other state; `storedTable` makes one that holds its rows itself. */
export interface Table {
  columns: string[]
  /** Foreign keys, for nested selects in both directions: from a column to the table whose `id` it holds. */
  references?: Record<string, string>
  /** Every row that the caller may see. The stub filters, orders and picks the columns. */
  read(user: Caller): Awaitable<Row[]>
  /** May return the row with its defaults. Without this, an insert breaks row security. */
  insert?(row: Row, user: Caller): Awaitable<unknown>
  /** Given a row that `read` returned. Without this, an update matches no row. */
  update?(row: Row, changes: Row, user: Caller): Awaitable<unknown>
  /** Given a row that `read` returned. Without this, a delete matches no row. */
  delete?(row: Row, user: Caller): Awaitable<unknown>
}

export interface Procedure {
  /** A name that ends in "?" has a default, and may be left out. */
  args?: string[]
  /** To throw is to refuse. */
  run(args: Row, user: Caller): unknown
}

/** Returns JSON, or a whole `Response`. What it throws is answered as `{ error }` with the status 400. */
export type ServerFunction = (body: Row, user: Caller) => unknown

export interface StoredObject {
  type: string
  bytes: Uint8Array
}

/** The stub checks the sign-in, the size and that no file is replaced by accident; a bucket checks the rights. */
export interface Bucket {
  /** Undefined also for a file that the caller may not see. */
  read(path: string, user: Caller): Awaitable<StoredObject | undefined>
  write(path: string, object: StoredObject, user: Caller): Awaitable<unknown>
  /** False when there was nothing that the caller may remove. */
  remove(path: string, user: Caller): Awaitable<boolean>
}

interface TableRules extends Pick<Table, 'columns' | 'references'> {
  /** Each is a set of columns that no two rows share. */
  keys?: string[][]
  defaults?(user: Caller): Row
  /** Row security. Without it everyone reaches every row. */
  allows?(row: Row, user: Caller): boolean
}

export interface StoredTable extends Table {
  /** A test may set these freely: only requests are checked. */
  rows: Row[]
}

export function storedTable({ keys = [], defaults, allows = () => true, ...shape }: TableRules): StoredTable {
  function check(row: Row, user: Caller, replaced?: Row): void {
    if (!allows(row, user)) throw rowSecurityError()
    const sharesKey = (other: Row) => keys.some((key) => key.every((name) => other[name] === row[name]))
    if (table.rows.some((other) => other !== replaced && sharesKey(other))) throw duplicateKeyError()
  }

  const table: StoredTable = {
    ...shape,
    rows: [],
    read: (user) => table.rows.filter((row) => allows(row, user)),
    insert(given, user) {
      const row = { ...defaults?.(user), ...given }
      check(row, user)
      table.rows.push(row)
      return row
    },
    update(row, changes, user) {
      check({ ...row, ...changes }, user, row)
      Object.assign(row, changes)
    },
    delete(row) {
      table.rows = table.rows.filter((other) => other !== row)
    },
  }
  return table
}

type FileRule = (action: keyof Bucket, path: string, user: Caller) => Awaitable<boolean>

/** A bucket whose files are in `objects`, by "bucket/path". */
export function storedBucket(objects: Map<string, StoredObject>, name: string, allows: FileRule = () => true): Bucket {
  return {
    read: async (path, user) => ((await allows('read', path, user)) ? objects.get(`${name}/${path}`) : undefined),
    async write(path, object, user) {
      if (!(await allows('write', path, user))) throw rowSecurityError()
      objects.set(`${name}/${path}`, object)
    },
    remove: async (path, user) => (await allows('remove', path, user)) && objects.delete(`${name}/${path}`),
  }
}
