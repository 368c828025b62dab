import type { CheckNowSlice, Refresher, SliceTools } from './store'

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
