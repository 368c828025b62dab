import { dayString } from '../../shared/days'
import type { RootStore } from './store'

const DAY_TICK_MS = 60_000

export interface TodaySlice {
  /** The local day, as 2026-02-01. What depends on it is drawn again after midnight. */
  today: string
}

export const todaySlice = (): TodaySlice => ({ today: dayString() })

/** Returns the function that stops it. */
export function keepToday(store: RootStore): () => void {
  const timer = window.setInterval(() => {
    if (dayString() !== store.getState().today) store.setState(todaySlice())
  }, DAY_TICK_MS)
  return () => window.clearInterval(timer)
}
