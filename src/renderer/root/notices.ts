import type { NoticesSlice, SliceTools } from './store'

export function noticesSlice({ get, set }: SliceTools): NoticesSlice {
  return {
    notice: null,
    goodNews: null,
    showNotice: (notice) => set({ notice, refusalAbout: undefined }),
    showRefusal: (notice, about = notice) => set({ notice, refusalAbout: about }),
    dropNotice(about = get().refusalAbout) {
      const { notice, refusalAbout, showNotice } = get()
      if (about !== undefined && (about === notice || about === refusalAbout)) showNotice(null)
    },
    showGoodNews(goodNews) {
      get().dropNotice()
      set({ goodNews })
    },
  }
}
