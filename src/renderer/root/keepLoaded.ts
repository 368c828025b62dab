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

/** An `areaState` that holds the answer to one request. */
export function loadedState<T>(load: (root: Root) => Promise<T>, belongsTo?: (root: Root) => unknown) {
  return areaState<Loaded<T>>(({ root, set }) => {
    let started = 0
    let shown = 0
    return {
      value: undefined,
      problem: null,
      async reload() {
        const request = ++started
        const outcome = await load(root()).then(
          (value) => ({ value, problem: null }),
          (failure) => ({ problem: errorText(failure) }),
        )
        if (request < shown) return
        shown = request
        set(outcome)
      },
    }
  }, belongsTo)
}

interface Schedule {
  /** Falsy while the data is not wanted. Else it loads, and again each time it (or an item of an array) changes. */
  when(root: Root): unknown
  everyMs?: number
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

  function load(): Promise<void> | undefined {
    window.clearTimeout(timer)
    if (!when(store.getState())) return
    lastStart = Date.now()
    if (everyMs) timer = window.setTimeout(load, everyMs)
    return stateOf(store.getState()).reload()
  }

  // A new state has a new `reload`.
  const triggers = (root: Root) => [when(root), stateOf(root).reload].flat()
  const stops = [
    follow(store, triggers, load),
    listen('focus', () => Date.now() - lastStart >= onFocusAfterMs && load()),
    store.getState().onCheckNow(load),
  ]
  return () => {
    window.clearTimeout(timer)
    for (const stop of stops) stop()
  }
}
