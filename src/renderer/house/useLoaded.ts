// What one screen of the house reads from the server, and drops when it goes: checkouts must never show stale.
import { useEffect, useRef, useState } from 'react'
import { type Loaded, unloaded } from '../root/keepLoaded'
import type { Root } from '../root/store'
import { useCheckNow, useGetRoot } from '../root/useRoot'

/**
 * A `loadedState` of one component, loaded on mounting and with Check Now. Only the first render's `load` is used, so
 * that memoised rows can take `reload`: key the component by what it depends on.
 */
export function useLoaded<T>(load: (root: Root) => Promise<T>): Loaded<T> {
  const root = useGetRoot()
  const mounted = useRef(false)
  const [loaded, setLoaded] = useState((): Loaded<T> => {
    const first = unloaded(
      () => load(root()),
      (outcome) => setLoaded((was) => ({ ...was, ...outcome })),
    )
    // An action reloads when it ends, by when it may have left the area for a book.
    return { ...first, reload: async () => (mounted.current ? first.reload() : undefined) }
  })
  const { reload } = loaded
  useEffect(() => {
    mounted.current = true
    void reload()
    return () => {
      mounted.current = false
    }
  }, [reload])
  useCheckNow(reload)
  return loaded
}

/** As `useLoaded`, and a failure is the window's notice until the next answer. */
export function useReading<T>(load: (root: Root) => Promise<T>): Loaded<T> {
  const root = useGetRoot()
  const loaded = useLoaded(load)
  useEffect(() => {
    const { problem } = loaded
    if (!problem) return
    root().showRefusal(problem)
    return () => root().dropNotice(problem)
  }, [root, loaded])
  return loaded
}
