import type { SliceTools } from './store'

/** One warning and one line of good news. Each replaces the one before it, and null clears it. */
export interface NoticesSlice {
  notice: string | null
  goodNews: string | null
  showNotice(text: string | null): void
  showGoodNews(text: string | null): void
}

export function noticesSlice({ set }: SliceTools): NoticesSlice {
  return {
    notice: null,
    goodNews: null,
    showNotice: (notice) => set({ notice }),
    showGoodNews: (goodNews) => set({ goodNews }),
  }
}
