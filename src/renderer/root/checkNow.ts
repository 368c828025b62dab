import type { SliceTools } from './store'

type Refresher = () => unknown

/** The Check Now button, which reloads everything that came from the server. */
export interface CheckNowSlice {
  checking: boolean
  /** Returns the function that removes the refresher again. Screens use `useCheckNow`. */
  onCheckNow(refresher: Refresher): () => void
  /** Runs all refreshers at once and waits for them. Each reports its own failure. */
  refreshAll(): Promise<void>
}

export function checkNowSlice({ get, set }: SliceTools): CheckNowSlice {
  const refreshers = new Set<Refresher>()
  return {
    checking: false,
    onCheckNow(refresher) {
      refreshers.add(refresher)
      return () => void refreshers.delete(refresher)
    },
    async refreshAll() {
      if (get().checking) return
      set({ checking: true })
      await Promise.allSettled([...refreshers].map(async (refresh) => refresh()))
      set({ checking: false })
    },
  }
}
