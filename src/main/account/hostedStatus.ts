/*
 * Puts together the account status from the session, the settings and two backend lookups, one for
 * the kind and one for the owner flag. The user is found first, then the settings enter that
 * user's slot, and only then do the lookups run side by side, because the cached kind is read from
 * that slot. The session's epoch ties the steps together: it is compared again after waits, so
 * that an answer for an earlier sign-in is not taken for the present one.
 */
import { type AccountKind, type AccountStatus, cleanKind, NOBODY_SIGNED_IN } from '../../shared/account/status'
import { compact, onlyTrue } from '../../shared/values'
import { answerWithin } from '../answerWithin'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'
import { NOBODY_SLOT } from '../settings/slots'
import type { CurrentSession } from './currentSession'
import { enterSlot, type SignIns } from './signIns'

const FRESH_WAIT_MS = 8000
const QUICK_WAIT_MS = 3000

/** The account that a backend call was made for. The result is dropped if another is signed in by then. */
interface Asker {
  epoch: number
  id: string
}

/** The kind is cached in the account's settings, for offline use. */
function makeKindOf(session: CurrentSession, settings: SettingsStore) {
  let asks = 0
  let keptAsk = 0

  async function ask({ epoch, id }: Asker): Promise<AccountKind | undefined> {
    const number = ++asks
    const client = await session.server()
    const { data } = await client.from('profiles').select('kind').eq('id', id).single().retry(false)
    // A failed request and a missing profile both end here, and the caller falls back on the
    // cached kind.
    if (!data) return undefined
    const kind = cleanKind(data.kind)
    // A late answer must not overwrite a newer one: if ask 2 was stored first, ask 1 still returns
    // its kind to its own caller but stores nothing.
    if (number < keptAsk || session.epoch() !== epoch) return kind
    keptAsk = number
    // The slot may change while this update is queued.
    await settings.update(({ accountId }) => (accountId === id ? { accountKind: kind } : {})).catch(logFailure)
    return kind
  }

  return async (asker: Asker, fresh: boolean): Promise<AccountKind> => {
    const { accountId, accountKind } = await settings.get()
    const known = accountId === asker.id ? accountKind : undefined
    if (session.epoch() !== asker.epoch || (known && !fresh)) return known ?? 'author'
    // Running out of time does not cancel the ask, which may still store its kind for the next
    // call. With nothing known, the account counts as an author.
    return (await answerWithin(fresh ? FRESH_WAIT_MS : QUICK_WAIT_MS, ask(asker))) ?? known ?? 'author'
  }
}

/** The owner flag grants rights, so it is cached only in memory and for this sign-in. */
function makeIsOwner(session: CurrentSession) {
  let known: (Asker & { said: boolean; asking?: Promise<void> }) | undefined

  async function ask(): Promise<boolean | undefined> {
    const { data, error } = await (await session.server()).rpc('is_house')
    return error ? undefined : data === true
  }

  return async (asker: Asker, fresh: boolean): Promise<boolean> => {
    if (session.epoch() !== asker.epoch) return false
    if (known?.epoch !== asker.epoch || known.id !== asker.id) known = { ...asker, said: false }
    // `known` may be replaced during the wait, so the answer goes into the record it was asked
    // for.
    const own = known
    if (fresh) {
      // Calls that overlap share one request. A failed one leaves the earlier answer standing.
      own.asking ??= ask()
        .then((said) => {
          own.said = said ?? own.said
        })
        .finally(() => (own.asking = undefined))
      await answerWithin(FRESH_WAIT_MS, own.asking)
    }
    return own.said && session.epoch() === asker.epoch
  }
}

export function hostedStatus(session: CurrentSession, settings: SettingsStore): SignIns['statusNow'] {
  const kindOf = makeKindOf(session, settings)
  const isOwner = makeIsOwner(session)

  return async (fresh = false): Promise<AccountStatus> => {
    const epoch = session.epoch()
    const user = await session.user(fresh)
    // Somebody else may be in use by now, so the slot is not entered and neither kind nor owner is
    // claimed.
    if (session.epoch() !== epoch) return { ...NOBODY_SIGNED_IN, signedIn: !!user, email: user?.email ?? '' }
    await enterSlot(settings, user?.email.toLowerCase() ?? NOBODY_SLOT, user?.id)
    if (!user) return NOBODY_SIGNED_IN
    const { id, email } = user
    const [kind, owner] = await Promise.all([kindOf({ epoch, id }, fresh), isOwner({ epoch, id }, fresh)])
    return compact({ on: true, signedIn: true, email, id, kind, owner: onlyTrue(owner) })
  }
}
