import type { SliceTools } from './store'

/** One warning and one line of good news. Each replaces the one before it, and null clears it. */
export interface NoticesSlice {
  notice: string | null
  goodNews: string | null
  showNotice(text: string | null): void
  showGoodNews(text: string | null): void
  /** Before a step that will say how it ended: an earlier warning would hide its good news. */
  clearNotices(): void
}

export function noticesSlice({ set }: SliceTools): NoticesSlice {
  return {
    notice: null,
    goodNews: null,
    showNotice: (notice) => set({ notice }),
    showGoodNews: (goodNews) => set({ goodNews }),
    clearNotices: () => set({ notice: null, goodNews: null }),
  }
}
