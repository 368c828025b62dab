// Problems with a newly opened book, and the fixes that their notices offer.

import type { PageKind } from '../../shared/book/pages/pages'
import { countText } from '../../shared/values'
import type { BookNoticesSlice, SliceTools } from './store'

export function bookNoticesSlice({ api, get, set }: SliceTools): BookNoticesSlice {
  return {
    missingPictures: null,

    async checkPictures() {
      const folder = get().project?.folder
      set({ missingPictures: null })
      if (!folder) return
      const check = await api.checkPictures().catch(() => null)
      if (check?.missing.length && get().project?.folder === folder) set({ missingPictures: check })
    },

    dismissMissingPictures: () => set({ missingPictures: null }),

    async openFolderAbove() {
      const project = await get().bookSession.open(api.openBookAbove)
      if (!project) return
      get().leaveArea()
      get().showGoodNews(
        `“${project.title}” is now open as the book, with its pictures. Your settings came with it. Open this folder from now on (the app will, by itself, next time).`,
      )
    },

    includePartFolders() {
      const { leavePage, bookSession, pageSession, showGoodNews } = get()
      const { adoptPartFolders } = bookSession.api
      return leavePage(async () => {
        const project = await adoptPartFolders()
        // Pages are rewritten where the names of their pictures clash.
        await Promise.all(project.chapters.map((page) => pageSession.rewritten(page.file)))
        bookSession.adoptProject(project)
        const count = (kind: PageKind) => project.chapters.filter((page) => page.kind === kind).length
        showGoodNews(
          `The whole book is here now: ${count('chapter')} chapters in ${countText(count('part'), 'part')}. Every file is still where it was.`,
        )
      })
    },

    keepPartFoldersApart: async () => get().bookSession.adoptProject(await get().bookSession.api.declinePartFolders()),
  }
}
