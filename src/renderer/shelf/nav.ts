/*
 * Builds the Bookshelf's part of the sidebar: its rows, their counts and dots, and the books or
 * series under each. `rows` and `children.list` both draw on `childrenOf`, which keeps its lists
 * in a module-wide cache until one of its inputs changes. What depends on other state, such as the
 * open book or the archived series, is added after the cache.
 */
import { ownLanguageName } from '../../shared/book/languages'
import { BOOK_SHELVES } from '../../shared/book/shelves'
import { sortShelfBooks } from '../../shared/shelf/orders'
import { booksIn, reviewBackOn, tellingFolder } from '../../shared/shelf/placement'
import { seriesGroups } from '../../shared/shelf/series'
import type { ShelfBook } from '../../shared/shelf/shelf'
import { dotted } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { sharingOf } from '../exchange/editing/state'
import { translationShown } from '../root/compare'
import type { AreaNav, RowChild } from '../root/navigation'
import { openBook, shelfListOf } from '../root/shelf'
import type { Root } from '../root/store'
import { shelfViewOf } from './state'

/**
 * The ids double as the keys that `booksIn` and the cache take, so a new row needs an id known
 * there.
 */
export const SHELF_ROWS = [
  ...BOOK_SHELVES.map(({ id, tab }) => ({ id, label: tab })),
  { id: 'translations', label: 'Translations' },
  { id: 'shared', label: 'Shared' },
  { id: 'guided', label: 'Guided' },
  { id: 'series', label: 'Series' },
]

/**
 * One shared array, because the cache compares by identity: a new empty array at each call would
 * discard it every time.
 */
const NO_BOOKS: ShelfBook[] = []

/** The selectors run at every change of the root, so what they list is worked out once for each set of inputs. */
let cache: { inputs: unknown[]; rows: Map<string, RowChild[]> } | undefined

function childrenOf(root: Root, row: string): RowChild[] {
  const shelf = shelfListOf(root).value ?? NO_BOOKS
  const { order } = shelfViewOf(root)
  const sharing = sharingOf(root)
  const inputs = [shelf, order, sharing.dashboard, sharing.archived]
  // The first call has no cache, so the chain gives undefined and one is made. Inputs are compared
  // by identity, so a list changed in place would leave stale rows.
  if (!cache?.inputs.every((input, index) => input === inputs[index])) cache = { inputs, rows: new Map() }

  function list(): RowChild[] {
    if (row === 'series') return seriesGroups(shelf).map(({ key, name }) => ({ id: key, label: name }))
    return sortShelfBooks(booksIn(row, shelf, sharing), order).map((book) => {
      const { folder, title, translation } = book
      return {
        id: folder,
        label: dotted(
          title,
          row === 'translations' && translation && ownLanguageName(translation.language),
          tellingFolder(book, shelf),
        ),
        tag: reviewBackOn(book, sharing) && 'Review back',
      }
    })
  }
  // Filled row by row, so a row nobody asks for costs nothing.
  const children = cache.rows.get(row) ?? list()
  cache.rows.set(row, children)
  return children
}

function reviewBackDot(count: number): string | undefined {
  if (count === 0) return undefined
  return count === 1 ? '1 book here has a review back' : `${count} books here have a review back`
}

export const shelfNav: AreaNav = {
  tab: () => ({
    label: 'Bookshelf',
    title: forPlatform('Your books, by where they are: Drafts, Proofs, Published; and the guided books (⌘⇧B)'),
  }),
  offered: () => true,

  rows(root) {
    const mayTranslate = translationShown(root).tab
    const rows = SHELF_ROWS.map((row) => {
      const books = row.id === 'series' ? [] : childrenOf(root, row.id)
      // Series are not counted, hence the empty list. For the others the dot counts tagged
      // children, as a tag is set only for a review back.
      return { ...row, count: books.length, dot: reviewBackDot(books.filter(({ tag }) => tag).length) }
    })
    // Translations stay listed while there are any, even when the translation tab is not shown.
    return rows.filter(({ id, count }) => id !== 'translations' || mayTranslate || count > 0)
  },

  children: {
    list(root, row) {
      if (row === 'guided') return undefined
      const children = childrenOf(root, row)
      // Filtered here because the archived series are not among the cache's inputs.
      if (row === 'series') return children.filter(({ id }) => !shelfViewOf(root).archivedSeries.includes(id))
      // Copies each child, so the mark for the open book never gets into the cached objects.
      return children.map((child) => ({ ...child, current: child.id === root.project?.folder }))
    },
    // An id is a series key in the series row and a folder in the others.
    pick: (root, row, id) => (row === 'series' ? shelfViewOf(root).showSeries(id) : openBook(root, id)),
  },
}
