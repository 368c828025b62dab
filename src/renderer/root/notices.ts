import type { SliceTools } from './store'

/** One warning and one line of good news. Each replaces the one before it, and null clears it. */
export interface NoticesSlice {
  notice: string | null
  goodNews: string | null
  /** A warning that outlasts good news and its book, such as of words in danger. Most are refusals. */
  showNotice(text: string | null): void
  /** A warning that a command failed or cannot run. It gives way to the next good news, and to another book. */
  showRefusal(text: string): void
  /** Takes this warning back if it still shows, or the last refusal before the next try. */
  dropNotice(text?: string): void
  showGoodNews(text: string | null): void
}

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
