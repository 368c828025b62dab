// The pages of the open book that a review names.

import { samePageName } from '../../shared/book/names'
import { fileAfter } from '../../shared/book/pages/pageRecords'
import { allPages, hasPage, type ProjectRecord } from '../../shared/book/project'
import { isInJournal } from '../../shared/exchange/pack'
import type { OpenedReview } from '../../shared/reviews/conversation'
import type { SuggestedEdit } from '../../shared/reviews/review'
import type { Root } from '../root/store'

export function fileOfPageName(name: string, project: ProjectRecord): string | undefined {
  const pages = allPages(project)
  return (pages.find((page) => page.name === name) ?? pages.find((page) => samePageName(page.name, name)))?.file
}

/** The file that is stored with the edit holds over its page's name, which may have changed or be another page's too. */
export function fileOfEdit({ file, page }: Pick<SuggestedEdit, 'file' | 'page'>, project: ProjectRecord) {
  // The page is gone, and another may have its name by now.
  if (file === '') return undefined
  return file && hasPage(project, file) ? file : fileOfPageName(page, project)
}

/** The heading in the sidebar under which the letter stands. */
export function letterPlace({ folders }: ProjectRecord, letterFile: string): string {
  return isInJournal(folders, letterFile) ? 'Private Pages' : 'Production Notes'
}

/** Adopts the book as opening the review has left it, with the pages that the review has renamed. */
export function adoptBook({ bookSession, pageSession }: Root, { project, renamed = [] }: OpenedReview): void {
  const { current, project: before } = bookSession.state
  if (project.folder !== before?.folder) return
  pageSession.renamed(renamed)
  bookSession.adoptProject(project, current && fileAfter(renamed, current))
}

/** Keeps the files of edits true until the reviews' state has them. Returns the function that stops it. */
export function followPages(root: Root, edits: SuggestedEdit[]): () => void {
  return root.onPagesMoved((moves) => {
    for (const edit of edits) edit.file &&= fileAfter(moves, edit.file)
  })
}
