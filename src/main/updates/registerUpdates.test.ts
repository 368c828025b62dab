/*
 * Drives the update channels through a bundled test host whose updater is scripted: a test lets it
 * report steps, then looks at the page's state, the log, the settings and what would run after the
 * quit. The helpers build on each other, one waiting until updates are on, the next adding a
 * finished download. What outlasts a run lies in the host's folders, so a second run is made by
 * handing on the first one's `home`.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { bundledHost, STABLE_FEED } from '../../../test/support/bundledHost'
import { testHost } from '../../../test/support/testHost'
import { AFTER_WAKE_MS, FIRST_CHECK_AFTER_MS } from './schedule'

const FOUND = { kind: 'available', version: '2.0.0' } as const
/**
 * What the state holds whenever updates are on and the bundle runs from Applications. The tests
 * spread it and add the phase.
 */
const ON = { can: true, auto: true, from: 'applications' }
/**
 * The wish is kept as `auto: true` even where nothing can update, and the phase stays off.
 */
const CANNOT = { can: false, auto: true, phase: 'off' }

afterEach(() => vi.useRealTimers())

/**
 * The client gets its `onReport` only when it is loaded, so a report sent before updates are on
 * would reach nobody.
 */
async function updating(options?: Parameters<typeof bundledHost>[0]) {
  const app = await bundledHost(options)
  await app.turnedOn()
  return app
}

/**
 * The found version has to come first, since `downloaded` sets only the phase and the percentage.
 */
async function withUpdateReady() {
  const app = await updating()
  app.updater.report(FOUND, { kind: 'downloaded' })
  return app
}

// The first two cases leave `registerUpdates` without an updater, and so without a mover. In the
// third both exist, but the feed belongs to another app.
test.each([
  ['a development build', { build: { packaged: false } }],
  ['a build for Windows', { platform: 'windows' }],
  ['a bundle with the feed of another', { appId: 'app.folvane.typhane' }],
] as const)('%s never loads the client, whatever is asked of it', async (_, options) => {
  const { api, updater } = await bundledHost(options)
  // Matched loosely, because the case that has a mover also tells `from`.
  expect(await api.updatesSetAuto(true)).toMatchObject(CANNOT)
  await api.updatesCheck()
  await api.updatesInstall()
  expect(await api.updatesMove()).toBeNull()
  expect(updater).toMatchObject({ loads: [], moves: 0, afterQuit: undefined })
})

test('a shell without an update client cannot update, and does not ask to be moved', async () => {
  const { api, shell } = await testHost({ platform: 'mac', build: { packaged: true }, appId: 'app.folvane.penmark' })
  expect(await api.updatesSetAuto(true)).toEqual(CANNOT)
  expect(shell.boxes).toEqual([])
})

// The `checking` phase is set only once the client reports it, so of the two checks sent together
// the second is turned away by `asking`. The third comes during the download and is stopped by the
// phase.
test('tells the page each step from a check to a ready update', async () => {
  const { api, updater, window, logged } = await updating()
  expect(updater.loads).toMatchObject([{ feed: STABLE_FEED, headers: { 'x-user-staging-id': 'none' } }])
  // A percentage is rounded down, so 41.9 reaches the page as 41.
  updater.answerCheck = async () => updater.report(FOUND, { kind: 'progress', percent: 41.9 })
  await Promise.all([api.updatesCheck(), api.updatesCheck()])
  await api.updatesCheck()
  updater.report({ kind: 'downloaded' })
  await api.updatesLater()

  expect(updater.checks).toBe(1)
  expect(window.events('updates-state').slice(-5)).toEqual([
    { ...ON, phase: 'checking' },
    { ...ON, phase: 'downloading', version: '2.0.0', percent: 0 },
    { ...ON, phase: 'downloading', version: '2.0.0', percent: 41 },
    { ...ON, phase: 'ready', version: '2.0.0', percent: 100 },
    { ...ON, phase: 'ready', version: '2.0.0', percent: 100, later: true },
  ])
  // The checks that were turned away leave no line, as the reason is logged only after the guard.
  expect(logged()).toEqual([
    `info updating on: ${STABLE_FEED} (app app.folvane.penmark, version 1.2.3)`,
    'info checking (Check for updates)',
    'info ready: 2.0.0',
  ])
})

test('a failed check counts, also in the next run, and the one after a night asleep is made up for', async () => {
  // `setImmediate` and `nextTick` stay real, so files can still be read and written while the
  // clock stands still.
  vi.useFakeTimers({ now: new Date(2026, 2, 10, 9), toFake: ['Date', 'setTimeout', 'setInterval', 'clearTimeout'] })
  // A file cut off in the middle counts as no last check, hence the reason `first start` below.
  const first = await updating({ data: { 'update-check.json': '{"lastCheck":' } })
  first.updater.answerCheck = () => Promise.reject(new Error('offline'))
  vi.advanceTimersByTime(FIRST_CHECK_AFTER_MS)
  await expect.poll(first.logged).toContain('warn check failed: offline')
  expect(first.logged()).toContain('info checking (first start)')
  expect(await first.api.updatesState()).toEqual({ ...ON, phase: 'idle' })
  expect(readFileSync(join(first.dataFolder, 'update-check.json'), 'utf8')).toMatch(/^{"lastCheck":"2026-[^"]+Z"}\n$/)
  // Ends the first run, whose interval would otherwise go on looking beside the second one's.
  vi.clearAllTimers()
  vi.setSystemTime(new Date(2026, 2, 10, 12))

  const second = await updating({ home: first.home })
  // An hour of looks from noon on asks for nothing: the failed check of that morning still counts.
  vi.advanceTimersByTime(3_600_000)
  expect(second.logged()?.at(-1)).toContain('updating on')
  // The clock jumps without firing a timer, much as it does for a process that slept through the
  // night.
  vi.setSystemTime(new Date(2026, 2, 11, 8))
  second.updater.wake()
  vi.advanceTimersByTime(AFTER_WAKE_MS)
  expect(second.logged()?.at(-1)).toBe('info checking (a night went by unchecked)')
  await expect.poll(() => second.updater.checks).toBe(1)
})

test('checks even when the time of the check cannot be kept', async () => {
  // The slash makes `update-check.json` a folder, so no file of that name can be written.
  const { api, updater, logged } = await updating({ data: { 'update-check.json/in-the-way': '' } })
  await api.updatesCheck()
  expect(updater.checks).toBe(1)
  expect(logged()?.at(-1)).toMatch(/^warn could not keep the last check's time: /)
})

// The error puts the phase back to idle and clears version and percentage, so the install that
// follows finds nothing ready and sets nothing to run after the quit.
test('a download that fails, as one with a wrong signature does, is never offered', async () => {
  const { api, updater, logged } = await updating()
  updater.report(FOUND, { kind: 'progress', percent: 100 }, { kind: 'error', failure: new Error('not signed') })
  await api.updatesInstall()
  expect(await api.updatesState()).toEqual({ ...ON, phase: 'idle' })
  expect(logged()?.at(-1)).toBe('error not signed')
  expect(updater.afterQuit).toBeUndefined()
})

test('a ready update stays ready through errors and through turning updates off', async () => {
  const { api, updater } = await withUpdateReady()
  // Once the phase is ready, `tellUnlessReady` drops both of these; the 99 must not replace the
  // 100.
  updater.report({ kind: 'error', failure: 'late' }, { kind: 'progress', percent: 99 })
  expect(await api.updatesSetAuto(false)).toEqual({
    ...ON,
    auto: false,
    phase: 'ready',
    version: '2.0.0',
    percent: 100,
  })
})

test('the choice is kept, and only false turns updates off', async () => {
  const { api, host, updater, window } = await bundledHost({ settings: { updatesOff: true } })
  await expect.poll(api.updatesState).toEqual({ ...ON, auto: false, phase: 'off' })
  expect(updater.loads).toEqual([])

  // Sent past the typed `api`, as a page could send it. Anything but `false` turns updates on.
  expect(await window.transport.request('updates-set-auto', [null])).toEqual({ ...ON, phase: 'idle' })
  expect((await host.settings.get()).updatesOff).toBeUndefined()
  await api.updatesSetAuto(false)
  await api.updatesCheck()
  expect((await host.settings.get()).updatesOff).toBe(true)
  // Turning updates on again uses the client already loaded, so `loads` stays at one.
  await api.updatesSetAuto()
  expect(updater).toMatchObject({ checks: 0, loads: { length: 1 } })
})

// Without the queue, the choice would set the phase to off first, and the start, finishing later,
// would set it to idle and start the schedule.
test('turning updates off while the client is still loading has the last word', async () => {
  let loaded = () => {}
  const loading = new Promise<void>((resolve) => (loaded = resolve))
  const { api } = await bundledHost({ script: (updater) => (updater.loading = loading) })
  // Not awaited yet: the answer waits in the queue for the loading that the next line ends.
  const answer = api.updatesSetAuto(false)
  loaded()
  expect(await answer).toEqual({ ...ON, auto: false, phase: 'off' })
})

test('Restart Now ends the process only after the page has saved', async () => {
  const { api, shell, updater, window } = await withUpdateReady()
  api.setDirty(true)
  await api.updatesInstall()
  await expect.poll(() => window.events('flush-and-close')).toHaveLength(1)
  expect(shell.ended).toBe(false)
  api.closeReady(true)
  await expect.poll(() => shell.ended).toBe(true)
  expect(updater.afterQuit).toBe(updater.executable)
})

test('when the page cannot be saved and the author keeps it open, a later quit does not restart', async () => {
  const { api, shell, updater, window } = await withUpdateReady()
  api.setDirty(true)
  await api.updatesInstall()
  await expect.poll(() => window.events('flush-and-close')).toHaveLength(1)
  // Queued before the failed save is reported, since that report brings up the box.
  shell.boxAnswers.push('Keep Window Open')
  api.closeReady(false, 'The disk is full.')
  // The install had set `afterQuit` to the executable, so `undefined` here means that keeping the
  // window open took it back.
  await expect.poll(() => updater.afterQuit).toBeUndefined()
  expect(window.closed).toBe(false)
  expect(await api.updatesState()).toMatchObject({ phase: 'ready' })
})
