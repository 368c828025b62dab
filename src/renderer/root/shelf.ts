// The account's books on this computer, and the ways to open or remove one. The Bookshelf is one of many that show them.
import { folderGoneOnOpen } from '../../shared/book/folders'
import { perAccount } from './areaState'
import { keepLoaded, loadedState } from './keepLoaded'
import { latest, type Root, type RootStore } from './store'

/** Other programs move, rename and write books while the window is in the background. */
const RELOAD_ON_FOCUS_MS = 5000

/** The account's shelf. It stays fresh while the Bookshelf or Editing is in front; elsewhere, `reload` it first. */
export const shelfListOf = loadedState(({ api }) => api.shelfList(), perAccount)

export function startShelf(store: RootStore) {
  return [
    store.getState().api.onShelfChanged(() => void shelfListOf(store.getState()).reload()),
    keepLoaded(store, shelfListOf, {
      // Book Details are saved a moment after the author has left them.
      when: ({ area, project }) =>
        (area === 'bookshelf' || area === 'editing') && [area, project?.folder, project?.meta],
      onFocusAfterMs: RELOAD_ON_FOCUS_MS,
    }),
  ]
}

const STILL_OPENING = 'Your last book is still being opened. After a crash this may take a while.'

/** Until `reopened` resolves, the window looks as if there were no book. */
export async function tellStillOpening(root: Root, reopened: Promise<unknown>): Promise<void> {
  const { lastFolder } = await root.api.getSettings()
  if (!lastFolder || latest(root).project) return
  root.showNotice(STILL_OPENING)
  await reopened
  root.dropNotice(STILL_OPENING)
}

/** `reopenLastFolder` says nothing of a book whose folder has gone, and its author would look for it in vain. */
export async function missLastBook(root: Root): Promise<void> {
  if (latest(root).project) return
  const { lastFolder } = await root.api.getSettings()
  if (!lastFolder) return
  const isGone = (await root.api.shelfList()).some(({ folder, found }) => folder === lastFolder && !found)
  if (isGone && !latest(root).project) root.showNotice(folderGoneOnOpen(lastFolder))
}

/** Opens a book of the shelf unless it is the open one. */
export async function openShelfBook({ api, bookSession, project }: Root, folder: string): Promise<void> {
  if (project?.folder !== folder) await bookSession.open(() => api.shelfOpen(folder))
}

/** As `openShelfBook`, and brings its page to the front. */
export async function openBook(root: Root, folder: string): Promise<void> {
  if (root.project?.folder === folder) return root.showBookPage()
  await openShelfBook(root, folder)
  root.leaveArea()
}

/** Takes a book off the shelf, and with `trash` moves its folder to the Trash. The open book is saved, then closed. */
export async function removeBook(root: Root, folder: string, trash = false): Promise<void> {
  const { api, bookSession } = root
  const remove = () => (trash ? api.shelfTrash(folder) : api.shelfRemove(folder))
  async function removeOpenBook(): Promise<void> {
    try {
      await remove()
    } finally {
      // The main process closes the book before it trashes the folder, which may fail.
      await bookSession.followClose()
    }
  }
  try {
    await (bookSession.state.project?.folder === folder ? root.leaveBook(removeOpenBook) : remove())
  } finally {
    await shelfListOf(root).reload()
  }
}
