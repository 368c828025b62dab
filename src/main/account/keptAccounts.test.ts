/*
 * Runs the host against a simulated backend to check how several accounts are kept, switched,
 * forgotten and restored. Most tests build their accounts with `signedInAs` and compare the result
 * of `accounts`, which puts the one in use before the kept ones. A restart is a second host on the
 * same home folder and backend, so it sees just what was written to disk. Tests about time limits
 * and token age use fake timers, and must move them forward while the call is still pending.
 */
import { cpSync, existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fastForwardTimers, type OnlineHost, onlineHost } from '../../../test/support/backend/onlineHost'
import { tempFolder } from '../../../test/support/tempFolder'
import type { TestHostOptions } from '../../../test/support/testHost'
import { NOBODY_SIGNED_IN } from '../../shared/account/status'
import { cleanKept, KEPT_MOST, keptOrder } from './keptSessions'

const ADA = 'ada@books.example'
const BO = 'bo@books.example'
const COULD_NOT_SWITCH = `Could not switch to ${ADA} just now. Check the internet connection, and try again.`

// The client logs every request that fails.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

/** Publishers, of whom the last is in use and the others are kept. */
async function signedInAs(emails: string[], options?: TestHostOptions): Promise<OnlineHost> {
  const app = await onlineHost(options)
  for (const email of emails) {
    // The first account signs in with nobody there, so it needs no add. Each becomes a publisher
    // before its sign-in, because the next add is refused to other kinds.
    if (email !== emails[0]) await app.api.accountAdd()
    app.backend.profileOf(email).kind = 'publisher'
    await app.signIn(email)
  }
  return app
}

/** The account in use, then the kept ones. */
async function accounts({ api }: OnlineHost): Promise<string[]> {
  // The first entry is an empty text when nobody is signed in, so `['', BO]` means the sign-in
  // screen with BO kept.
  return [(await api.accountStatus(false)).email, ...(await api.accountsKept()).map(({ email }) => email)]
}

test('a publisher adds an account and switches between them, each with its own settings and token', async () => {
  const app = await signedInAs([ADA])
  const { api, host, backend, home, dataFolder } = app
  await host.settings.update({ lastBookFont: 'Lora' })
  expect(await api.accountAdd()).toEqual(NOBODY_SIGNED_IN)
  expect(statSync(join(dataFolder, 'account.others')).mode & 0o777).toBe(0o600)
  await app.signIn(BO)
  expect((await api.getSettings()).lastBookFont).toBeUndefined()

  // Emptied so that the check below sees the calls of the switch alone.
  backend.log.length = 0
  // The space and the capital letter check that the address is normalised before it is looked up.
  expect(await api.accountSwitch(' Ada@books.example')).toMatchObject({ email: ADA, kind: 'publisher' })
  expect((await api.getSettings()).lastBookFont).toBe('Lora')
  // Each call must carry ADA's session. One made with BO's, or with none, would add a second value
  // to the set.
  expect(new Set(backend.log.map((call) => backend.auth.sessionOf(call)?.user.email))).toEqual(new Set([ADA]))
  expect(await accounts(app)).toEqual([ADA, BO])

  await api.accountSignOut()
  const restarted = await onlineHost({ home, backend })
  expect(await accounts(restarted)).toEqual(['', BO])
  // As where this computer's clock is slow.
  backend.auth.runTokensOut()
  await restarted.api.accountSwitch(BO)
  expect(await accounts(restarted)).toEqual([BO])
  // Once the last kept account is in use, the file is removed rather than left with an empty list.
  expect(existsSync(join(dataFolder, 'account.others'))).toBe(false)
})

test('only a publisher adds, and only a kept account is switched to', async () => {
  const app = await onlineHost()
  app.backend.profileOf(ADA).kind = 'editor'
  await app.signIn(ADA)
  await expect(app.api.accountAdd()).rejects.toThrow(
    'Only a publisher account can keep several accounts on this computer, for now.',
  )
  await expect(app.api.accountSwitch(BO)).rejects.toThrow(`${BO} is not kept signed in on this computer.`)
  expect(await accounts(app)).toEqual([ADA])
})

test('the list is newest first, with names and icons but no photos', async () => {
  const icon = { kind: 'icon', icon: 'cat', color: 'sea' }
  const profiles = {
    [ADA]: { name: 'Ada', picture: icon },
    [BO]: { name: 'Bo', picture: { kind: 'photo', id: crypto.randomUUID() } },
  }
  // The third account is the one in use, so it is missing from the list. BO was put aside after
  // ADA and therefore comes first.
  const { api } = await signedInAs([ADA, BO, 'cy@books.example'], { settings: { profiles } })
  expect(await api.accountsKept()).toEqual([
    { email: BO, name: 'Bo', picture: null },
    { email: ADA, name: 'Ada', picture: icon },
  ])
})

test('the thirteenth account put aside drops the oldest, and a switch drops none', async () => {
  const emails = Array.from({ length: KEPT_MOST + 2 }, (_, n) => `p${n}@books.example`)
  const app = await signedInAs(emails)
  // One account is in use and KEPT_MOST + 1 were put aside, one too many, so p0 is gone.
  expect((await accounts(app)).sort()).toEqual(emails.slice(1).sort())
  await app.api.accountSwitch(emails[5]!)
  // The switch puts one account aside and takes another out, so the number is the same afterwards.
  // Trimming between those two steps would lose an account.
  expect((await accounts(app)).sort()).toEqual(emails.slice(1).sort())
})

test.each([
  ['is forgotten', ({ api }: OnlineHost) => api.accountForget(ADA), ['']],
  ['signs in anew', ({ signIn }: OnlineHost) => signIn(ADA), [ADA]],
])('when a kept account %s, its old session is ended', async (_, change, left) => {
  const app = await signedInAs([ADA])
  await app.api.accountAdd()
  // The held request shows that the change does not wait for the backend to end the old session.
  const logout = app.backend.hold('logout')
  await change(app)
  expect(await accounts(app)).toEqual(left)

  await logout.arrived
  // Signing in anew gives ADA a second session, which must stay alive; only the first may end.
  expect(app.backend.auth.sessions.filter(({ ended }) => ended)).toEqual([app.backend.auth.sessions[0]])
  // Ending a kept session leaves the version header out, unlike signing out of the account in use.
  expect(app.backend.calls('logout')[0]?.headers.has('X-Folvane-Version')).toBe(false)
  expect(await accounts(await onlineHost({ home: app.home, backend: app.backend }))).toEqual(left)
})

test.each([
  ['fresh', 0],
  ['old', 7_200_000],
])('a switch to an ended session with %s tokens forgets it and goes back', async (_, age) => {
  fastForwardTimers()
  const app = await signedInAs([ADA, BO])
  await app.host.settings.update({ lastBookFont: 'Lora' })
  // Ended on the backend only: this computer still holds the tokens and learns of it during the
  // switch.
  app.backend.auth.sessionsOf(ADA)[0]!.ended = true
  vi.setSystemTime(Date.now() + age)
  await expect(app.api.accountSwitch(ADA)).rejects.toThrow(
    `${ADA} is no longer signed in on this computer. Sign in to it again.`,
  )
  // The font belongs to BO's settings, so finding it shows that the slot went back along with the
  // session.
  expect((await app.host.settings.get()).lastBookFont).toBe('Lora')
  expect(await accounts(app)).toEqual([BO])
})

test('a switch without a network changes nothing', async () => {
  const app = await signedInAs([ADA, BO])
  app.backend.offline = true
  await expect(app.api.accountSwitch(ADA)).rejects.toThrow(COULD_NOT_SWITCH)
  // BO was in use before, so there is an account to return to, and ADA stays kept because her
  // session was not found to be ended.
  expect(await accounts(app)).toEqual([BO, ADA])
  expect(await accounts(await onlineHost({ home: app.home, backend: app.backend }))).toEqual([BO, ADA])
})

test.each([
  ['fresh', 0],
  ['old', 7_200_000],
])('without a network a kept account with %s tokens still leads out of the sign-in screen', async (_, age) => {
  fastForwardTimers()
  const app = await signedInAs([ADA])
  await app.api.accountAdd()
  app.backend.offline = true
  vi.setSystemTime(Date.now() + age)
  const switched = app.api.accountSwitch(ADA)
  // Lets the switch's own limit of 12 seconds pass. As nobody was signed in before, ADA is then
  // taken on unconfirmed, and her kind comes from her cached settings.
  await vi.advanceTimersByTimeAsync(12_000)
  expect(await switched).toMatchObject({ email: ADA, kind: 'publisher' })
  expect(await accounts(app)).toEqual([ADA])
})

test('a switch that takes too long goes back, keeps the refreshed tokens, and is not finished late', async () => {
  fastForwardTimers()
  const app = await signedInAs([ADA, BO])
  vi.setSystemTime(Date.now() + 7_200_000)
  const user = app.backend.hold('user')
  // The expectation is attached before the timers move, so that the rejection has a handler when
  // it comes.
  const refused = expect(app.api.accountSwitch(ADA)).rejects.toThrow(COULD_NOT_SWITCH)
  // By the time the user is asked for, the two-hour-old tokens have been refreshed, so the kept
  // copy is out of date.
  await user.arrived
  await vi.advanceTimersByTimeAsync(12_000)
  await refused
  user.letGo()
  await vi.advanceTimersByTimeAsync(100)
  // The late answer belongs to an earlier epoch and must not bring ADA's slot back.
  expect((await app.host.settings.get()).accountId).toBe(app.backend.auth.user(BO).id)
  expect(await accounts(app)).toEqual([BO, ADA])
  // Works only if the refreshed tokens were written back to the kept list when the first attempt
  // was given up.
  expect(await app.api.accountSwitch(ADA)).toMatchObject({ email: ADA })
})

test.each([
  ['a switch', ({ api }: OnlineHost) => api.accountSwitch(ADA)],
  ['adding an account', ({ api }: OnlineHost) => api.accountAdd()],
])('a crash at any moment of %s loses no sign-in and doubles none', async (_, change) => {
  const app = await signedInAs([ADA, BO])
  const { secrets } = app.shell
  const crashes: string[] = []
  // Copies the home folder as a crash would leave it, without unfinished temporary files. It
  // returns nothing, so the `?? true` below still reports that encryption is available.
  function crash() {
    const home = tempFolder()
    cpSync(app.home, home, { recursive: true, filter: (path) => !path.endsWith('-tmp') })
    crashes.push(home)
  }
  // Every write and removal of either file begins with this question, but for the removal that ends an add.
  secrets.canEncrypt = async () => crash() ?? true
  await change(app)
  // One more copy for the state after the last write or removal.
  crash()

  // Guards against a hook that is no longer called, which would leave the loop with next to
  // nothing to check.
  expect(crashes.length).toBeGreaterThan(1)
  for (const home of crashes) {
    const restarted = await onlineHost({ home, backend: app.backend })
    const [inUse, ...kept] = await accounts(restarted)
    // Nobody may be in use at some of these moments, so the empty entry is filtered out. Each
    // address must then appear exactly once.
    expect([inUse, ...kept].filter(Boolean).sort()).toEqual([ADA, BO])

    // The second copy must not come to light when the first is gone.
    app.backend.failNext('logout', 503, '')
    // The backend answers 503 and the session stays valid there, so a copy left in the other file
    // would show up as a kept account after the next start.
    await restarted.api.accountSignOut()
    expect(await accounts(await onlineHost({ home, backend: app.backend }))).toEqual(['', ...kept])
  }
})

test('when the account in use cannot be put aside, it stays in use', async () => {
  const app = await signedInAs([ADA, BO])
  // Without encryption nothing can be written. Putting the current account aside comes first in
  // both calls, so they fail before BO is replaced.
  app.shell.secrets.encrypt = () => Promise.reject(new Error('The disk is full.'))
  await expect(app.api.accountSwitch(ADA)).rejects.toThrow('The disk is full.')
  await expect(app.api.accountAdd()).rejects.toThrow('The disk is full.')
  expect(await accounts(app)).toEqual([BO, ADA])
})

test('entries that are not well formed are dropped on reading', () => {
  const session = { item: 'text' }
  const kept = cleanKept({
    'b@x': { session, at: 'now' },
    'a@x': { session },
    'c@x': { session, at: 5 },
    'Upper@x': { session },
    nobody: { session },
    'empty@x': { session: {} },
    'mixed@x': { session: { item: 1 } },
  })
  // A missing or unusable time does not cost an entry its place; it only sorts after the one with
  // time 5. The others are dropped for a capital letter, a name that is no address, an empty
  // session or an item that is not text.
  expect(keptOrder(kept)).toEqual(['c@x', 'a@x', 'b@x'])
})
