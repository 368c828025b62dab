/*
 * Signs a session out through a throwaway client that works on its own copy of the items, so the
 * caller's object stays unchanged. The `local` scope ends this session and leaves the account's
 * others alone.
 */
import { answerWithin } from '../answerWithin'
import { type Backend, makeClient } from './backendClient'
import type { SessionItems } from './sessionItems'

const END_LIMIT_MS = 6000

/** Revokes a session on the backend, with a timeout. Never throws. */
export async function endSession(backend: Backend, session: SessionItems, { withVersion = false } = {}): Promise<void> {
  const items = new Map(Object.entries(session))
  let closed = false
  const client = makeClient(backend, {
    storage: {
      getItem: (name) => items.get(name) ?? null,
      setItem: (name, text) => void items.set(name, text),
      removeItem: (name) => void items.delete(name),
    },
    withVersion,
    isClosed: () => closed,
  })
  await answerWithin(
    END_LIMIT_MS,
    client.then(({ auth }) => auth.signOut({ scope: 'local' })),
  )
  // Also reached when the limit passes first, so a sign-out still under way then finds its client
  // closed.
  closed = true
}
