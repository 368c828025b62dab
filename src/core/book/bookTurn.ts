// The queue that serialises a book's saves and page operations. book.json has a queue of its own, used inside this one.

import { join, resolve } from 'node:path'
import type { PageMove } from '../../shared/book/pages/pages'
import { makeQueues } from '../../shared/queue'
import { withFileLock } from '../files/fileLock'

const inTurn = makeQueues()
/** Queued requests that name a page. */
const waiting = new Set<{ book: string; file: string }>()
const movedInTurn = new Map<string, PageMove[]>()

/** Enter only after the author has answered any question. Not reentrant: nesting two turns deadlocks. */
export function inBookTurn<T>(root: string, work: () => Promise<T>): Promise<T> {
  const book = resolve(root)
  return inTurn(book, async () => {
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
