/*
 * Invites an address to the book and words what happens next for the person inviting. The account
 * is looked up first and the invitation made after it, whatever the lookup said; if either call
 * fails, the error goes to the caller.
 */
import type { BookApi } from '../../shared/channels/mainWindow'

export const REVIEWER_COPY_SAYS =
  'They get a copy (never your journal), suggest changes and add Notes in it, and send them back for you to accept or reject one by one. Nothing in your book changes until you do, and you can go on writing while they read.'

export interface Invitation {
  hasAccount: boolean
  /** What happens next. */
  says: string
}

export async function inviteEditor(api: BookApi, address: string): Promise<Invitation> {
  const kind = await api.exchangeLookup(address)
  const result = await api.exchangeInvite(address)
  // Either answer is enough to count as having no account. The invitation stands all the same, and
  // the text says whom it waits for.
  if (result === 'invited' || kind === 'none')
    return {
      hasAccount: false,
      says: `No account signs in as ${address}. Check the spelling: the invitation waits for whoever first signs in with that address, and nothing of the book reaches them until they accept and you confirm them here.`,
    }
  // Only a fellow author has to be confirmed after accepting, so the two texts differ there.
  const says =
    kind === 'author'
      ? `${address} is a fellow author. They see your invitation on their Dashboard; once they accept, you confirm them here (Confirm, beside their name) before they can open anything. ${REVIEWER_COPY_SAYS} If that is not who you meant, take them off with the ✕.`
      : `${address} is an editor account. They see your invitation on their Dashboard, and can open what you send once they accept. ${REVIEWER_COPY_SAYS}`
  return { hasAccount: true, says }
}
