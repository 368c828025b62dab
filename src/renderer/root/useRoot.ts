import { createContext, useContext, useEffect, useEffectEvent } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import type { Root, RootStore } from './store'

export const RootContext = createContext<RootStore | null>(null)

function useRootStore(): RootStore {
  const store = useContext(RootContext)
  if (!store) throw new Error('The root is only there inside the main window.')
  return store
}

/** The part of the root that a component shows. It is drawn again only when that part, or a member of it, changes. */
export function useRoot<T>(select: (root: Root) => T): T {
  return useStore(useRootStore(), useShallow(select))
}

/** For event handlers: answers the root as it is at that moment, and never causes a drawing. */
export function useGetRoot(): () => Root {
  return useRootStore().getState
}

/** Runs `refresh` with Check Now for as long as the component is mounted. */
export function useCheckNow(refresh: () => unknown): void {
  const store = useRootStore()
  const latest = useEffectEvent(refresh)
  useEffect(() => store.getState().onCheckNow(() => latest()), [store])
}
