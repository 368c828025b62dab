import { basename } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'

type Follower = (book: ProjectRecord | undefined, before: ProjectRecord | undefined) => void

/** The one owner of the open book. Do not cache the record across an `await`. */
export interface CurrentBook {
  get(): ProjectRecord | undefined
  /** These two refuse when no book is open. */
  current(): ProjectRecord
  folder(): string
  /** Refuses unless the open book is in this folder, or was before it was renamed. */
  assertOpen(folder: string): void
  /**
   * For a handler that awaits, a dialog above all: the function returns the open book's latest record, and refuses once
   * another book has taken its place.
   */
  pin(): () => ProjectRecord
  /** The open book's folder has been renamed. */
  moved(book: ProjectRecord): void
  /** Makes a book the open one, or none. */
  set(book: ProjectRecord | undefined): void
  /** Adopts a reloaded record, unless another book was opened meanwhile. Returns it either way. */
  adoptIfCurrent(book: ProjectRecord): ProjectRecord
  /** Called after every `set`: a book was opened, moved or closed. Not when one was only read again. */
  onChange(follower: Follower): void
  /** The paths that the author chose in our own dialogs, and the folders that were opened. */
  approved: Set<string>
}

export function makeCurrentBook(): CurrentBook {
  let project: ProjectRecord | undefined
  const followers: Follower[] = []
  const current = () => project ?? refuse('No book folder is open.')

  /** From each former folder of a renamed book to its present one. */
  const renamed = new Map<string, string>()

  function set(book: ProjectRecord | undefined): void {
    const before = project
    project = book
    // A former folder's name may have been given to another book.
    if (book) renamed.delete(book.folder)
    for (const follower of followers) follower(book, before)
  }

  function assertOpen(folder: string): void {
    if ((renamed.get(folder) ?? folder) !== current().folder)
      refuse(`That was meant for “${basename(folder)}”, but another book is open now. Nothing was changed.`)
  }

  return {
    get: () => project,
    current,
    folder: () => current().folder,
    assertOpen,
    pin() {
      const { folder } = current()
      return () => {
        assertOpen(folder)
        return current()
      }
    },
    moved(book) {
      const from = current().folder
      for (const [former, present] of renamed) if (present === from) renamed.set(former, book.folder)
      renamed.set(from, book.folder)
      set(book)
    },
    set,
    adoptIfCurrent(book) {
      if (book.folder === project?.folder) project = book
      return book
    },
    onChange: (follower) => void followers.push(follower),
    approved: new Set(),
  }
}
