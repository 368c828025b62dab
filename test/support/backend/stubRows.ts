import { asRecord } from '../../../src/shared/values'
import { type Call, failure, noContent } from './call'
import type { User } from './stubAuth'

export type Row = Record<string, unknown>

export interface Table {
  rows: Row[]
  /** Columns that this backend does not have yet. */
  lacks?: string[]
  /** Row security. Without it everyone reaches every row. */
  allows?(row: Row, user: User | undefined): boolean
}

const NOT_FILTERS = ['select', 'order', 'limit', 'columns']

function passes(value: unknown, filter: string): boolean {
  const [operator, ...rest] = filter.split('.')
  const [text, wanted] = [String(value ?? null), rest.join('.')]
  if (operator === 'eq' || operator === 'is') return text === wanted
  if (operator === 'neq') return text !== wanted
  if (operator === 'in') return wanted.slice(1, -1).split(',').includes(text)
  throw new Error(`The stub does not know the filter ${filter}.`)
}

function inOrder(rows: Row[], order: string | null): Row[] {
  if (!order) return rows
  const [column = '', direction] = order.split('.')
  const ascending = (a: Row, b: Row) => String(a[column]).localeCompare(String(b[column]), 'en', { numeric: true })
  return rows.toSorted((a, b) => (direction === 'desc' ? ascending(b, a) : ascending(a, b)))
}

export function answerRows(table: Table, call: Call, user: User | undefined): Response {
  const { method, query, headers, body } = call
  const columns = query.get('select')?.split(',')
  const missing = columns?.find((column) => table.lacks?.includes(column))
  if (missing) return failure(400, `column ${missing} does not exist`)

  const allowed = (row: Row) => table.allows?.(row, user) ?? true
  const filters = [...query].filter(([name]) => !NOT_FILTERS.includes(name))
  let rows = table.rows.filter((row) => allowed(row) && filters.every(([name, filter]) => passes(row[name], filter)))

  if (method === 'POST') {
    rows = [body].flat().map(asRecord)
    if (!rows.every(allowed)) return failure(403, 'new row violates row-level security policy')
    table.rows.push(...rows)
  }
  if (method === 'PATCH') for (const row of rows) Object.assign(row, body)
  if (method === 'DELETE') table.rows = table.rows.filter((row) => !rows.includes(row))
  if (!columns) return noContent()

  const shown = inOrder(rows, query.get('order'))
    .slice(0, Number(query.get('limit') ?? Infinity))
    .map((row) => (columns.includes('*') ? row : Object.fromEntries(columns.map((name) => [name, row[name] ?? null]))))
  if (!headers.get('accept')?.includes('pgrst.object')) return Response.json(shown)
  return shown.length === 1 ? Response.json(shown[0]) : failure(406, 'multiple (or no) rows returned')
}
