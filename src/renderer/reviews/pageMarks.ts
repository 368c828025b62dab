// A page with changes to decide has the status `review`, and gets its own status back when all are decided.
import { fileAfter } from '../../shared/book/pages/pageRecords'
import { PAGE_STATUSES, type PageMove, type PageStatus } from '../../shared/book/pages/pages'
import { allPages } from '../../shared/book/project'
import { makeQueue } from '../../shared/queue'
import { asRecord, oneOf, parseJson } from '../../shared/values'
import { readLocal, writeLocal } from '../design/localStorage'
import { areaState, perBook } from '../root/areaState'

/** From one request to the next. Each reads the whole book, and Accept All in Book finishes page after page. */
const REST_MS = 1000

interface PageMarks {
  mark(file: string): void
  /** Marks the files that have come in since the last call, and unmarks those that have dropped out. */
  markOnly(files: ReadonlySet<string>): void
  /** Unmarks the other pages that were marked before the book was last closed. */
  keepOnly(files: ReadonlySet<string>): void
  followMoves(moves: PageMove[]): void
}

export const pageMarksOf = areaState<PageMarks>(({ root }) => {
  const folder = root().project?.folder
  // Stored, because a review is seldom worked through in one sitting.
  const key = `review.statusBefore:${folder}`
  let before = asRecord(parseJson(readLocal(key) ?? ''))
  let marked: ReadonlySet<string> = new Set()
  /** The pages to mark or unmark in the next request. */
  let due = new Map<string, boolean>()
  // Each step must see the statuses that the one before it has set.
  const inQueue = makeQueue()

  function store(statuses: Record<string, unknown>): void {
    before = statuses
    const json = JSON.stringify(statuses)
    writeLocal(key, json === '{}' ? '' : json)
  }

  function setMark(file: string, on: boolean): void {
    if (due.size === 0) {
      inQueue(setDueMarks).catch(() => {})
      void inQueue(() => new Promise((rested) => setTimeout(rested, REST_MS)))
    }
    due.set(file, on)
  }

  async function setDueMarks(): Promise<void> {
    const marks = due
    due = new Map()
    const { project, bookSession } = root()
    if (!project || project.folder !== folder) return
    const kept = { ...before }
    const statuses: Record<string, PageStatus | null> = {}
    for (const { file, status } of allPages(project)) {
      const on = marks.get(file)
      if (on === undefined || (on && status === 'review')) continue
      if (on || status === 'review') statuses[file] = on ? 'review' : (oneOf(PAGE_STATUSES, before[file]) ?? null)
      kept[file] = on ? (status ?? null) : undefined
    }
    store(kept)
    if (Object.keys(statuses).length > 0) await bookSession.setPageStatuses(statuses)
  }

  return {
    mark: (file) => setMark(file, true),

    markOnly(files) {
      for (const file of files) if (!marked.has(file)) setMark(file, true)
      for (const file of marked) if (!files.has(file)) setMark(file, false)
      marked = files
    },

    keepOnly(files) {
      for (const file of Object.keys(before)) if (!files.has(file)) setMark(file, false)
    },

    followMoves(moves) {
      marked = new Set([...marked].map((file) => fileAfter(moves, file)))
      due = new Map([...due].map(([file, on]) => [fileAfter(moves, file), on]))
      store(Object.fromEntries(Object.entries(before).map(([file, status]) => [fileAfter(moves, file), status])))
    },
  }
}, perBook)
