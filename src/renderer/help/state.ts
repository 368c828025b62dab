import { keysWaitFor } from '../design/keysWait'
import { areaState, perAccount } from '../root/areaState'

interface HelpState {
  isOpen: boolean
  /** Counts the Find commands, which go to Help's search field while it is open. */
  finds: number
  open(): void
  close(): void
  find(): void
}

export const helpOf = areaState<HelpState>(
  ({ get, set }) => ({
    isOpen: false,
    finds: 0,
    open: () => void keysWaitFor(() => set({ isOpen: true })),
    close: () => set({ isOpen: false }),
    find: () => void keysWaitFor(() => set({ finds: get().finds + 1 })),
  }),
  perAccount,
)
