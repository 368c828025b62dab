import { dayString } from '../../shared/days'
import type { RootStore, TodaySlice } from './store'

const DAY_TICK_MS = 60_000

export const todaySlice = (): TodaySlice => ({ today: dayString() })

/** Returns the function that stops it. */
export function keepToday(store: RootStore): () => void {
  const timer = window.setInterval(() => {
    if (dayString() !== store.getState().today) store.setState(todaySlice())
  }, DAY_TICK_MS)
  return () => window.clearInterval(timer)
}
