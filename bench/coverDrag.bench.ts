/*
 * Drags a text box across a crowded cover with a real mouse and times each move until it is
 * painted. The yardstick is a copy of the same box on the same cover, moved by a few lines of its
 * own, so the browser has the same picture to draw on both sides. Each move takes three steps that
 * must keep their order: set up the timer in the page, move the mouse, then collect the time.
 */
import { test } from 'vitest'
import { imageLayer, textLayer } from '../src/shared/cover/layers'
import { COVER_META, coverOf } from '../test/support/covers'
import { launchApp } from '../test/support/launchApp'
import { greyPng } from '../test/support/printedBook'
import { realHiddenPages } from '../test/support/realShell'
import { tempBook } from '../test/support/tempBook'
import { compare } from './ratio'

const MOVES = 40

declare global {
  interface Window {
    painted: Promise<number>
  }
}

/** A box of words over the cover that follows the pointer by itself, and that the designer never hears of. */
function addBareBox(): void {
  // A clone does not take along listeners added by script, so this box answers only to the
  // handlers set below. The new layer name lets `drag` find it.
  const box = document.querySelector('[data-layer="box9"]')!.cloneNode(true) as HTMLElement
  box.dataset.layer = 'bare'
  box.style.top = '8in'
  box.onpointerdown = (press) => {
    // Keeps the press from bubbling up to the board, where it could start a drag of the designer's
    // own.
    press.stopPropagation()
    // With the pointer captured, moves still reach the box when the pointer runs ahead of it.
    box.setPointerCapture(press.pointerId)
    box.onpointermove = ({ clientX }) => (box.style.marginLeft = `${clientX - press.clientX}px`)
    box.onpointerup = () => (box.onpointermove = null)
  }
  document.querySelector('.cover-canvas .board')!.append(box)
}

/** From the next pointer move's own time to the first task after its frame is painted. */
function timeNextMove(): void {
  // The promise is left on the window and not returned, because returning it would make `evaluate`
  // wait for a move that has not been sent yet.
  window.painted = new Promise((resolve) => {
    // The frame callback runs before the paint, so a message posted from it arrives as a task
    // after it. The event's time stamp and `performance.now()` share one clock.
    const afterPaint = ({ timeStamp }: Event) =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => resolve(performance.now() - timeStamp)
        port2.postMessage(0)
      })
    // Listening on the window in the capture phase comes before any handler of the box, and `once`
    // ties each promise to a single move.
    addEventListener('pointermove', afterPaint, { once: true, capture: true })
  })
}

test('dragging a box on a cover', async () => {
  const photo = await realHiddenPages().pictures.toJpeg(greyPng(40, 60), {
    size: { width: 4000, height: 6000 },
    quality: 92,
  })
  // These 19 boxes and the photo make the 20 layers. Odd numbers go on the front, so box9, the one
  // dragged, lies over it.
  const boxes = Array.from({ length: 19 }, (_, index) =>
    textLayer('description', index % 2 ? 'front' : 'back', { id: `box${index}`, y: index / 25, w: 0.5 }),
  )
  const design = coverOf([imageLayer('Cover/photo.jpg', 1.5, 'front', { fill: true }), ...boxes])
  const files = {
    'Chapters/One.md': 'One',
    'Cover/photo.jpg': photo,
    'Cover/cover-design.json': JSON.stringify(design),
  }
  const app = await launchApp({ book: (await tempBook(files, { meta: COVER_META })).root })
  const { page, frame } = app
  await app.resize(1360, 860)
  await page.getByText('Cover', { exact: true }).click()
  // Decoding the photo now keeps that work out of the first moves.
  await page.locator('.cover-canvas img').evaluate((image: HTMLImageElement) => image.decode())
  await page.evaluate(addBareBox)

  /** There and back again. Returns the median of its moves. */
  const drag = (id: string) => async () => {
    const { x, y } = (await page.locator(`[data-layer="${id}"]`).first().boundingBox())!
    await frame.mouse.move(x + 10, y + 5)
    await frame.mouse.down()
    const times: number[] = []
    for (let move = 1; move <= MOVES; move++) {
      await page.evaluate(timeNextMove)
      // The offset climbs from 4 pixels to 80 at move 20 and falls back to 0 at move 40, so each
      // round leaves the box where it found it.
      await frame.mouse.move(x + 10 + 4 * Math.min(move, MOVES - move), y + 5)
      times.push(await page.evaluate(() => window.painted))
    }
    await frame.mouse.up()
    // Of 40 sorted times this takes the 21st, so a few stray slow frames do not decide the result.
    return times.sort((a, b) => a - b)[MOVES / 2]
  }
  await compare(
    'a move of a drag on a cover of 20 layers and a 24-megapixel photo to its paint, against one bare box',
    {
      ours: drag('box9'),
      yardstick: drag('bare'),
      limit: 2,
      rounds: 5,
    },
  )
})
