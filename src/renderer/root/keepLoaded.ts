// Data that an area reads from the main process or the server, and that must stay fresh while it is wanted.
import { errorText } from '../../shared/errors'
import { areaState } from './areaState'
import { follow, listen } from './follow'
import type { Root, RootStore } from './store'

export interface Loaded<T> {
  /** The newest good answer. A failure leaves it as it is. */
  value: T | undefined
  /** Why the newest load failed. The next success clears it. */
  problem: string | null
  /** Never rejects. */
  reload(): Promise<void>
}

/** Makes the `Loaded` before its first load. `set` gets each outcome, unless a later request's has come already. */
export function unloaded<T>(load: () => Promise<T>, set: (outcome: Partial<Loaded<T>>) => void): Loaded<T> {
  let started = 0
  let shown = 0
  return {
    value: undefined,
    problem: null,
    async reload() {
      const request = ++started
      const outcome = await load().then(
        (value) => ({ value, problem: null }),
        (failure) => ({ problem: errorText(failure) }),
      )
      if (request < shown) return
      shown = request
      set(outcome)
    },
  }
}

/** An `areaState` that holds the answer to one request. */
export function loadedState<T>(load: (root: Root) => Promise<T>, belongsTo?: (root: Root) => unknown) {
  return areaState<Loaded<T>>(({ root, set }) => unloaded(() => load(root()), set), belongsTo)
}

interface Schedule {
  /** Falsy while the data is not wanted. Else it loads, and again each time it (or an item of an array) changes. */
  when(root: Root): unknown
  /** The time from one load to the next. Falsy while it need not be polled. */
  everyMs?(root: Root): number | false
  /** Loads when the window gets the focus, if the last load started at least this long ago. */
  onFocusAfterMs?: number
}

/** Reloads on this schedule, with Check Now, and when the state was dropped. Returns the function that stops it. */
export function keepLoaded(
  store: RootStore,
  stateOf: (root: Root) => Pick<Loaded<unknown>, 'reload'>,
  { when, everyMs, onFocusAfterMs = Number.POSITIVE_INFINITY }: Schedule,
): () => void {
  let lastStart = 0
  let timer: number | undefined

  const delayOf = (root: Root) => (everyMs && when(root) ? everyMs(root) : false)

  function restartTimer(): void {
    window.clearTimeout(timer)
    const delay = delayOf(store.getState())
    if (delay) timer = window.setTimeout(load, delay)
  }

  function load(): Promise<void> | undefined {
    if (!when(store.getState())) return
    lastStart = Date.now()
    restartTimer()
    return stateOf(store.getState()).reload()
  }

  // A new state has a new `reload`.
  const triggers = (root: Root) => [when(root), stateOf(root).reload].flat()
  const stops = [
    follow(store, triggers, load),
    follow(store, delayOf, restartTimer),
    listen('focus', () => Date.now() - lastStart >= onFocusAfterMs && load()),
    store.getState().onCheckNow(load),
  ]
  return () => {
    window.clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
