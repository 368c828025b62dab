// The Editing area's place in the navigation, and the books that were archived in it.

import { type ArchivedSends, cleanArchivedSends, isArchivedSend } from '../../../shared/exchange/bookLists'
import {
  type ExchangeBook,
  editingNoticeCount,
  exchangeBadgeCounts,
  hasEditing,
} from '../../../shared/exchange/dashboard'
import type { Sharing } from '../../../shared/shelf/placement'
import { parseJson } from '../../../shared/values'
import { readLocal, writeLocal } from '../../design/localStorage'
import { areaState } from '../../root/areaState'
import type { AreaNav } from '../../root/navigation'
import type { Root } from '../../root/store'
import { inEditorView } from '../../root/view'
import { exchangeDashboardOf } from '../state'

interface Archive {
  archived: ArchivedSends
  setArchived(book: ExchangeBook, on: boolean): void
}

/**
 * Lower-cased, so that the same address typed with other capitals finds the same archive.
 */
const archiveKey = ({ account }: Root) => `editing-archived:${account.email.toLowerCase()}`

export const archiveOf = areaState<Archive>(({ root, get, set }) => {
  const key = archiveKey(root())
  return {
    archived: cleanArchivedSends(parseJson(readLocal(key) ?? '')),
    setArchived({ id, versions }, on) {
      // The book's entry is taken out first in both directions; archiving then adds a fresh one.
      const { [id]: _, ...others } = get().archived
      // What is kept is how many versions the book had when it was archived: with two versions the
      // entry is 2. Archiving it again later replaces that with the count of the day.
      const archived = on ? { ...others, [id]: versions.length } : others
      // The same object goes to storage and into the state, so the next start reads back what is
      // shown now.
      writeLocal(key, JSON.stringify(archived))
      set({ archived })
    },
  }
}, archiveKey)

export function sharingOf(root: Root): Sharing {
  return { dashboard: exchangeDashboardOf(root).value, archived: archiveOf(root).archived }
}

/**
 * A signed-in account is needed in either case; the editor view or some editing in the dashboard
 * then suffices.
 */
function offered(root: Root): boolean {
  return root.account.on && (inEditorView(root) || hasEditing(exchangeDashboardOf(root).value))
}

export const editingNav: AreaNav = {
  tab: (root) => ({
    label: 'Editing',
    title: 'Books between authors and editors: sent, reviewed, invitations',
    badge: editingNoticeCount(exchangeDashboardOf(root).value),
  }),
  offered,
  instead(root) {
    // Nobody is sent to the bookshelf on a guess: either the dashboard has loaded, or the account
    // is known to be off. Until then the answer is undefined.
    const isKnown = exchangeDashboardOf(root).value || (root.accountKnown && !root.account.on)
    return isKnown && !offered(root) ? 'bookshelf' : undefined
  },

  rows(root) {
    const dashboard = exchangeDashboardOf(root).value
    const counts = exchangeBadgeCounts(dashboard, inEditorView(root))
    const row = (id: keyof typeof counts, label: string) => ({ id, label, count: counts[id] })
    const sentToMe = row('sent-to-me', 'Sent to Me')
    // Outside the editor view the three rows are fixed. In it, "Sent to Authors" joins only when a
    // sent book is the account's own, and that row carries no count.
    if (!inEditorView(root)) return [row('sent-to-editor', 'Shared by Me'), sentToMe, row('invitations', 'Invitations')]
    const hasGiven = dashboard?.sentBooks?.some(({ mine }) => mine)
    return hasGiven ? [sentToMe, { id: 'sent-to-authors', label: 'Sent to Authors' }] : [sentToMe]
  },

  itemArchived(root) {
    const { dashboard, archived } = sharingOf(root)
    // Own books do not count here. With no handoff in the open project there is no id to match, so
    // no book is open in this sense.
    const isOpen = ({ mine, versions }: ExchangeBook) =>
      !mine && versions.some(({ id }) => id === root.project?.handoff?.id)
    return !!dashboard?.books.some((book) => isOpen(book) && isArchivedSend(book, archived))
  },
}
