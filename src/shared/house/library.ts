// The House Library's list: a row for each book, and the choices that filter and sort the rows.

import { addDays, isDay } from '../days'
import { authorKey, shelfAuthorNames } from '../shelf/authorNames'
import { asRecord, asText, countText, dotted, keyOf, squeeze, uniqueBy } from '../values'
import { cleanShownName } from './houseName'
import type { MyBookRecord } from './myWork'
import type { HouseBook, HouseBookRecord, HouseWaiting } from './records'
import { PART_LABELS, rolesForPart } from './vocabulary'
import { dueDateSaid } from './wording'

export interface HouseLibraryRow {
  id: string
  title: string
  author: string
  /** Handed back to its author. */
  closed: boolean
  /** The names of those assigned to its parts. */
  people: string[]
  /** The account works on it, and does not only manage it. */
  mine: boolean
  facts?: RecordFacts
  book: HouseBook
  /** Absent on a server that does not plan part by part. */
  record?: MyBookRecord
  waiting?: HouseWaiting
}

interface RecordFacts {
  late: boolean
  /** Some part lacks a person in one of its roles. */
  needs: boolean
  nextDue?: string
  lastSaved?: number
}

const UNNAMED = 'Someone'

// `localeCompare` looks its collator up anew for each pair.
const { compare } = new Intl.Collator()

const cleanName = (name: unknown) => cleanShownName(name, 120)

function assignmentFacts({ parts }: HouseBookRecord) {
  const places = parts.flatMap(({ part, assignees }) =>
    rolesForPart(part).map((role) => assignees.some((assignee) => assignee.role === role)),
  )
  const open = parts.filter(({ status }) => status !== 'done')
  const coming = open.flatMap(({ part, due, late }) => (!late && isDay(due) ? { part, due } : []))
  return {
    places: places.length,
    filled: places.filter(Boolean).length,
    late: open.filter(({ late }) => late).map(({ part }) => part),
    nextDue: coming.sort((a, b) => compare(a.due, b.due))[0],
  }
}

function recordFacts(record: HouseBookRecord): RecordFacts {
  const { places, filled, late, nextDue } = assignmentFacts(record)
  const lastSaved = Math.max(0, ...record.parts.map(({ savedAt }) => savedAt ?? 0)) || undefined
  return { late: late.length > 0, needs: filled < places, nextDue: nextDue?.due, lastSaved }
}

/** "3 of 5 assigned · Cover late · Text due Mar 5, 2026". */
export function assignmentSummary(record: HouseBookRecord): string {
  const { places, filled, late, nextDue } = assignmentFacts(record)
  const some = filled === places ? 'Everyone assigned' : `${filled} of ${places} assigned`
  return dotted(
    places > 0 && (filled === 0 ? 'Nobody assigned yet' : some),
    late[0] && (late.length === 1 ? `${PART_LABELS[late[0]]} late` : `${late.length} parts late`),
    nextDue && `${PART_LABELS[nextDue.part]} due ${dueDateSaid(nextDue.due)}`,
  )
}

export function houseBookRows(books: HouseBook[], waiting: HouseWaiting[], records: MyBookRecord[]): HouseLibraryRow[] {
  const recordOf = new Map(records.map((record) => [record.id, record]))
  const waitingOf = new Map(waiting.map((entry) => [entry.bookId, entry]))
  return books.map((book) => {
    const record = recordOf.get(book.id)
    const assignees = record?.parts.flatMap(({ assignees }) => assignees) ?? []
    return {
      id: book.id,
      title: book.title || 'Untitled',
      author: book.author,
      closed: book.handedBackAt !== null,
      people: uniqueBy(assignees, ({ id }) => id).map(({ name }) => cleanName(name) || UNNAMED),
      mine: book.myRoles.some((role) => role !== 'author' && role !== 'project_manager'),
      facts: record && recordFacts(record),
      book,
      record,
      waiting: waitingOf.get(book.id),
    }
  })
}

export function peopleNames(rows: HouseLibraryRow[]): string[] {
  return [...new Set(rows.flatMap(({ people }) => people))].filter((name) => name !== UNNAMED).sort(compare)
}

/** One spelling for each author, and whether some book names none. */
export function authorNameList(rows: { author: string }[]): { names: string[]; none: boolean } {
  return {
    names: shelfAuthorNames(rows.map(({ author }) => ({ author: squeeze(author) }))),
    none: rows.some(({ author }) => !authorKey(author)),
  }
}

export const BOARD_SHOWS = { all: 'All books', late: 'Late', needs: 'Needs someone', due: 'Due this week' }

export const BOARD_SORTS = {
  due: 'Next due',
  title: 'Title',
  author: 'Author',
  worked: 'Recently worked on',
  added: 'Recently added',
}

export type BoardSort = keyof typeof BOARD_SORTS

export interface BoardView {
  find: string
  show: keyof typeof BOARD_SHOWS
  /** A name, `NO_AUTHOR`, or empty for every author. */
  author: string
  /** "me", a name, or empty for anyone. */
  person: string
  handedBack: boolean
  sort: BoardSort
}

export function cleanBoardView(value: unknown): BoardView {
  const { find, show, author, person, handedBack, sort } = asRecord(value)
  return {
    find: asText(find, 200),
    show: keyOf(BOARD_SHOWS, show) ?? 'all',
    author: cleanName(author),
    person: cleanName(person),
    handedBack: handedBack !== false,
    sort: keyOf(BOARD_SORTS, sort) ?? 'added',
  }
}

export const clearedBoardView = ({ sort }: BoardView) => cleanBoardView({ sort })

/** Without facts nothing is late or due, and the orders that need them come down to the title. */
export function shownBoardView(view: BoardView, withFacts: boolean): BoardView {
  if (withFacts) return view
  return { ...view, show: 'all', sort: sortNeedsFacts(view.sort) ? 'title' : view.sort }
}

export const sortNeedsFacts = (sort: BoardSort) => sort === 'due' || sort === 'worked'

export function boardFiltered({ find, show, author, person, handedBack }: BoardView): boolean {
  return !!(find.trim() || author || person) || show !== 'all' || !handedBack
}

const foldAccents = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '').toLowerCase()

/** Returns the test that a row must pass to be shown. */
export function houseRowShown(view: BoardView, today: string): (row: HouseLibraryRow) => boolean {
  const { show, author, person, handedBack } = view
  const words = foldAccents(view.find).split(/\s+/).filter(Boolean)
  const wantedAuthor = authorKey(author)
  const weekEnd = addDays(today, 7)

  return (row) => {
    if (row.closed && !handedBack) return false
    const text = words.length > 0 ? foldAccents(`${row.title} ${row.author}`) : ''
    if (!words.every((word) => text.includes(word))) return false
    // `NO_AUTHOR` has the empty key, as has every name that `authorNameList` counts as none.
    if (author && authorKey(row.author) !== wantedAuthor) return false
    if (person && !(person === 'me' ? row.mine : row.people.includes(person))) return false
    if (show === 'all') return true
    if (row.closed || !row.facts) return false
    return show === 'due' ? !!row.facts.nextDue && row.facts.nextDue <= weekEnd : row.facts[show]
  }
}

function missingLast<T>(a: T | undefined, b: T | undefined, order: (a: T, b: T) => number): number {
  return a && b ? order(a, b) : Number(!a) - Number(!b)
}

const latestFirst = (a: number, b: number) => b - a

const ORDERS: Record<BoardSort, (a: HouseLibraryRow, b: HouseLibraryRow) => number> = {
  due: (a, b) =>
    Number(!a.facts?.late) - Number(!b.facts?.late) || missingLast(a.facts?.nextDue, b.facts?.nextDue, compare),
  title: () => 0,
  author: (a, b) => missingLast(a.author, b.author, compare),
  worked: (a, b) => missingLast(a.facts?.lastSaved, b.facts?.lastSaved, latestFirst),
  added: (a, b) => missingLast(a.book.importedAt, b.book.importedAt, latestFirst),
}

/** Books that were handed back come last in every order. */
export function sortBoardRows(rows: HouseLibraryRow[], sort: BoardSort): HouseLibraryRow[] {
  return rows.toSorted(
    (a, b) =>
      Number(a.closed) - Number(b.closed) || ORDERS[sort](a, b) || compare(a.title, b.title) || compare(a.id, b.id),
  )
}

export function shownOfSaid(shown: number, all: number): string {
  return shown === all ? '' : `Showing ${shown} of ${countText(all, 'book')}`
}
