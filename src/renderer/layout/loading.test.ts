/*
 * Checks with fake timers how `loadPictures` waits: the limit of 15 seconds counts from the last
 * arrival, and what has not come by then is reported by file name.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadPictures } from './loading'

test('pictures are waited for as long as they keep coming, and one that stays away is missing', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  document.body.innerHTML = ['a', 'b', 'c', 'never'].map((name) => `<img src="/${name}.png">`).join('')
  const pictures = [...document.images]
  // Stands in for the browser's loading. Each picture is defined twice, first as not complete and
  // then as complete, which fails without `configurable`.
  const become = (picture: HTMLImageElement, complete: boolean) =>
    Object.defineProperties(picture, {
      complete: { value: complete, configurable: true },
      naturalWidth: { value: Number(complete), configurable: true },
    })
  for (const picture of pictures) become(picture, false)

  const missing = loadPictures(document.body, '')
  // The arrivals come at 10, 20 and 30 seconds. The last two are past a fixed limit of 15, so they
  // count only because each arrival restarts the wait.
  for (const picture of pictures.slice(0, 3)) {
    await vi.advanceTimersByTimeAsync(10_000)
    become(picture, true).dispatchEvent(new Event('load'))
  }
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await missing).toEqual(['never.png'])
})

test('a picture that is still loading at the limit is missing, and is not let in later', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const root = document.body
  root.innerHTML = '<img src="book-asset://book/a/slow%20one.png?3">'
  // The width is known but the picture is not complete, so a check of the width alone would let it
  // pass.
  Object.defineProperties(root.firstChild, { complete: { value: false }, naturalWidth: { value: 600 } })
  const missing = loadPictures(root, '')
  vi.advanceTimersByTime(15_000)
  expect(await missing).toEqual(['slow one.png'])
  expect(root.querySelector('[src]')).toBeNull()
})
