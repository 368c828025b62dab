import type { NewsList } from '../../../shared/news/news'
import { needsSignIn } from './account'
import type { Root, SliceTools } from './store'

export interface NewsSlice {
  /** Null until the first list has come. It is the same for every account. */
  news: NewsList | null
  loadNews(): Promise<void>
}

export function newsSlice({ api, set }: SliceTools): NewsSlice {
  return {
    news: null,
    loadNews: async () => set({ news: await api.productNews().catch(() => ({ items: [], at: null, offline: true })) }),
  }
}

export function newsShown(root: Root): boolean {
  return needsSignIn(root) || root.dialog === 'profile'
}
