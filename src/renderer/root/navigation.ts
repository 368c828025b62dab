// What the navigation bar and the sidebar's area list show. Each area describes itself with an `AreaNav`.
import type { ProjectRecord } from '../../shared/book/project'
import { bookTitle } from './book'
import { follow } from './follow'
import { type BookTab, homeOf, isNavArea, NAV_AREAS, type NavArea } from './navAreas'
import type { Root, RootStore } from './store'

export interface NavRow {
  id: string
  label: string
  /** Shown when above 0. */
  count?: number
  /** Shows a dot with these words as its tip. */
  dot?: string
  /** In the sidebar the count becomes a badge, with these words as its tip. */
  mark?: string
}

/** Listed under its row in the sidebar: a book, a journal, a month. */
export interface RowChild {
  /** The folder, for a book or a journal. */
  id: string
  label: string
  current?: boolean
  tag?: string
}

/** These selectors run at every change of the root, so keep them cheap. They return plain data. */
export interface AreaNav {
  tab(root: Root): Omit<AreaTab, 'id'>
  /** Whether its tab shows. A menu command can bring the area to the front without it. */
  offered(root: Root): boolean
  /** The area that the window moves to, once this one is known to be gone. */
  instead?(root: Root): NavArea | undefined
  rows(root: Root): NavRow[]
  /** The open item, whose home this area is, was archived here and so stands on none of its rows. */
  itemArchived?(root: Root): boolean
  /** What the sidebar lists under the current row. */
  children?: {
    list(root: Root, row: string): RowChild[] | undefined
    pick(root: Root, row: string, id: string): unknown
  }
}

export type NavOf = (area: NavArea) => AreaNav

export interface AreaTab {
  id: NavArea
  label: string
  title: string
  badge?: string | number
}

export interface ItemTab {
  id: BookTab | 'book'
  label: string
}

/** The open book, received copy or journal. */
export interface OpenItem {
  folder: string
  title: string
  journal: boolean
  home: NavArea
  /** Its row in its home area. Absent for a copy that was archived there. */
  row?: string
  tabs: ItemTab[]
  /** Null while an area is in front. */
  tab: ItemTab['id'] | null
}

export interface Navigation {
  areas: AreaTab[]
  /** The area in front, else the open item's home. It need not be among `areas`. */
  area: AreaTab
  rows: NavRow[]
  /** The open item's row while one of its tabs is in front, else the row that the area remembers. */
  row?: string
  children?: RowChild[]
  item?: OpenItem
}

const BOOK_TABS: ItemTab[] = [
  { id: 'book', label: 'Chapters' },
  { id: 'details', label: 'Details' },
  { id: 'cover', label: 'Cover' },
  { id: 'challenge', label: 'Challenge' },
]

function bookTabsOf({ journalOnly, handoff }: ProjectRecord): ItemTab[] {
  if (journalOnly) return [{ id: 'book', label: 'Entries' }]
  return handoff ? BOOK_TABS.filter(({ id }) => id !== 'challenge') : BOOK_TABS
}

function openItemOf(root: Root): OpenItem | undefined {
  const { project, area } = root
  if (!project) return undefined
  return {
    folder: project.folder,
    title: bookTitle(root) ?? '',
    journal: !!project.journalOnly,
    ...homeOf(project),
    tabs: bookTabsOf(project),
    tab: isNavArea(area) ? null : (area ?? 'book'),
  }
}

/** The row that the area remembers while it still has it, else its first. */
function rowOfArea(rows: NavRow[], wanted: string | undefined): string | undefined {
  return (rows.find(({ id }) => id === wanted) ?? rows[0])?.id
}

export function navigationOf(root: Root, navOf: NavOf): Navigation {
  const item = openItemOf(root)
  if (item && navOf(item.home).itemArchived?.(root)) item.row = undefined
  const areas = NAV_AREAS.flatMap((id) => {
    const nav = navOf(id)
    return nav.offered(root) ? [{ id, ...nav.tab(root) }] : []
  })
  const id = isNavArea(root.area) ? root.area : (item?.home ?? 'bookshelf')
  const nav = navOf(id)
  const area = { id, ...nav.tab(root) }
  const rows = nav.rows(root)
  const itemRow = item?.tab && rows.some(({ id }) => id === item.row) ? item.row : undefined
  const row = itemRow ?? rowOfArea(rows, root.rowsByArea[area.id])
  const children = row && root.area === area.id ? nav.children?.list(root, row) : undefined
  return { areas, area, rows, row, children, item }
}

/** Moves the window off an area that is gone, or off a tab that the open item does not have. */
export function keepAreaOffered(store: RootStore, navOf: NavOf): () => void {
  function wayOut(root: Root): NavArea | 'book' | undefined {
    const { area, project } = root
    if (isNavArea(area)) return navOf(area).instead?.(root)
    return area && !(project && bookTabsOf(project).some(({ id }) => id === area)) ? 'book' : undefined
  }
  const { leaveArea, goToArea } = store.getState()
  return follow(store, wayOut, (to) => to && (to === 'book' ? leaveArea() : goToArea(to)))
}

export async function chooseRow(root: Root, area: NavArea, row: string): Promise<void> {
  root.setAreaRow(area, row)
  if (root.area !== area) await root.goToArea(area)
}

export function chooseItemTab(root: Root, tab: ItemTab['id']): Promise<void> {
  return tab === 'book' ? root.showBookPage() : root.goToArea(tab)
}
