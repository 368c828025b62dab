// Notices that wait for a house book's bar, which is drawn only once a page of that book shows.

import { areaState, perAccount } from '../root/areaState'
import { latest, type Root } from '../root/store'

interface Flashes {
  /** By the id of the house book. */
  pending: Record<string, string | undefined>
  add(bookId: string, text: string): void
  /** Returns the book's notice, and removes it from the queue. */
  take(bookId: string): string | undefined
}

export const flashesOf = areaState<Flashes>(
  ({ get, set }) => ({
    pending: {},
    add(bookId, text) {
      const { pending } = get()
      set({ pending: { ...pending, [bookId]: [pending[bookId], text].filter(Boolean).join(' ') } })
    },
    take(bookId) {
      const { [bookId]: text, ...pending } = get().pending
      if (text) set({ pending })
      return text
    },
  }),
  perAccount,
)

export function flashFor(root: Root, bookId: string, text: string): void {
  if (text.trim()) flashesOf(latest(root)).add(bookId, text.trim())
}
