import { expect, test, vi } from 'vitest'
import { UnsavedWork } from './unsavedWork'

test('the window is dirty while any editor is', () => {
  const setDirty = vi.fn()
  const work = new UnsavedWork({ setDirty })
  work.markUnsaved('page', true)
  work.markUnsaved('cover', true)
  work.markUnsaved('page', false)
  work.markUnsaved('cover', false)
  expect(setDirty.mock.calls.flat()).toEqual([true, true, true, false])
})

test('a flush that was replaced does not take its successor along, and a failure is told', async () => {
  const work = new UnsavedWork({ setDirty() {} })
  const own = vi.fn()
  work.registerFlush('page', own)
  const unregisterOld = work.registerFlush('cover', async () => {})
  work.registerFlush('cover', () => Promise.reject(new Error('The cover could not be saved.')))
  unregisterOld()
  expect(await work.flushOthers('page')).toEqual({ ok: false, error: 'The cover could not be saved.' })
  expect(own).not.toHaveBeenCalled()
})
