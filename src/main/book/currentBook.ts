import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'

type Follower = (book: ProjectRecord | undefined, before: ProjectRecord | undefined) => void

/** The one owner of the open book. Nobody keeps a copy: ask again after every wait. */
export interface CurrentBook {
  get(): ProjectRecord | undefined
  /** These two refuse when no book is open. */
  current(): ProjectRecord
  folder(): string
  /** Makes a book the open one, or none. */
  set(book: ProjectRecord | undefined): void
  /** Takes a record that was read again, unless another book was opened meanwhile. Answers it either way. */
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

  return {
    get: () => project,
    current,
    folder: () => current().folder,
    set(book) {
      const before = project
      project = book
      for (const follower of followers) follower(book, before)
    },
    adoptIfCurrent(book) {
      if (book.folder === project?.folder) project = book
      return book
    },
    onChange: (follower) => void followers.push(follower),
    approved: new Set(),
  }
}
