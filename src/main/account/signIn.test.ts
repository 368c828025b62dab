/*
 * Runs whole hosts against a stubbed backend through the life of a sign-in: the mailed code, the
 * kept and refreshed session, the remembered kind and owner flag, and the sign-out. Giving a
 * second host the same home and backend stands for a later run or another running copy. Where
 * order matters, a test holds a request, waits until it has arrived, acts meanwhile, and lets it
 * go if the late answer is the point. Tests that move the clock switch to fast-forwarded timers
 * first.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { inspect } from 'node:util'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { fastForwardTimers, onlineHost } from '../../../test/support/backend/onlineHost'
import { StubBackend } from '../../../test/support/backend/stubBackend'
import { MemoryShell } from '../../../test/support/memoryShell'
import { testHost } from '../../../test/support/testHost'
import { EMAIL_NOT_SENT, NOT_AN_EMAIL, UNREACHABLE, WRONG_CODE } from '../../shared/account/accountError'
import { NOBODY_SIGNED_IN, SIGNED_OUT_STATUS } from '../../shared/account/status'

const ADA = 'ada@books.example'
const BO = 'bo@books.example'
/**
 * In milliseconds. Moving the clock by two of these makes the tokens of a sign-in old enough to
 * need a refresh.
 */
const HOUR = 3_600_000

/** The client logs every request that fails. */
let logged: string[]
// Keeps the console quiet and collects what it was given, nested objects included, for the test
// that searches the logs for secrets.
beforeEach(() => {
  logged = []
  for (const level of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation((...what) => void logged.push(inspect(what, { depth: 9 })))
})
// Also undoes the spies that single tests set, such as the one on AbortSignal.timeout.
afterEach(() => void vi.restoreAllMocks())

function shellWithoutSecrets(): MemoryShell {
  const shell = new MemoryShell()
  // Only the answer to canEncrypt changes; the rest of the secret store stays as it was.
  shell.secrets = { ...shell.secrets, canEncrypt: async () => false }
  return shell
}

describe('signing in', () => {
  test('a mailed code signs in, whatever was typed around it, and the sign-in outlasts the run', async () => {
    const { api, host, backend, home, dataFolder } = await onlineHost()
    // A kind other than the usual author shows that the status takes it from the backend's row.
    backend.profileOf(ADA).kind = 'editor'
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)

    await api.accountSendCode('  Ada@Books.Example ')
    // A code of 123456 is typed as "123 - 456 7", so neither the separators nor a seventh digit
    // may spoil it.
    const typed = `${backend.auth.codes.get(ADA)?.replace(/.../, '$& - ')} 7`
    const status = { on: true, signedIn: true, email: ADA, id: backend.auth.user(ADA).id, kind: 'editor' }
    expect(await api.accountVerify(' ADA@books.example', typed)).toEqual(status)

    expect(await host.account.userId()).toBe(status.id)
    expect(backend.calls('accept_invitations')).toHaveLength(1)
    // The set has a single member only if all requests so far carried the same version header.
    expect(new Set(backend.log.map(({ headers }) => headers.get('X-Folvane-Version')))).toEqual(
      new Set(['penmark/1.2.3']),
    )
    // The mask drops the file type bits; what is left is reading and writing for the owner alone.
    expect(statSync(join(dataFolder, 'account.session')).mode & 0o777).toBe(0o600)
    // A new host on the same home knows the account from what the first one stored, without
    // another code.
    expect(await (await onlineHost({ home, backend })).api.accountStatus(false)).toEqual(status)
  })

  test('a bad address or a short code is refused before the backend is asked; a wrong or used code after', async () => {
    const { api, backend } = await onlineHost()
    await expect(api.accountSendCode('ada@books')).rejects.toThrow(NOT_AN_EMAIL)
    await expect(api.accountVerify(ADA, '12 345')).rejects.toThrow('Enter the 6-digit code from the email.')
    // Here the code has six digits and the address is bad, yet the sentence is the one about the
    // code.
    await expect(api.accountVerify('ada', '123456')).rejects.toThrow('Enter the 6-digit code from the email.')
    expect([...backend.calls('otp'), ...backend.calls('verify')]).toEqual([])

    await api.accountSendCode(ADA)
    const code = backend.auth.codes.get(ADA)!
    // A wrong try must not use up the mailed code, which still signs in on the next line.
    await expect(api.accountVerify(ADA, '123456')).rejects.toThrow(WRONG_CODE)
    await api.accountVerify(ADA, code)
    await api.accountSignOut()
    // The same code worked a moment ago, so this refusal comes from its having been used.
    await expect(api.accountVerify(ADA, code)).rejects.toThrow(WRONG_CODE)
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
  })

  // The three 429 rows differ only in their text, so the status alone cannot choose the sentence.
  // A readable text that fits no known case is passed on as it is, while "{}" gives way to a
  // general sentence.
  test.each([
    [429, 'email rate limit exceeded', 'So many people are signing in just now'],
    [429, 'Request rate limit reached', 'Too many sign-ins from this network in a short time.'],
    [429, 'For security purposes, you can only request this after 52 seconds.', 'Too many tries in a short time.'],
    [422, 'Signups not allowed for otp', 'New accounts are not being taken just now.'],
    [400, 'Unable to validate email address: invalid format', NOT_AN_EMAIL],
    [500, 'Error sending magic link email', EMAIL_NOT_SENT],
    [503, 'upstream connect error', UNREACHABLE],
    [400, 'This address is blocked.', 'This address is blocked.'],
    [400, '{}', 'The server could not do that just now.'],
  ])('the refusal %i "%s" reaches the page as its sentence', async (status, text, sentence) => {
    const { api, backend } = await onlineHost()
    backend.failNext('otp', status, text)
    await expect(api.accountSendCode(ADA)).rejects.toThrow(sentence)
  })

  test('without a network both steps say so', async () => {
    const { api, backend } = await onlineHost()
    backend.offline = true
    await expect(api.accountSendCode(ADA)).rejects.toThrow(UNREACHABLE)
    await expect(api.accountVerify(ADA, '123456')).rejects.toThrow(UNREACHABLE)
  })

  test('a code that gets no answer is given up, and holds nothing else for good', async () => {
    const { api, backend } = await onlineHost()
    const limit = new AbortController()
    // Puts the time limit in the test's hands: aborting this controller stands for the limit
    // running out.
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
    const verify = backend.hold('verify')
    // The status is asked while the code is still unanswered, to show that it gets its turn once
    // the code is given up.
    const [verifying, status] = [api.accountVerify(ADA, '123456'), api.accountStatus()]
    await verify.arrived
    limit.abort()
    await expect(verifying).rejects.toThrow(UNREACHABLE)
    expect(await status).toEqual(NOBODY_SIGNED_IN)
  })

  test('it stands when what follows it fails or hangs', async () => {
    fastForwardTimers()
    const { backend, signIn } = await onlineHost({ settings: { profiles: { [ADA]: { name: 'Ada' } } } })
    // One request that follows the sign-in fails, and the one held below never gets an answer.
    backend.failNext('profiles', 400, 'no')
    const invitations = backend.hold('accept_invitations')
    const signingIn = signIn(ADA)
    await invitations.arrived
    // After eight seconds the sign-in must have stopped waiting for the invitations, which are
    // never let go.
    await vi.advanceTimersByTimeAsync(8000)
    expect(await signingIn).toMatchObject({ signedIn: true, email: ADA })
  })

  test('each account has its own settings', async () => {
    const { api, host, signIn } = await onlineHost()
    await signIn(ADA)
    await host.settings.update({ lastBookFont: 'Lora' })
    await api.accountSignOut()
    // Signed out, other settings apply: Ada's font is out of sight but not lost, as her return at
    // the end shows.
    expect((await host.settings.get()).lastBookFont).toBeUndefined()
    await signIn(BO)
    expect((await api.getSettings()).lastBookFont).toBeUndefined()
    await api.accountSignOut()
    await signIn(ADA)
    expect((await api.getSettings()).lastBookFont).toBe('Lora')
  })

  test('a build without a backend refuses, and asks nobody', async () => {
    const fetch = vi.fn()
    const { api, host } = await testHost({ fetch })
    // Three ways in that need a backend, each of which must reject with the same sentence.
    for (const ask of [() => api.accountSendCode(ADA), () => api.accountSwitch(ADA), host.account.server])
      await expect(ask()).rejects.toThrow('Accounts are not switched on in this copy of the app.')
    // What can be answered without a backend still is: signed out, no kept accounts, no user.
    expect([await api.accountSignOut(), await api.accountsKept(), await host.account.userId()]).toEqual([
      SIGNED_OUT_STATUS,
      [],
      null,
    ])
    expect(fetch).not.toHaveBeenCalled()
  })
})

describe('the session', () => {
  test('old tokens are refreshed, and the new ones kept', async () => {
    fastForwardTimers()
    // Replaced in each round, so that every start works from the files the run before it left.
    let run = await onlineHost()
    const { backend, home } = run
    await run.signIn(ADA)
    // The second round succeeds only if the tokens from the first refresh were stored. One more
    // token request is expected in each.
    for (const refreshes of [1, 2]) {
      // Settles the old run before the clock moves and the next host opens the same home.
      await run.host.account.settleAccountForQuit()
      vi.setSystemTime(Date.now() + 2 * HOUR)
      run = await onlineHost({ home, backend })
      expect(await run.api.accountStatus()).toMatchObject({ email: ADA })
      expect(backend.calls('token')).toHaveLength(refreshes)
    }
  })

  test('two running copies take up each other’s new tokens', async () => {
    fastForwardTimers()
    const first = await onlineHost()
    const { backend, home } = first
    await first.signIn(ADA)
    const second = await onlineHost({ home, backend })
    // Makes the second copy load the session now, so that it holds tokens of its own that can grow
    // old.
    await second.api.accountStatus()
    // A client looks at its tokens once by itself, which must not fall into the hours that pass next.
    await vi.advanceTimersByTimeAsync(1)
    await second.api.accountStatus()
    // The copies take turns at refreshing. The other must then pick up the new tokens instead of
    // spending its old ones, so two rounds make two token requests, not four.
    for (const [refreshing, other] of [
      [first, second],
      [second, first],
    ] as const) {
      vi.setSystemTime(Date.now() + 2 * HOUR)
      for (const { api } of [refreshing, other]) expect(await api.accountStatus()).toMatchObject({ email: ADA })
    }
    expect(backend.calls('token')).toHaveLength(2)
  })

  test('a clock that was ahead at the sign-in, and is right again, ends neither of them', async () => {
    fastForwardTimers()
    const now = Date.now()
    // The tokens are dated by a clock five hours ahead, so once it is set right they look good for
    // longer than they are.
    vi.setSystemTime(now + 5 * HOUR)
    const first = await onlineHost()
    const { backend, home } = first
    await first.signIn(ADA)
    const second = await onlineHost({ home, backend })
    await second.api.accountStatus()
    vi.setSystemTime(now)
    // Each copy asks twice, and before each question the backend stops accepting the tokens. The
    // clock gives no hint of that, so the refresh has to follow from the backend's refusal.
    for (const { api } of [first, second, first, second]) {
      backend.auth.runTokensOut()
      backend.profileOf(ADA).kind = 'editor'
      expect(await api.accountStatus()).toMatchObject({ email: ADA, kind: 'editor' })
      backend.profileOf(ADA).kind = 'author'
    }
  })

  test('one that has ended is told by the backend, where the clock still calls its token good', async () => {
    const { api, backend, signIn } = await onlineHost()
    await signIn(ADA)
    // The clock is not moved here: session and tokens end at the backend only.
    backend.auth.sessions[0]!.ended = true
    backend.auth.runTokensOut()
    // The call that runs into the ended session fails as unreachable; the status asked next shows
    // that nobody is signed in.
    await expect(api.exchangeDashboard()).rejects.toThrow(UNREACHABLE)
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
  })

  test('without the internet an author with old tokens is still signed in, and soon', async () => {
    fastForwardTimers()
    const { backend, home, signIn } = await onlineHost()
    backend.profileOf(ADA).kind = 'publisher'
    const status = await signIn(ADA)
    // Two days make the tokens old, and with the backend offline they cannot be refreshed.
    vi.setSystemTime(Date.now() + 48 * HOUR)
    backend.offline = true

    const { api } = await onlineHost({ home, backend })
    const started = performance.now()
    // With false no fresh answer is asked for, so even the kind must come from what the earlier
    // run left.
    expect(await api.accountStatus(false)).toEqual(status)
    expect(performance.now() - started).toBeLessThan(10_000)
    // By then the client has given up.
    await vi.advanceTimersByTimeAsync(40_000)
    // A fresh question gives the same answer: a refresh that fails for want of a network does not
    // end the session.
    expect(await api.accountStatus()).toEqual(status)
  })

  test('one that the backend has ended signs the author out', async () => {
    fastForwardTimers()
    const { api, backend, dataFolder, signIn } = await onlineHost()
    await signIn(ADA)
    // Unlike the offline case, the backend is there to refuse the refresh, and that does end the
    // session.
    backend.auth.sessions[0]!.ended = true
    vi.setSystemTime(Date.now() + 2 * HOUR)
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
    // The file goes too, or the next start would take up a dead session.
    expect(existsSync(join(dataFolder, 'account.session'))).toBe(false)
  })

  // None of these answers says anything about the session itself, so none may be taken for its
  // end.
  test.each([
    ['is busy', () => Response.json({ message: 'Request rate limit reached' }, { status: 429 })],
    ['is paused', () => Response.json({ message: 'Project paused' }, { status: 540 })],
    ['is blocked by a proxy', () => new Response('<h1>Not on this network</h1>', { status: 403 })],
  ])('it outlasts a refresh while the backend %s', async (_, answer) => {
    fastForwardTimers()
    const { api, backend, dataFolder, signIn } = await onlineHost()
    await signIn(ADA)
    vi.setSystemTime(Date.now() + 2 * HOUR)
    backend.answerNext('token', answer)
    expect(await api.accountStatus()).toMatchObject({ email: ADA })
    expect(existsSync(join(dataFolder, 'account.session'))).toBe(true)
  })

  test('one that cannot be written holds for this run, is told, and is written at the quit if it then can be', async () => {
    const { api, host, shell, backend, home, dataFolder, signIn } = await onlineHost()
    const inTheWay = join(dataFolder, 'account.session')
    // A folder under the file's own name makes writing the session fail.
    mkdirSync(inTheWay)
    expect(await signIn(ADA)).toMatchObject({ email: ADA })
    // Polled, because the sign-in answers without waiting for the write, and the box follows the
    // failure.
    await expect
      .poll(() => shell.boxes)
      .toMatchObject([{ kind: 'warning', message: expect.stringContaining('could not be kept') }])

    rmdirSync(inTheWay)
    // The session was held in memory all along, and with the folder gone the quit can store it.
    await host.account.settleAccountForQuit()
    const next = await onlineHost({ home, backend })
    expect(await next.api.accountStatus()).toEqual(await api.accountStatus())
  })

  test('a file that cannot be decrypted means nobody, and is left alone', async () => {
    const { api, dataFolder } = await onlineHost({ data: { 'account.session': 'of another computer' } })
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
    // The text is unchanged: a session that cannot be read is not treated like a sign-out, which
    // removes the file.
    expect(readFileSync(join(dataFolder, 'account.session'), 'utf8')).toBe('of another computer')
  })

  test('without a secret store it holds for this run only, and that is told', async () => {
    const { api, shell, dataFolder, signIn } = await onlineHost({ shell: shellWithoutSecrets() })
    await signIn(ADA)
    await expect.poll(() => shell.boxes).toMatchObject([{ detail: expect.stringContaining('No key ring answers') }])
    expect(await api.accountStatus()).toMatchObject({ email: ADA })
    // No account file of any kind appears, so the session was not written unencrypted instead.
    expect(readdirSync(dataFolder).filter((name) => name.startsWith('account'))).toEqual([])
  })

  test('a quit waits for a refresh under way, so that its tokens are kept', async () => {
    fastForwardTimers()
    const { api, shell, backend, home, signIn } = await onlineHost()
    await signIn(ADA)
    vi.setSystemTime(Date.now() + 2 * HOUR)
    const refresh = backend.hold('token')
    // Its own result does not matter; with old tokens, the request sets off the refresh that the
    // quit must wait for.
    void api.productNews()
    await refresh.arrived
    shell.quit()
    // A second passes with the refresh still held, which shows that the quit is waiting and not
    // merely slow to begin.
    await vi.advanceTimersByTimeAsync(1000)
    expect(shell.ended).toBe(false)
    refresh.letGo()
    await vi.waitUntil(() => shell.ended)
    // The next run is signed in only if the tokens from the late refresh were written before the
    // end.
    expect(await (await onlineHost({ home, backend })).api.accountStatus()).toMatchObject({ email: ADA })
  })

  test('a quit does not wait for a refresh that hangs', async () => {
    fastForwardTimers()
    const { host, backend, signIn } = await onlineHost()
    await signIn(ADA)
    vi.setSystemTime(Date.now() + 2 * HOUR)
    // Never let go, so settling can end only by giving up on it.
    const refresh = backend.hold('token')
    const settling = host.account.settleAccountForQuit()
    await refresh.arrived
    await vi.advanceTimersByTimeAsync(4000)
    // The race goes to the first settled promise in the list, so "waiting" wins only while
    // settling is still pending.
    expect(await Promise.race([settling, 'waiting'])).not.toBe('waiting')
  })

  test('no code, token or key is in the clear in any file or log', async () => {
    const { api, backend, dataFolder, signIn } = await onlineHost()
    backend.profileOf(ADA).kind = 'publisher'
    await signIn(ADA)
    // Puts Ada's session aside before Bo signs in, so that the file of kept sessions is searched
    // too.
    await api.accountAdd()
    await signIn(BO)
    await api.productNews()
    // The failures from here on make the client log, which gives the search below something to
    // look through.
    backend.offline = true
    await api.accountSwitch(ADA).catch(() => {})
    await api.accountVerify(BO, '987654').catch(() => {})

    const files = readdirSync(dataFolder)
    expect(files).toEqual(expect.arrayContaining(['account.session', 'account.others', 'settings.json']))
    // With nothing logged or no files written, the search would pass without proving anything;
    // this check and the one before rule that out.
    expect(logged).not.toEqual([])
    const visible = [...logged, ...files.map((name) => readFileSync(join(dataFolder, name), 'utf8'))].join()
    // The codes are those the host sent, and the tokens are all those of every session, refreshed
    // ones included.
    const codes = backend.calls('verify').map(({ body }) => (body as { token: string }).token)
    const tokens = backend.auth.sessions.flatMap((session) => [...session.accessTokens, ...session.refreshTokens])
    // The word boundaries keep a six-digit code from matching inside a longer number.
    for (const secret of [...codes, ...tokens, backend.key]) expect(visible).not.toMatch(new RegExp(`\\b${secret}\\b`))
  })
})

describe('the kind and the owner flag', () => {
  test('are asked anew unless the page says false, and are remembered when the backend fails', async () => {
    const { api, backend, signIn } = await onlineHost()
    await signIn(ADA)
    backend.profileOf(ADA).kind = 'publisher'
    backend.procedures.is_house = { run: () => true }
    // Marks the log, so that the status asked with false can be shown to send no request.
    const sent = backend.log.length
    // Still the kind learned at the sign-in, although the row has changed since.
    expect(await api.accountStatus(false)).toMatchObject({ kind: 'author' })
    expect(backend.log).toHaveLength(sent)

    const owner = { kind: 'publisher', owner: true }
    expect(await api.accountStatus()).toMatchObject(owner)
    backend.offline = true
    // Offline, both ways of asking fall back on the last answer, the owner flag included.
    expect([await api.accountStatus(false), await api.accountStatus()]).toMatchObject([owner, owner])

    backend.offline = false
    // Only the boolean counts: the text "true" must not make an owner.
    backend.procedures.is_house = { run: () => 'true' }
    expect(await api.accountStatus()).not.toHaveProperty('owner')
  })

  test('two statuses share one question about the house', async () => {
    const { api, backend, signIn } = await onlineHost()
    await signIn(ADA)
    const held = backend.hold('is_house')
    const both = Promise.all([api.accountStatus(), api.accountStatus()])
    // One profile question from the sign-in and one from each status make three. By then both
    // statuses are under way while the house question is still held.
    await vi.waitUntil(() => backend.calls('profiles').length === 3)
    held.letGo()
    await both
    // One from the sign-in and one that the two statuses share.
    expect(backend.calls('is_house')).toHaveLength(2)
  })

  test('a late kind is kept when it comes, but never over a newer one', async () => {
    fastForwardTimers()
    const { api, host, backend, signIn } = await onlineHost()
    await signIn(ADA)
    backend.profileOf(ADA).kind = 'editor'
    const late = backend.hold('profiles')
    const status = api.accountStatus()
    await late.arrived
    // After eight seconds the status stops waiting and answers with the kind it remembers.
    await vi.advanceTimersByTimeAsync(8000)
    expect(await status).toMatchObject({ kind: 'author' })
    late.letGo()
    // The answer came too late for its own status but is stored all the same, so a later one shows
    // it without asking.
    await expect.poll(() => api.accountStatus(false)).toMatchObject({ kind: 'editor' })

    // Holds the first of two questions, so that the second is asked and answered before it.
    const older = backend.hold('profiles')
    const overtaken = api.accountStatus()
    await older.arrived
    backend.profileOf(ADA).kind = 'publisher'
    await api.accountStatus()
    // Let go last, the older question must not overwrite what the newer one stored.
    older.letGo()
    await overtaken
    expect((await host.settings.get()).accountKind).toBe('publisher')
  })

  test('answers for one account never land in the next', async () => {
    const { api, host, backend, signIn } = await onlineHost()
    await signIn(ADA)
    backend.profileOf(ADA).kind = 'publisher'
    // True for Ada alone, so an owner flag on Bo's status could only have leaked from hers.
    backend.procedures.is_house = { run: (_, user) => user?.email === ADA }
    const held = [backend.hold('profiles'), backend.hold('is_house')]
    const stale = api.accountStatus()
    // Both questions about Ada must have been sent before she signs out, or nothing would be left
    // to arrive late.
    await Promise.all(held.map(({ arrived }) => arrived))

    const epoch = host.account.accountEpoch()
    await api.accountSignOut()
    const status = await signIn(BO)
    // Ada's answers arrive only now, when Bo is already signed in.
    for (const { letGo } of held) letGo()

    expect(await stale).not.toHaveProperty('owner')
    // Signing out and signing in must each move the epoch on, so it has grown by two at least.
    expect(host.account.accountEpoch()).toBeGreaterThan(epoch + 1)
    expect(await api.accountStatus(false)).toEqual(status)
    expect(status).toEqual({ on: true, signedIn: true, email: BO, id: backend.auth.user(BO).id, kind: 'author' })
  })
})

describe('signing out', () => {
  test('ends this session only, and from then on no request carries its tokens', async () => {
    // Both hosts share this backend but not a home, which gives Ada two separate sessions.
    const backend = new StubBackend()
    await (await onlineHost({ backend })).signIn(ADA)
    const { api, dataFolder, signIn } = await onlineHost({ backend })
    await signIn(ADA)

    expect(await api.accountSignOut()).toEqual(NOBODY_SIGNED_IN)
    // In order of sign-in: the first host's session lives on, and only the one signed out here has
    // ended.
    expect(backend.auth.sessions.map(({ ended }) => ended)).toEqual([false, true])
    expect(backend.calls('logout')[0]?.headers.get('X-Folvane-Version')).toBe('penmark/1.2.3')
    expect(existsSync(join(dataFolder, 'account.session'))).toBe(false)

    // Emptied, so that what follows counts only requests made after the sign-out.
    backend.log.length = 0
    await Promise.all([api.productNews(), api.appSwitches(true), api.printSpecs(true), api.accountStatus()])
    // A name saved while nobody is signed in must not be sent either; no profile request appears
    // in the list below.
    await api.setProfile({ name: 'Nobody', email: '', company: '', role: '' })
    // Sorted, since requests made side by side arrive in no fixed order.
    expect(backend.log.map(({ path, token }) => [path, token]).sort()).toEqual([
      ['/rest/v1/app_switches', undefined],
      ['/rest/v1/print_specs', undefined],
      ['/rest/v1/product_news', undefined],
    ])
  })

  test('takes effect at once and ends in six seconds when the backend hangs', async () => {
    fastForwardTimers()
    const { api, backend, dataFolder, signIn } = await onlineHost()
    await signIn(ADA)
    const logout = backend.hold('logout')
    // The status is asked while the sign-out hangs, and must already answer for nobody.
    const [signingOut, status] = [api.accountSignOut(), api.accountStatus()]
    await logout.arrived
    // The file is gone although the backend has not answered yet, so a crash now would not bring
    // the session back.
    expect(existsSync(join(dataFolder, 'account.session'))).toBe(false)
    await vi.advanceTimersByTimeAsync(6000)
    expect([await signingOut, await status]).toEqual([NOBODY_SIGNED_IN, NOBODY_SIGNED_IN])
  })

  test('a refresh that was being retried is not sent once the network is back', async () => {
    fastForwardTimers()
    const { api, backend, signIn } = await onlineHost()
    await signIn(ADA)
    vi.setSystemTime(Date.now() + 2 * HOUR)
    backend.offline = true
    void api.productNews()
    // Waits for the first failed try, so that the sign-out falls among the retries.
    await vi.waitUntil(() => backend.calls('token').length)
    let signedOut = false
    void api.accountSignOut().then(() => (signedOut = true))
    // Moves the clock in small steps until the sign-out is through, so that little time passes
    // beyond it.
    while (!signedOut) await vi.advanceTimersByTimeAsync(100)

    backend.offline = false
    backend.log.length = 0
    // Long enough for a retry that was still planned to show itself.
    await vi.advanceTimersByTimeAsync(40_000)
    expect(await api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
    // Neither a request with a token nor one to the sign-in service may turn up.
    expect(backend.log.filter(({ path, token }) => token || path.startsWith('/auth'))).toEqual([])
  })

  test('a refresh that fails late touches neither the next session nor its settings', async () => {
    fastForwardTimers()
    const { api, host, backend, signIn } = await onlineHost()
    await signIn(ADA)
    // Makes the held refresh end in a refusal, the answer that would normally sign the author out.
    backend.auth.sessions[0]!.ended = true
    vi.setSystemTime(Date.now() + 2 * HOUR)
    const refresh = backend.hold('token')
    const stale = api.accountStatus()
    await refresh.arrived
    // The refresh still hangs while Ada leaves and Bo signs in, so its failure falls into his
    // session.
    await api.accountSignOut()
    backend.profileOf(BO).kind = 'editor'
    const status = await signIn(BO)

    // Watched only from here, as the sign-out and sign-in above change the settings themselves.
    const useSettingsOf = vi.spyOn(host.settings, 'useSettingsOf')
    refresh.letGo()
    expect(await stale).not.toHaveProperty('id')
    // The late failure must not move the settings away from Bo's.
    expect(useSettingsOf).not.toHaveBeenCalled()
    expect(await api.accountStatus()).toEqual(status)
  })

  test('removes the session of an earlier run even when nothing can be encrypted now', async () => {
    const { backend, home, signIn } = await onlineHost()
    await signIn(ADA)
    // This host cannot encrypt, yet its sign-out has to remove the file that the earlier run left.
    await (await onlineHost({ home, backend, shell: shellWithoutSecrets() })).api.accountSignOut()
    // A third host with a working secret store would find the session again if the file were still
    // there.
    expect(await (await onlineHost({ home, backend })).api.accountStatus()).toEqual(NOBODY_SIGNED_IN)
  })
})
