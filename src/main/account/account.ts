import { join } from 'node:path'
import type { SecretStore } from '../../desktop/port'
import { NOT_AN_EMAIL } from '../../shared/account/accountError'
import { cleanEmail, type KeptAccount, mayKeepSeveral, type Profile } from '../../shared/account/profile'
import { CODE_LENGTH, cleanCode } from '../../shared/account/signInCode'
import type { AccountStatus } from '../../shared/account/status'
import { refuse } from '../../shared/errors'
import { makeQueue } from '../../shared/queue'
import { logFailure } from '../logFailure'
import type { SettingsStore } from '../settings/settingsStore'
import type { Backend, BackendClient } from './backendClient'
import { makeCurrentSession } from './currentSession'
import { developmentSignIns, type FakeAccount } from './developmentSignIns'
import { hostedSignIns } from './hostedSignIns'
import { makeKeptSessions } from './keptSessions'
import { noSignIns, refuseAccountsOff } from './noSignIns'
import { profileFor } from './profiles'
import { secretFile } from './secretFile'
import { type NameOptions, sendName } from './sentName'
import { userOfSession } from './sessionItems'

type Follower = (status: AccountStatus) => Promise<void>

/** The signed-in account. Changes are queued, and reads wait for them, so nobody sees half a change. */
export interface Account {
  /** Also switches to that account's settings. Only `fresh` asks the backend. */
  accountStatus(fresh?: boolean): Promise<AccountStatus>
  /** The listener is awaited, and hears only of the account that is still in use. It must not ask for the status. */
  onStatus(follower: Follower): void
  /** The backend client of the current account. Do not cache it: it is closed when the account changes. */
  server(): Promise<BackendClient>
  /** Increases with every change of account. Read it before a backend call, and drop the result if it has changed. */
  accountEpoch(): number
  /** Null unless someone is signed in on the real backend. */
  userId(): Promise<string | null>
  /** Only while the development account is on. */
  fakeAccount(): FakeAccount | undefined

  profileKey(): Promise<string>
  currentProfile(): Promise<Profile>
  sendNameToServer(key: string, name: string, options?: NameOptions): Promise<void>

  sendCode(email: string): Promise<void>
  verifyCode(email: string, code: string): Promise<AccountStatus>
  /** Fails when the next start would not find the sign-in. */
  sessionWritten(): Promise<void>
  signOut(): Promise<AccountStatus>
  keptAccounts(): Promise<KeptAccount[]>
  switchTo(email: string): Promise<AccountStatus>
  addAnother(): Promise<AccountStatus>
  forget(email: string): Promise<KeptAccount[]>
  settleAccountForQuit(): Promise<void>
}

export function makeAccount(backend: Backend, secrets: SecretStore, settings: SettingsStore): Account {
  const { env } = backend
  const file = (name: string) => secretFile(join(env.dataFolder, name), secrets)
  const session = makeCurrentSession(backend, file('account.session'))
  const others = makeKeptSessions(file('account.others'))
  const development = env.switches.MRVA_ACCOUNT_FAKE === '1' ? developmentSignIns(env, settings) : undefined
  const hosted = env.accountsOn && !development ? hostedSignIns(backend, session, others, settings) : undefined
  const signIns = development ?? hosted ?? noSignIns(settings)
  const oneAtATime = makeQueue()
  const profileKey = () => oneAtATime(signIns.email)

  const followers: Follower[] = []

  async function announce(status: AccountStatus): Promise<AccountStatus> {
    await Promise.all(followers.map((follower) => follower(status).catch(logFailure)))
    return status
  }

  async function accountStatus(fresh?: boolean): Promise<AccountStatus> {
    // Only its start is queued: a slow backend must not block a sign-out.
    await oneAtATime(() => {})
    const epoch = signIns.epoch()
    const status = await signIns.statusNow(fresh)
    return epoch === signIns.epoch() ? announce(status) : status
  }

  const change = (step: () => Promise<AccountStatus>) => oneAtATime(() => step().then(announce))

  async function keptNow(): Promise<KeptAccount[]> {
    const accounts: KeptAccount[] = []
    for (const email of await signIns.keptEmails()) {
      const { name, picture } = await profileFor(settings, email)
      accounts.push({ email, name, picture: picture?.kind === 'icon' ? picture : null })
    }
    return accounts
  }

  // The last run may have ended in the middle of a switch.
  if (hosted) oneAtATime(hosted.tidyKept).catch(logFailure)

  return {
    accountStatus,
    onStatus: (follower) => void followers.push(follower),
    server: env.accountsOn ? session.server : refuseAccountsOff,
    accountEpoch: signIns.epoch,
    userId: async () => (hosted && userOfSession(await oneAtATime(session.items))?.id) || null,
    fakeAccount: () => development?.fake,

    profileKey,
    currentProfile: async () => profileFor(settings, await profileKey()),
    async sendNameToServer(key, name, options = {}) {
      if (hosted && key && name.trim()) await sendName(await session.server(), key, name.trim(), options)
    },

    sendCode: async (email) => signIns.sendCode(cleanEmail(email) || refuse(NOT_AN_EMAIL)),
    verifyCode: (given, typed) =>
      change(() => {
        const [email, code] = [cleanEmail(given), cleanCode(typed)]
        if (!email || code.length < CODE_LENGTH) refuse(`Enter the ${CODE_LENGTH}-digit code from the email.`)
        return signIns.verifyCode(email, code)
      }),
    async sessionWritten() {
      await session.written()
      if (hosted && !(await secrets.canEncrypt()))
        refuse('No key ring answers on this computer, and without one no sign-in is kept.')
    },
    signOut: () => change(signIns.signOut),
    keptAccounts: () => oneAtATime(keptNow),
    switchTo: (email) => change(() => signIns.switchTo(cleanEmail(email))),
    addAnother: () =>
      change(async () => {
        if (!mayKeepSeveral(await signIns.statusNow()))
          refuse('Only a publisher account can keep several accounts on this computer, for now.')
        return signIns.addAnother()
      }),
    forget: (email) => oneAtATime(() => signIns.forget(cleanEmail(email)).then(keptNow)),
    settleAccountForQuit: session.settleForQuit,
  }
}
