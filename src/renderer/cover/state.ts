// The open Cover Designer, for the parts of the window that stand outside its screen: the side panes and the menu.
import { areaState, perBook } from '../root/areaState'
import type { Designer } from './designer'

interface CoverState {
  designer?: Designer
  set(change: Partial<CoverState>): void
}

export const coverOf = areaState<CoverState>(({ set }) => ({ set }), perBook)
