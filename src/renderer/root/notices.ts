import type { NoticesSlice, SliceTools } from './store'

export function noticesSlice({ get, set }: SliceTools): NoticesSlice {
  let refusal: string | undefined
  return {
    notice: null,
    goodNews: null,
    showNotice: (notice) => set({ notice }),
    showRefusal(notice) {
      refusal = notice
      set({ notice })
    },
    dropNotice(text = refusal) {
      if (get().notice === text) set({ notice: null })
    },
    showGoodNews(goodNews) {
      get().dropNotice()
      set({ goodNews })
    },
  }
}
