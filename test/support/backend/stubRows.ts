// Tables and procedures, answered with PostgREST's statuses and error codes.

import { asRecord } from '../../../src/shared/values'
import { type Call, failure, noContent, rowSecurityError, ServerError } from './call'
import type { Caller, Procedure, Row, Table } from './schema'

/** One table of a request, with the parameters that are meant for it. */
interface Query {
  tables: Record<string, Table>
  name: string
  /**
   * Pairs and not a record, because one column can have several filters, as in `n=gt.1&n=lt.9`,
   * and all of them must hold.
   */
  params: [string, string][]
  user: Caller
}

const NOT_FILTERS = ['select', 'order', 'limit', 'columns']

/**
 * It returns `never`, so it can stand after `??` and leave the value before it with its type
 * narrowed.
 */
function unsupported(what: string): never {
  throw new ServerError(400, 'PGRST100', `The stub does not know ${what}.`)
}

function tableOf({ tables, name }: Query): Table {
  const table = tables[name]
  if (table) return table
  throw new ServerError(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`)
}

function checkColumn(query: Query, column: string): string {
  if (tableOf(query).columns.includes(column)) return column
  throw new ServerError(400, '42703', `column ${query.name}.${column} does not exist`)
}

/** As in PostgreSQL, null comes after every value. */
function compare(a: unknown, b: unknown): number {
  // One null gives 1 or -1 and two give 0, so a sort leaves rows without a value in their earlier
  // order.
  if (a == null || b == null) return Number(a == null) - Number(b == null)
  // The row's value decides the kind of comparison, since a filter's value arrives as text: 10
  // against '2' gives 8, where as text '10' would come first.
  if (typeof a === 'number') return a - Number(b)
  return String(a) < String(b) ? -1 : Number(String(a) > String(b))
}

/**
 * The signs of `compare(value, wanted)` that each operator lets through. For `gte.2`, the value 10
 * gives 1 and 2 gives 0, and both pass.
 */
const SIGNS: Record<string, number[]> = { eq: [0], neq: [-1, 1], gt: [1], gte: [0, 1], lt: [-1], lte: [-1, 0] }

function valueTest(filter: string): (value: unknown) => boolean {
  const [operator = '', ...rest] = filter.split('.')
  // The value may have dots of its own: `eq.a.b` looks for `a.b`. After `not`, the rest is a whole
  // filter again, as in `not.is.null`.
  const wanted = rest.join('.')
  if (operator === 'not') {
    const passes = valueTest(wanted)
    return (value) => !passes(value)
  }
  if (operator === 'is') return (value) => String(value ?? null) === wanted
  if (operator === 'in')
    return (value) =>
      wanted
        .replace(/^\(|\)$|"/g, '')
        .split(',')
        .includes(String(value))
  const signs = SIGNS[operator] ?? unsupported(`the filter ${filter}`)
  // Null passes none of these operators, not even `neq`; `is.null` is the way to find it.
  return (value) => value != null && signs.includes(Math.sign(compare(value, wanted)))
}

async function matchingRows(query: Query): Promise<Row[]> {
  const param = (name: string) => query.params.find(([key]) => key === name)?.[1]
  // The table decides what the user may see before any filter runs, so changes and removals also
  // reach only those rows.
  let rows = await tableOf(query).read(query.user)
  for (const [column, filter] of query.params) {
    // A key with a dot, such as `versions.order`, belongs to a nested table and is taken up by
    // `nestedField`.
    if (NOT_FILTERS.includes(column) || column.includes('.')) continue
    checkColumn(query, column)
    const passes = valueTest(filter)
    rows = rows.filter((row) => passes(row[column]))
  }
  // Sorting is stable, so going from the last term to the first lets the first prevail: for
  // `stage,id` the rows are sorted by id, then by stage.
  for (const term of param('order')?.split(',').reverse() ?? []) {
    const [column = '', direction] = term.split('.')
    checkColumn(query, column)
    // `toSorted` makes a new list, so the one that the table returned keeps its order. Turning the
    // sign round for `desc` also puts nulls first, as PostgreSQL does.
    rows = rows.toSorted((a, b) => compare(a[column], b[column]) * (direction === 'desc' ? -1 : 1))
  }
  return rows
}

/**
 * Kept apart from `matchingRows` because a nested list is limited for each outer row by itself,
 * which is possible only after its rows have been picked out.
 */
function limited({ params }: Query, rows: Row[]): Row[] {
  return rows.slice(0, Number(params.find(([key]) => key === 'limit')?.[1] ?? Infinity))
}

/** Splits at the commas outside brackets. */
function selectItems(select: string): string[] {
  // `id,versions(n,book:books(id))` gives two items, since the comma after `n` is at depth 1.
  const items = ['']
  let depth = 0
  for (const char of select) {
    depth += Number(char === '(') - Number(char === ')')
    if (char === ',' && depth === 0) items.push('')
    else items[items.length - 1] += char
  }
  return items
}

/** A list where the nested table refers to this one; one row or null where this one refers to it. */
async function nestedField(outer: Query, name: string, select: string): Promise<(row: Row) => unknown> {
  // The column of `from` that refers to `to`: from `versions` to `books` it is `book_id`. The
  // first match counts.
  const linkFrom = (from: string, to: string) =>
    Object.entries(outer.tables[from]?.references ?? {}).find(([, table]) => table === to)?.[0]
  const [down, up] = [linkFrom(name, outer.name), linkFrom(outer.name, name)]
  if (!down && !up) {
    const message = `Could not find a relationship between '${outer.name}' and '${name}' in the schema cache`
    throw new ServerError(400, 'PGRST200', message)
  }
  // One level of the prefix goes, so `versions.order` becomes `order` for the nested query, and a
  // deeper table's key still has its own prefix.
  const params = outer.params
    .filter(([key]) => key.startsWith(`${name}.`))
    .map(([key, value]): [string, string] => [key.slice(name.length + 1), value])
  const query = { ...outer, name, params }
  // The nested rows are read once here; the returned function only picks from them for each outer
  // row.
  const [rows, show] = [await matchingRows(query), await selection(query, select)]
  // A row that the user may not see is missing from `rows`, so the reference shows as null.
  if (up) return (row) => rows.filter(({ id }) => id === row[up]).map(show)[0] ?? null
  return ({ id }) =>
    limited(
      query,
      rows.filter((row) => row[down!] === id),
    ).map(show)
}

/** Checks every name at once, so that a typo shows on an empty table too. */
async function selection(query: Query, select: string): Promise<(row: Row) => Row> {
  const fields: [string, (row: Row) => unknown][] = []
  for (const item of selectItems(select).flatMap((item) => (item === '*' ? tableOf(query).columns : item))) {
    // `book:books(id)` gives the alias `book`, the table `books` and the nested select `id`.
    // Without brackets the name is a column.
    const [, alias, name = '', nested] = /^(?:(\w+):)?(\w+)(?:\((.+)\))?$/.exec(item) ?? unsupported(`"${item}"`)
    if (!nested) checkColumn(query, name)
    // A column that the row lacks becomes null, because JSON would drop an undefined value and the
    // key with it.
    fields.push([alias ?? name, nested ? await nestedField(query, name, nested) : (row) => row[name] ?? null])
  }
  return (row) => Object.fromEntries(fields.map(([name, read]) => [name, read(row)]))
}

function writtenRow(query: Query, body: unknown): Row {
  const row = asRecord(body)
  const unknown = Object.keys(row).find((column) => !tableOf(query).columns.includes(column))
  if (!unknown) return row
  throw new ServerError(
    400,
    'PGRST204',
    `Could not find the '${unknown}' column of '${query.name}' in the schema cache`,
  )
}

async function insertRows(query: Query, body: unknown): Promise<Row[]> {
  const table = tableOf(query)
  const inserted: Row[] = []
  // The body is one row or a list. The names in all rows are checked before the first insert, so a
  // typo in the second row stores nothing.
  for (const row of [body].flat().map((row) => writtenRow(query, row))) {
    if (!table.insert) throw rowSecurityError()
    // What the table returns lies over what was sent, so defaults appear in the answer.
    inserted.push({ ...row, ...asRecord(await table.insert(row, query.user)) })
  }
  return inserted
}

async function affectedRows(query: Query, { method, body }: Call): Promise<Row[]> {
  if (method === 'POST') return insertRows(query, body)
  const table = tableOf(query)
  // Rows are matched before they change, so an update that alters the filtered column still
  // returns them. Without `update` or `delete` on the table, nothing changes and the answer is an
  // empty list.
  const rows = await matchingRows(query)
  if (method === 'GET') return limited(query, rows)
  if (method === 'DELETE') {
    for (const row of rows) await table.delete?.(row, query.user)
    return table.delete ? rows : []
  }
  const changes = writtenRow(query, body)
  for (const row of rows) await table.update?.(row, changes, query.user)
  return table.update ? rows.map((row) => ({ ...row, ...changes })) : []
}

export async function answerRows(tables: Query['tables'], name: string, call: Call, user: Caller): Promise<Response> {
  if (call.method === 'HEAD' || /resolution=|count=/.test(call.headers.get('prefer') ?? ''))
    unsupported('upserts and counts')
  const query = { tables, name, params: [...call.query], user }
  const select = call.query.get('select')
  // This must come before `affectedRows`: a wrong name in the select then throws while nothing has
  // been written.
  const show = select && (await selection(query, select))
  const rows = await affectedRows(query, call)
  if (!show) return noContent()
  if (!call.headers.get('accept')?.includes('pgrst.object')) return Response.json(rows.map(show))
  if (rows.length === 1) return Response.json(show(rows[0]!))
  return failure(406, 'JSON object requested, multiple (or no) rows returned', { code: 'PGRST116' })
}

/** A procedure is found by its name and its arguments together, so a missing or extra argument is a 404 too. */
export async function answerProcedure(procedure: Procedure | undefined, name: string, call: Call, user: Caller) {
  const args = asRecord(call.body)
  // `title?` declares an argument that may be left out. An unknown procedure declares none, and
  // `given` is sorted for the message below.
  const [given, declared] = [Object.keys(args).sort(), procedure?.args ?? []]
  const fits =
    given.every((arg) => declared.includes(arg) || declared.includes(`${arg}?`)) &&
    declared.every((arg) => arg.endsWith('?') || given.includes(arg))
  if (procedure && fits) return Response.json((await procedure.run(args, user)) ?? null)
  const signature = given.length ? `${name}(${given.join(', ')})` : `${name} without parameters`
  return failure(404, `Could not find the function public.${signature} in the schema cache`, { code: 'PGRST202' })
}
