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
    open: () => set({ isOpen: true }),
    close: () => set({ isOpen: false }),
    find: () => set({ finds: get().finds + 1 }),
  }),
  perAccount,
)
