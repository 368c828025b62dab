// Which of a book's pages go to a printer at home, or into a Word file.

import { countText } from '../../values'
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
  files: readonly string[],
  nameOf: (file: string) => string | undefined,
): string {
  if (scope === 'book') return 'Whole book'
  const [first = '', second] = files
  return (!second && nameOf(first)) || countText(files.length, 'chapter')
}
