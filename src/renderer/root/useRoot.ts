import { createContext, useContext, useEffect, useEffectEvent, useMemo } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Root, RootStore } from './store'

export const RootContext = createContext<RootStore | null>(null)

function useRootStore(): RootStore {
  const store = useContext(RootContext)
  if (!store) throw new Error('The root is only there inside the main window.')
  return store
}

/** The part of the root that a component shows. It re-renders only when that part changes (shallowly). */
export function useRoot<T>(select: (root: Root) => T): T {
  return useStore(useRootStore(), useShallow(select))
}

/** As `useRoot`, for a selector that builds nested plain data afresh each time. */
export function useRootData<T extends object>(select: (root: Root) => T): T {
  const json = useStore(useRootStore(), (root) => JSON.stringify(select(root)))
  return useMemo(() => JSON.parse(json), [json])
}

/** For event handlers: returns a getter of the current root, and never causes a render. */
export function useGetRoot(): () => Root {
  return useRootStore().getState
}

/** Runs `refresh` with Check Now for as long as the component is mounted. */
export function useCheckNow(refresh: () => unknown): void {
  const store = useRootStore()
  const latest = useEffectEvent(refresh)
  useEffect(() => store.getState().onCheckNow(() => latest()), [store])
}
