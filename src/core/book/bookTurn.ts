// A book's saves and page operations run one at a time. This is not the queue of book.json, which they use inside it.

import { resolve } from 'node:path'
import type { PageMove } from '../../shared/book/pages/pages'
import { makeQueues } from '../../shared/queue'

const inTurn = makeQueues()
/** Requests about a page that wait for their turn. */
const waiting = new Set<{ book: string; file: string }>()
const movedInTurn = new Map<string, PageMove[]>()

/** Enter after the author has answered any question. Work that takes a turn must not be called from within one. */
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
 * A turn for a request about one page. Whoever asked while an operation ran could not know the new names, so the
 * request follows its page: else a save would bring the old name back, or land in the page that has taken it.
 */
export function inPageTurn<T>(root: string, file: string, work: (file: string) => Promise<T>): Promise<T> {
  const request = { book: resolve(root), file }
  waiting.add(request)
  return inBookTurn(root, () => {
    waiting.delete(request)
    return work(request.file)
  })
}

/** Notes that the running turn renamed a file. Requests follow when it ends, since more may come until then. */
export function redirectWaiting(root: string, move: PageMove): void {
  movedInTurn.get(resolve(root))?.push(move)
}
