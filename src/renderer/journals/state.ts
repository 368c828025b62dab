// The list of the author's journals, their place in the navigation, and the ways into one.
import type { ProjectRecord } from '../../shared/book/project'
import { keepLoaded, loadedState } from '../root/keepLoaded'
import type { AreaNav } from '../root/navigation'
import type { Root, RootStore } from '../root/store'

/**
 * Serves both as a selector for `useRoot` and as a plain call on a root, for `value` and
 * `reload()`.
 */
export const journalsOf = loadedState(({ api }) => api.journalsList())

export function startJournals(store: RootStore) {
  return [
    keepLoaded(store, journalsOf, {
      // Gives `false` outside the Journals area. Inside it, the result changes with the open
      // project's folder or title, as after a rename.
      when: ({ area, project }) => area === 'journals' && [project?.folder, project?.meta.title],
    }),
  ]
}

/** Saves the open book, and shows the one that `request` opens, if any. */
export async function openAndShow<Opened extends ProjectRecord | null>(root: Root, request: () => Promise<Opened>) {
  // `request` is handed over uncalled, so that the session can save the open book before it runs.
  // With null the area stays as it is.
  const project = await root.bookSession.open(request)
  if (project) root.leaveArea()
  return project
}

/**
 * A journal that is already open is only shown again, without a request.
 */
export function openJournal(root: Root, folder: string): Promise<unknown> {
  return root.project?.folder === folder ? root.showBookPage() : openAndShow(root, () => root.api.journalOpen(folder))
}

export function openOwnJournal(root: Root): Promise<unknown> {
  return openAndShow(root, root.api.openMyJournal)
}

export const journalsNav: AreaNav = {
  tab: () => ({
    label: 'Journals',
    title: 'Your own free writing, apart from every book: as many journals as you like',
  }),
  offered: () => true,
  rows: () => [{ id: 'journals', label: 'All Journals' }],
  children: {
    // Undefined until the list has loaded. The folder serves as the id, and so comes back as the
    // third argument of `pick`.
    list: (root) =>
      journalsOf(root).value?.map(({ folder, title }) => ({
        id: folder,
        label: title,
        current: folder === root.project?.folder,
      })),
    pick: (root, _, folder) => openJournal(root, folder),
  },
}
