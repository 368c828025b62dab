// The queue that serialises a book's saves and page operations. book.json has a queue of its own, used inside this one.

import { join, resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import type { PageMove } from '../../shared/book/pages/pages'
import { makeQueues } from '../../shared/queue'
import { withFileLock } from '../files/fileLock'

const BETWEEN_TURNS_MS = 50

const inTurn = makeQueues()
/** Queued requests that name a page. */
const waiting = new Set<{ book: string; file: string }>()
const movedInTurn = new Map<string, PageMove[]>()
/** Those under way and those that wait, of every book. */
const turns = new Set<Promise<unknown>>()

/** Undefined when no book is being read or changed. Otherwise it resolves when that is so again. */
export function booksAtRest(): Promise<void> | undefined {
  if (turns.size === 0) return undefined
  return Promise.allSettled(turns).then(async () => {
    // One command may take several turns, with a look at the disk between them.
    await pause(BETWEEN_TURNS_MS)
    await booksAtRest()
  })
}

/** Enter only after the author has answered any question. Not reentrant: nesting two turns deadlocks. */
export function inBookTurn<T>(root: string, work: () => Promise<T>): Promise<T> {
  const book = resolve(root)
  const turn = inTurn(book, async () => {
    const moved: PageMove[] = []
    movedInTurn.set(book, moved)
    try {
      return await work()
    } finally {
      movedInTurn.delete(book)
      for (const { from, to } of moved) {
        for (const request of waiting) if (request.book === book && request.file === from) request.file = to
      }
    }
  })
  turns.add(turn)
  const end = () => void turns.delete(turn)
  turn.then(end, end)
  return turn
}

/**
 * Queues a request about one page. If an earlier operation renames the page, the request is redirected: otherwise a
 * save would recreate the old file, or overwrite the page that has taken its name.
 */
export function inPageTurn<T>(root: string, file: string, work: (file: string) => Promise<T>): Promise<T> {
  const request = { book: resolve(root), file }
  waiting.add(request)
  return inBookTurn(root, () => {
    waiting.delete(request)
    return work(request.file)
  })
}

/** Records that the running turn renamed a file. Queued requests are redirected when the turn ends. */
export function redirectWaiting(root: string, move: PageMove): void {
  movedInTurn.get(resolve(root))?.push(move)
}

/** Keeps other processes from replacing or moving the book's pages. Take it inside a turn; it is not reentrant. */
export function withPagesLock<T>(root: string, work: () => Promise<T>): Promise<T> {
  return withFileLock(join(root, 'pages'), work)
}
