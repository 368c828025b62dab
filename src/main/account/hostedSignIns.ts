// Accounts on the hosted backend. A session is always written to its new place before it leaves the old one, so
// that a crash at any moment loses no sign-in; at worst one is in both, which the next start puts right.

import type { AuthError } from '@supabase/supabase-js'
import { EMAIL_NOT_SENT, say } from '../../shared/account/accountError'
import type { AccountStatus } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import { answerWithin } from '../answerWithin'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'
import { type Backend, makeClient } from './backendClient'
import type { CurrentSession } from './currentSession'
import { hostedStatus } from './hostedStatus'
import { type KeptSessions, keptOrder, newest, putAside, without } from './keptSessions'
import { profileFor } from './profiles'
import { writeName } from './sentName'
import { emailOfSession, isEmpty, type SessionItems } from './sessionItems'
import { refuseNotKept, type SignIns } from './signIns'

const SWITCH_LIMIT_MS = 12_000
const WELCOME_WAIT_MS = 8000

/** Only the backend's own errors have a usable message, unlike an outage or a captive portal. */
function refuseWith(error: AuthError): never {
  throw say(error, error.name !== 'AuthApiError')
}

export function hostedSignIns(
  backend: Backend,
  session: CurrentSession,
  others: KeptSessions,
  settings: SettingsStore,
): SignIns & { tidyKept(): Promise<void> } {
  const statusNow = hostedStatus(session, settings)
  const emailInUse = async () => emailOfSession(await session.items())

  /** Runs after every change: removes the current account from the kept ones, and trims their number. */
  async function tidyKept(): Promise<void> {
    const kept = await others.read()
    const tidy = newest(without(kept, await emailInUse()))
    if (tidy.size < kept.size) await others.write(tidy).catch(logFailure)
  }

  async function putCurrentAside(): Promise<SessionItems> {
    const previous = await session.putAway()
    if (emailOfSession(previous)) await others.write(putAside(await others.read(), previous, Date.now()))
    return previous
  }

  async function forget(email: string): Promise<void> {
    const kept = await others.read()
    const entry = kept.get(email)
    if (!entry) return
    await others.write(without(kept, email))
    void endSession(backend, entry.session)
  }

  /** Best-effort calls after a sign-in. */
  async function welcome(email: string, userId: string | undefined): Promise<void> {
    const [client, { name }] = await Promise.all([session.server(), profileFor(settings, email)])
    if (name && userId) await writeName(client, userId, name, { onlyIfMissing: true })
    await client.rpc('accept_invitations')
  }

  /** A token stays good for a while after its session has ended: only asking for the user tells. */
  async function confirm(email: string): Promise<AccountStatus | undefined> {
    const epoch = session.epoch()
    const { data } = await (await session.server()).auth.getUser()
    if (!data.user || session.epoch() !== epoch) return undefined
    const status = await statusNow(true)
    return status.email.toLowerCase() === email ? status : undefined
  }

  async function switchTo(email: string): Promise<AccountStatus> {
    const entry = (await others.read()).get(email) ?? refuseNotKept(email)
    const previous = await putCurrentAside()
    const trial = session.takeOn(entry.session).then(() => confirm(email))
    const status = await answerWithin(SWITCH_LIMIT_MS, trial)
    const tried = await session.items()
    // With nobody to go back to, an author without the internet is signed in as at a start, or she would lose her books.
    if (status || (isEmpty(previous) && !isEmpty(tried))) {
      await tidyKept()
      return status ?? statusNow()
    }

    // The attempt may have rotated the tokens, and the old ones soon expire.
    const kept = await others.read()
    await others.write(isEmpty(tried) ? without(kept, email) : putAside(kept, tried, entry.at)).catch(logFailure)
    await session.takeOn(previous).then(tidyKept, logFailure)
    await statusNow()
    refuse(
      isEmpty(tried)
        ? `${email} is no longer signed in on this computer. Sign in to it again.`
        : `Could not switch to ${email} just now. Check the internet connection, and try again.`,
    )
  }

  return {
    epoch: session.epoch,
    email: emailInUse,
    statusNow,
    tidyKept,
    switchTo,
    forget,

    async sendCode(email) {
      const { auth } = await session.server()
      const { error } = await auth.signInWithOtp({ email, options: { shouldCreateUser: true } })
      if (error?.status === 500) refuse(EMAIL_NOT_SENT)
      if (error) refuseWith(error)
    },

    async verifyCode(email, token) {
      const { auth } = await session.server()
      const { data, error } = await auth.verifyOtp({ email, token, type: 'email' })
      if (error) refuseWith(error)
      session.raiseEpoch()
      await answerWithin(WELCOME_WAIT_MS, welcome(email, data.user?.id))
      await forget(email).catch(logFailure)
      return statusNow(true)
    },

    // The local session goes first: signing out must not depend on the backend.
    async signOut() {
      const ended = await session.items()
      await session.takeOn({}).finally(() => isEmpty(ended) || endSession(backend, ended, { withVersion: true }))
      return statusNow()
    },

    keptEmails: async () => keptOrder(without(await others.read(), await emailInUse())),

    async addAnother() {
      await putCurrentAside()
      await session.takeOn({})
      await tidyKept()
      return statusNow()
    },
  }
}

const END_LIMIT_MS = 6000

/** Revokes a session on the backend, with a timeout. Never throws. */
async function endSession(backend: Backend, session: SessionItems, { withVersion = false } = {}): Promise<void> {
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
  closed = true
}
