import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { type TestHostOptions, testHost } from '../../../test/support/testHost'
import { booksAtRest, inBookTurn } from '../../core/book/bookTurn'
import { CLOSE_WAIT_MS } from './closeProtocol'

const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

async function withUnsavedWords(options?: TestHostOptions) {
  const app = await testHost(options)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  app.api.setDirty(true)

  /** The next box stays up until the returned function presses one of its buttons. */
  function holdBox() {
    let press: (button: string) => void
    app.shell.boxAnswers.push(
      new Promise((resolve) => {
        press = resolve
      }),
    )
    return (button: string) => {
      press(button)
      return wait()
    }
  }
  return { ...app, holdBox, flushes: () => app.window.events('flush-and-close').length }
}

describe('closing', () => {
  test('goes through at once when everything is saved', async () => {
    const { api, window, flushes } = await withUnsavedWords()
    expect(window.edited).toBe(true)
    api.setDirty(false)
    window.close()
    expect([window.closed, window.edited, flushes()]).toEqual([true, false, 0])
  })

  test('waits for the page to save', async () => {
    const { api, window, shell, flushes } = await withUnsavedWords()
    window.close()
    await wait(1000)
    expect([window.closed, flushes()]).toEqual([false, 1])
    api.closeReady()
    await wait(CLOSE_WAIT_MS)
    expect([window.closed, shell.boxes]).toEqual([true, []])
  })

  test('asks four seconds after the first try when the page never answers', async () => {
    const { window, shell, flushes } = await withUnsavedWords()
    shell.boxAnswers.push('Close Anyway')
    window.close()
    await wait(3999)
    window.close()
    expect([shell.boxes, flushes()]).toEqual([[], 2])
    await wait(1)
    expect(shell.boxes).toEqual([
      {
        kind: 'warning',
        message: 'Your latest changes could not be saved.',
        detail:
          'The page did not finish saving in time.\n\nKeep the window open to try again (File > Save), or copy your latest writing somewhere safe first.',
        buttons: ['Keep Window Open', 'Close Anyway'],
        defaultButton: 0,
        cancelButton: 0,
      },
    ])
    expect(window.closed).toBe(true)
  })

  test.each([
    ['The disk is full.', 'The disk is full.'],
    [undefined, 'The page could not be saved.'],
  ])('tells the reason %j when saving failed', async (error, reason) => {
    const { api, window, shell } = await withUnsavedWords()
    window.close()
    api.closeReady(false, error)
    await wait(CLOSE_WAIT_MS)
    expect(shell.boxes.map((box) => box.detail?.split('\n')[0])).toEqual([reason])
    expect(window.closed).toBe(false)
  })

  test('takes a late answer while its one box is up', async () => {
    const { api, window, shell, holdBox } = await withUnsavedWords()
    holdBox()
    window.close()
    await wait(CLOSE_WAIT_MS)
    window.close()
    api.closeReady(false)
    await wait(CLOSE_WAIT_MS)
    expect(shell.boxes).toHaveLength(1)
    api.closeReady(true)
    expect(window.closed).toBe(true)
  })

  test('takes no answer once the author has kept the window, until they close it again', async () => {
    const { api, window, shell } = await withUnsavedWords()
    shell.boxAnswers.push('Keep Window Open')
    window.close()
    await wait(CLOSE_WAIT_MS)
    api.closeReady(true)
    api.closeReady(false)
    await wait(CLOSE_WAIT_MS)
    expect([window.closed, shell.boxes.length]).toEqual([false, 1])
    window.close()
    api.closeReady(true)
    expect(window.closed).toBe(true)
  })

  test('is not held by a page that has crashed', async () => {
    const { window } = await withUnsavedWords()
    window.options.onPageGone?.()
    window.close()
    expect(window.closed).toBe(true)
  })
})

describe('while a book is being changed', () => {
  async function withChange() {
    const app = await testHost()
    let finish = () => {}
    const changing = inBookTurn(tempFolder(), () => new Promise<void>((resolve) => (finish = resolve)))
    await Promise.resolve()
    onTestFinished(async () => {
      finish()
      await changing
    })
    return { ...app, finish: () => finish() }
  }

  test('a quit waits, and tells the author why', async () => {
    const { window, shell, finish } = await withChange()
    shell.boxAnswers.push(new Promise(() => {}))
    shell.quit()
    await expect.poll(() => shell.boxes).toMatchObject([{ message: 'Your book is still being changed.' }])
    expect(window.closed).toBe(false)
    finish()
    await expect.poll(() => shell.ended).toBe(true)
  })

  test.each([
    ['Keep Window Open', false],
    ['Close Anyway', true],
  ])('%s decides at once', async (button, closed) => {
    const { window, shell, finish } = await withChange()
    shell.boxAnswers.push(button)
    window.close()
    await expect.poll(() => shell.boxes.length).toBe(1)
    await expect.poll(() => window.closed).toBe(closed)
    finish()
    await booksAtRest()
    expect(window.closed).toBe(closed)
  })
})

describe('reloading', () => {
  test('waits for the page to save', async () => {
    const { api, window, shell, flushes } = await withUnsavedWords()
    shell.chooseMenuItem('Reload')
    expect([window.loads, flushes()]).toEqual([1, 1])
    api.closeReady(true)
    expect(window).toMatchObject({ loads: 2, closed: false, edited: false })
  })

  test.each([
    ['Keep Window Open', 1],
    ['Reload Anyway', 2],
  ])('leaves it to the author when saving failed: %s', async (button, loads) => {
    const { api, window, shell, holdBox } = await withUnsavedWords()
    const press = holdBox()
    shell.chooseMenuItem('Reload')
    api.closeReady(false)
    api.closeReady(true)
    await press(button)
    expect(window).toMatchObject({ loads, closed: false })
  })

  test('gives way to a close', async () => {
    const { api, window, shell } = await withUnsavedWords()
    window.close()
    shell.chooseMenuItem('Reload')
    api.closeReady(true)
    expect(window).toMatchObject({ loads: 1, closed: true })
  })
})

describe('quitting', () => {
  test('goes on when the page has saved', async () => {
    const { api, shell, flushes } = await withUnsavedWords({ platform: 'mac' })
    shell.quit()
    await wait()
    expect([shell.ended, flushes()]).toEqual([false, 1])
    api.closeReady(true)
    expect(shell.ended).toBe(true)
  })

  test('is not held for ever by work that never ends', async () => {
    const { api, host, shell } = await withUnsavedWords()
    api.setDirty(false)
    host.beforeQuit(() => new Promise(() => {}))
    shell.quit()
    await wait(6000)
    expect(shell.ended).toBe(false)
    await wait(1000)
    expect(shell.ended).toBe(true)
  })

  test('is given up with "Keep Window Open", and settles only once', async () => {
    const { api, host, window, shell } = await withUnsavedWords({ platform: 'mac' })
    const settle = vi.fn(() => Promise.reject(new Error('Offline.')))
    host.beforeQuit(settle)
    shell.quit()
    shell.quit()
    await wait(CLOSE_WAIT_MS)
    expect(shell.boxes).toHaveLength(1)
    api.setDirty(false)
    window.close()
    expect(shell.ended).toBe(false)
    shell.quit()
    expect([shell.ended, settle.mock.calls.length]).toEqual([true, 1])
  })
})
