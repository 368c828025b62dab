/*
 * Runs the registry of unsaved work and its autosaves against a fake main process and fake timers.
 * Each test builds its own registry, changes values or registers flushes, moves the clock on, and
 * then compares what was saved with what the main process was told through `setDirty`. The saves
 * are mocks, so a test can make them slow or make them fail.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeApi } from '../../../../test/support/fakeApi'
import { RETRY_MS } from './timer'
import { UnsavedWork } from './unsavedWork'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.clearAllTimers())

/**
 * The async form also lets promises settle between timers, which the queued saves need in order to
 * finish.
 */
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

function registry() {
  const main = fakeApi()
  const work = new UnsavedWork(main.api)
  const save = vi.fn(async (_value: string) => {})
  return {
    work,
    save,
    saved: () => save.mock.calls.map(([value]) => value),
    dirty: () => main.calls('setDirty').flat(),
    details: () => work.autosave<string>('details', '/a', { delay: 500, save }),
  }
}

// Every mark is reported, even when the answer stays the same, hence three times true before the
// false.
test('the window is dirty while any editor is', () => {
  const { work, dirty } = registry()
  work.markUnsaved('page', true)
  work.markUnsaved('cover', true)
  work.markUnsaved('page', false)
  work.markUnsaved('cover', false)
  expect(dirty()).toEqual([true, true, true, false])
})

// The old unregister function compares entries, not keys, so calling it late leaves the newer
// cover flush in place.
test('a flush that was replaced does not take its successor along, and a failure is told', async () => {
  const { work } = registry()
  const own = vi.fn()
  work.registerFlush('page', own)
  const unregisterOld = work.registerFlush('cover', async () => {})
  work.registerFlush('cover', () => Promise.reject(new Error('The cover could not be saved.')))
  unregisterOld()
  expect(await work.flushOthers('page')).toEqual({ ok: false, error: 'The cover could not be saved.' })
  expect(own).not.toHaveBeenCalled()
})

// 'b' at 499 ms restarts the pause, so 'a' is never sent and the save of 'b' begins at 999 ms. 'c'
// arrives while that save runs; the flush queues behind it and sends 'c' at 1099 ms. The window
// stays dirty throughout, so true is reported once.
test('an autosave sends the last value after a pause, and a flush also sends one that came during a save', async () => {
  const { work, details, save, saved, dirty } = registry()
  const slow = () => new Promise<void>((resolve) => setTimeout(resolve, 100))
  save.mockImplementation(slow)
  details().set('a')
  await pass(499)
  details().set('b')
  await pass(500)
  details().set('c')
  const flushed = work.flushOthers('page')
  await pass(100)
  expect([saved(), dirty()]).toEqual([['b', 'c'], [true]])
  await pass(100)
  expect([await flushed, details().pending, dirty()]).toEqual([{ ok: true }, undefined, [true, false]])
})

// A flush without a folder meets the failure of '/a', as does one for '/a' itself, while one for
// '/b' skips it.
test('a failed autosave stays pending for the next screen, holds back only its own book, and is retried', async () => {
  const { work, details, save, dirty } = registry()
  const failed = { ok: false, error: 'The disk is full.' }
  save.mockRejectedValue(new Error(failed.error))
  details().set('a')
  await pass(500)
  expect(details()).toMatchObject({ pending: 'a', error: failed.error })
  const flushes = [undefined, '/a', '/b'].map((folder) => work.flushOthers('page', folder))
  expect(await Promise.all(flushes)).toEqual([failed, failed, { ok: true }])

  save.mockResolvedValue()
  await pass(RETRY_MS)
  expect([details().pending, details().error, dirty()]).toEqual([undefined, null, [true, false]])
})

test('a discarded value is never saved', async () => {
  const { work, details, saved, dirty } = registry()
  details().set('a')
  await details().discard()
  await work.flushOthers('page')
  await pass(RETRY_MS)
  expect([saved(), dirty()]).toEqual([[], [true, false]])
})
