// Which of a book's pages go to a printer at home, or into a Word file.

import { notLeftOut, type PageEntry } from './pages'

export type PageScope = 'current' | 'chosen' | 'book'

export function defaultPageChoice(current: PageEntry | null): PageScope {
  return current ? 'current' : 'book'
}

/** In the book's order. A page that is left out of the book counts when it is open or ticked. */
export function pageChoiceFiles(
  scope: PageScope,
  pages: readonly PageEntry[],
  current: PageEntry | null,
  chosen: ReadonlySet<string>,
): string[] {
  if (scope === 'current') return current ? [current.file] : []
  return pages.filter((page) => (scope === 'book' ? notLeftOut(page) : chosen.has(page.file))).map(({ file }) => file)
}

export function pageChoiceLabel(
  scope: PageScope,
  pages: readonly PageEntry[],
  current: PageEntry | null,
  files: readonly string[],
): string {
  if (scope === 'current') return current?.name ?? ''
  if (scope === 'book') return 'Whole book'
  if (files.length !== 1) return `${files.length} chapters`
  return pages.find(({ file }) => file === files[0])?.name ?? '1 chapter'
}
