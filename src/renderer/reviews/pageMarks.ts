// A page with changes to decide has the status `review`, and gets its own status back when all are decided.
import { fileAfter } from '../../shared/book/pages/pageRecords'
import { PAGE_STATUSES, type PageMove } from '../../shared/book/pages/pages'
import { allPages } from '../../shared/book/project'
import { makeQueue } from '../../shared/queue'
import { asRecord, oneOf, parseJson } from '../../shared/values'
import { readLocal, writeLocal } from '../design/localStorage'
import { areaState, perBook } from '../root/areaState'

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
  // Each step must see the status that the one before it has set.
  const inQueue = makeQueue()

  function store(statuses: Record<string, unknown>): void {
    before = statuses
    const json = JSON.stringify(statuses)
    writeLocal(key, json === '{}' ? '' : json)
  }

  function setMark(file: string, on: boolean): void {
    inQueue(async () => {
      const { project, bookSession } = root()
      const page = project && project.folder === folder && allPages(project).find((page) => page.file === file)
      if (!page || (on && page.status === 'review')) return
      const own = oneOf(PAGE_STATUSES, before[file]) ?? null
      store({ ...before, [file]: on ? (page.status ?? null) : undefined })
      if (on || page.status === 'review') await bookSession.setPageStatus(file, on ? 'review' : own)
    }).catch(() => {})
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
      store(Object.fromEntries(Object.entries(before).map(([file, status]) => [fileAfter(moves, file), status])))
    },
  }
}, perBook)
