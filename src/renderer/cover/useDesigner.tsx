import { createContext, type ReactNode, useContext } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useRoot } from '../root/useRoot'
import type { Designer, DesignerState } from './designer'
import { coverOf } from './state'
import './cover.css'

const DesignerContext = createContext<Designer | null>(null)

/** Draws its children once the screen has opened the designer. */
export function WithDesigner({ children }: { children: ReactNode }) {
  const designer = useRoot((root) => coverOf(root).designer)
  return designer && <DesignerContext value={designer}>{children}</DesignerContext>
}

/** For event handlers: never causes a render. */
export function useDesigner(): Designer {
  const designer = useContext(DesignerContext)
  if (!designer) throw new Error('The designer is only there inside WithDesigner.')
  return designer
}

/** The part of the designer's state that a component shows. It re-renders only when that changes (shallowly). */
export function useCover<T>(select: (state: DesignerState) => T): T {
  return useStore(useDesigner().store, useShallow(select))
}

export function useBusy(): boolean {
  return useCover((state) => state.busy !== null)
}
