import { ownLanguageName } from '../../shared/book/languages'
import { BOOK_SHELVES } from '../../shared/book/shelves'
import { sortShelfBooks } from '../../shared/shelf/orders'
import { booksIn } from '../../shared/shelf/placement'
import { seriesGroups } from '../../shared/shelf/series'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { forPlatform } from '../design/platform'
import { translationShown } from '../root/compare'
import type { AreaNav, RowChild } from '../root/navigation'
import type { Root } from '../root/store'
import { openBook, shelfListOf, shelfViewOf } from './state'

export const SHELF_ROWS = [
  ...BOOK_SHELVES.map(({ id, tab }) => ({ id, label: tab })),
  { id: 'translations', label: 'Translations' },
  { id: 'shared', label: 'Shared' },
  { id: 'guided', label: 'Guided' },
  { id: 'series', label: 'Series' },
]

const NO_BOOKS: ShelfBook[] = []

/** The selectors run at every change of the root, so what they list is worked out once for each list and order. */
let cache: { shelf: ShelfBook[]; order: string; rows: Map<string, RowChild[]> } | undefined

function childrenOf(root: Root, row: string): RowChild[] {
  const shelf = shelfListOf(root).value ?? NO_BOOKS
  const { order } = shelfViewOf(root)
  if (cache?.shelf !== shelf || cache.order !== order) cache = { shelf, order, rows: new Map() }

  function list(): RowChild[] {
    if (row === 'series') return seriesGroups(shelf).map(({ key, name }) => ({ id: key, label: name }))
    return sortShelfBooks(booksIn(row, shelf), order).map(({ folder, title, translation }) => ({
      id: folder,
      label: row === 'translations' && translation ? `${title} · ${ownLanguageName(translation.language)}` : title,
    }))
  }
  const children = cache.rows.get(row) ?? list()
  cache.rows.set(row, children)
  return children
}

export const shelfNav: AreaNav = {
  tab: () => ({
    label: 'Bookshelf',
    title: forPlatform('Your books, by where they are: Drafts, Proofs, Published; and the guided books (⌘⇧B)'),
  }),
  offered: () => true,

  rows(root) {
    const mayTranslate = translationShown(root).tab
    const rows = SHELF_ROWS.map((row) => ({ ...row, count: row.id === 'series' ? 0 : childrenOf(root, row.id).length }))
    return rows.filter(({ id, count }) => id !== 'translations' || mayTranslate || count > 0)
  },

  children: {
    list(root, row) {
      if (row === 'guided') return undefined
      const children = childrenOf(root, row)
      if (row === 'series') return children.filter(({ id }) => !shelfViewOf(root).archivedSeries.includes(id))
      return children.map((child) => ({ ...child, current: child.id === root.project?.folder }))
    },
    pick: (root, row, id) => (row === 'series' ? shelfViewOf(root).showSeries(id) : openBook(root, id)),
  },
}
