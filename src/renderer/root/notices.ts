import type { NoticesSlice, SliceTools } from './store'

export function noticesSlice({ get, set }: SliceTools): NoticesSlice {
  let refusal: { text: string; about: string } | undefined
  return {
    notice: null,
    goodNews: null,
    showNotice: (notice) => set({ notice }),
    showRefusal(text, about = text) {
      refusal = { text, about }
      set({ notice: text })
    },
    dropNotice(about = refusal?.about) {
      const text = refusal?.about === about ? refusal?.text : about
      if (get().notice === text) set({ notice: null })
    },
    showGoodNews(goodNews) {
      get().dropNotice()
      set({ goodNews })
    },
  }
}
