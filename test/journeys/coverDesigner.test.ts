/*
 * Drives the cover designer with real mouse and keyboard input and compares what it saves, then
 * takes finished PDF covers in through both ways of uploading. The helper opens a book with one
 * picture and one title on the front, and returns readers of the saved design, so that most checks
 * poll the file and not the screen. Positions and sizes in that file are shares of the front
 * cover, which is why the drags are given in shares too. The last test starts from a book with no
 * design at all.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { PDFDocument } from '@cantoo/pdf-lib'
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { imageLayer, textLayer } from '../../src/shared/cover/layers'
import { axeFaults } from '../support/axe'
import { COVER_META, coverOf } from '../support/covers'
import { launchApp } from '../support/launchApp'
import { greyPng } from '../support/printedBook'
import { tempBook } from '../support/tempBook'

const FILE = 'Cover/cover-design.json'

async function openDesigner() {
  // The picture's name contains a literal "%25". Decoded once too often it would become "%", and
  // the file would not be found.
  const design = coverOf([
    imageLayer('Cover/100%25.png', 1, 'front', { id: 'picture', x: 0.1, y: 0.6, w: 0.3, h: 0.2 }),
    textLayer('title', 'front', { id: 'title', x: 0.05, y: 0.1, w: 0.4, size: 90, fit: true }),
  ])
  const files = {
    'Chapters/One.md': 'One',
    'Cover/100%25.png': greyPng(40, 40),
    '.kvlettrow/pages.json': '{"pages":200}',
    '../broken.pdf': 'no PDF at all',
    [FILE]: JSON.stringify(design),
  }
  const book = await tempBook(files, { meta: COVER_META })
  const app = await launchApp({ book: book.root })
  await app.resize(1360, 860)
  await app.page.getByText('Cover', { exact: true }).click()
  // The file is read anew on each call, so a poll sees the latest save.
  const layer = (id: string) => JSON.parse(book.read(FILE)).layers.find((layer: { id: string }) => layer.id === id)
  const press = (name: string, role: 'button' | 'tab' = 'button') =>
    app.page.getByRole(role, { name, exact: true }).click()
  return { app, book, layer, press, saved: (id: string) => expect.poll(() => layer(id)) }
}

test('boxes are dragged, sized, turned, nudged and typed in, and the last change outlasts a close', async () => {
  const { app, layer, saved } = await openDesigner()
  const {
    page,
    frame: { mouse, keyboard },
  } = app
  // Two digits allow a difference below 0.005, enough for the rounding of the mouse to whole
  // pixels.
  const near = (value: number) => expect.closeTo(value, 2)
  await saved('title').toMatchObject({ fitted: expect.any(Number) })
  const title = page.locator('[data-layer="title"]').first()
  expect(await title.evaluate((box) => box.scrollWidth <= box.clientWidth)).toBe(true)
  // The title is 0.4 of the front wide, so its width on the screen divided by 0.4 is the width of
  // the front in pixels.
  const panel = (await title.boundingBox())!.width / 0.4

  /** By shares of the front. */
  async function drag(selector: string, right: number, down: number) {
    const { x, y, width, height } = (await page.locator(selector).first().boundingBox())!
    await mouse.move(x + width / 2, y + height / 2)
    await mouse.down()
    // The front is taken as 1.5 times as high as it is wide, so a share of its height is that much
    // more in pixels.
    await mouse.move(x + width / 2 + right * panel, y + height / 2 + down * panel * 1.5, { steps: 5 })
    await mouse.up()
  }

  await drag('[data-layer="title"]', 0.245, 0.2)
  // The drag alone would end at 0.05 + 0.245 = 0.295. The exact 0.3 shows that the box snapped to
  // the middle: 0.3 plus half its width of 0.4 is 0.5.
  await saved('title').toMatchObject({ x: 0.3, y: near(0.3) })
  await keyboard.press('Control+z')
  await saved('title').toMatchObject({ x: 0.05, y: 0.1 })

  await drag('[data-layer="picture"]', 0, 0.05)
  await drag('[data-drag="width"]', 0.2, 0)
  await drag('[data-drag="height"]', 0, 0.1)
  await page.getByRole('slider', { name: 'Turn the picture, in degrees' }).click({ position: { x: 8, y: 14 } })
  // The three drags add up from the starting values: 0.6 + 0.05 down, 0.3 + 0.2 wide and 0.2 + 0.1
  // high.
  await saved('picture').toMatchObject({ y: near(0.65), w: near(0.5), h: near(0.3), rotate: expect.any(Number) })
  expect(
    await page.locator('[data-layer="picture"] img').evaluate((image: HTMLImageElement) => image.naturalWidth),
  ).toBe(40)
  expect(await axeFaults(page)).toEqual([])

  async function dragRow(name: string, target: Locator) {
    const [from, to] = [page.locator('.cover-layers li', { hasText: name }), target]
    const [start, end] = [(await from.boundingBox())!, (await to.boundingBox())!]
    await mouse.move(start.x + 5, start.y + 5)
    await mouse.down()
    // A short first move lets the drag of the row begin before the pointer travels to its target.
    await mouse.move(start.x + 9, start.y + 9, { steps: 3 })
    await mouse.move(end.x + 20, end.y + end.height / 2, { steps: 5 })
    await mouse.up()
  }
  await title.click()
  const words = page.getByLabel('The words in this box')
  // Dropping a row on the text field must leave its words alone, which is checked after the
  // second, proper drop.
  await dragRow('Image box', words)
  await dragRow('Image box', page.locator('.cover-layers li', { hasText: 'Title' }))
  await expect.poll(() => page.locator('.cover-layers li').allInnerTexts()).toEqual(['Image box', 'Title'])
  expect(await words.inputValue()).toBe('Low Tide')

  await title.dblclick()
  // Text composed by an input method cannot be typed with the ordinary keyboard calls, so it is
  // sent through the browser's debugging protocol.
  const inputMethod = await app.frame.context().newCDPSession(page)
  const compose = (text: string) =>
    inputMethod.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
  await compose('しお')
  // Escape during a composition must cancel the composition and not the typing in the box. The
  // letters that follow would otherwise go astray.
  await keyboard.press('Escape')
  await compose('')
  await keyboard.type('ss')
  await keyboard.press('Backspace')
  await app.chooseMenu('Edit', 'Select All')
  await keyboard.type('Low Tides')
  await keyboard.press('Escape')
  // Escape has now left the text, so the arrow moves the box, from 0.1 to 0.11. The window closes
  // straight after, and the file is read without polling, so the change must be on disk by the
  // time the process ends.
  await keyboard.press('Shift+ArrowDown')
  await app.close()
  await app.exited
  expect(layer('title')).toMatchObject({ text: 'Low Tides', y: near(0.11) })
})

test('an exported wrap can be uploaded as the finished cover, and a file that is no PDF cannot', async () => {
  const { app, book, press } = await openDesigner()
  await press('Export for KDP')
  await app.page.getByText('Show the file').waitFor()
  await app.page.locator('[aria-label="Export for KDP"]:focus').waitFor()
  // The export is the one PDF in the folder at this point. The broken file lies beside the book
  // and must not be copied in when it is refused.
  const exported = readdirSync(join(book.root, 'Cover')).find((name) => name.endsWith('.pdf'))!

  await press('Upload', 'tab')
  await press('Upload a whole cover')
  await app.answerFileDialog(join(book.root, '../broken.pdf'))
  await app.page.getByText(/^The PDF could not be read/).waitFor()
  expect(readdirSync(join(book.root, 'Cover'))).not.toContain('broken.pdf')
  await press('Upload a whole cover')
  await app.answerFileDialog(join(book.root, 'Cover', exported))
  const picture = app.page.getByAltText('Your uploaded cover')
  // The width is 0 until the picture has loaded, so it is polled.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(3810)
  expect(book.stored().meta).toMatchObject({ printCoverFor: { pages: 200, paper: 'white' } })
})

test('without a design, a finished PDF is drawn as it is chosen and gives the eBook cover', async () => {
  const pdf = await PDFDocument.create()
  // A PDF point is 1/72 inch, so 918 by 666 is 12.75 by 9.25 inches, and 12.75 times 300 is the
  // 3825 expected below.
  pdf.addPage([918, 666])
  const files = { 'Chapters/One.md': 'One', '../own.pdf': Buffer.from(await pdf.save()), '../broken.pdf': 'no PDF' }
  const book = await tempBook(files, { meta: COVER_META })
  const app = await launchApp({ book: book.root })
  const { page } = app
  await page.getByText('Cover', { exact: true }).click()
  await page.getByText('Upload a Finished Cover File…').click()
  // The broken file goes first, so the good one also shows that a refusal leaves the choice open.
  for (const [file, shows] of [
    ['broken.pdf', /^The PDF could not be read/],
    ['own.pdf', /^own\.pdf$/],
  ] as const) {
    await page.getByText('Choose Printed Cover File…').click()
    await app.answerFileDialog(join(book.root, '..', file))
    await page.getByText(shows).waitFor()
  }
  // The drawn picture is stored beside the PDF, and the refused file has left nothing behind. In a
  // PNG the width is the four bytes from offset 16, after the signature and the header chunk's
  // length and type.
  expect(readdirSync(join(book.root, 'Cover')).sort()).toEqual(['own.pdf', 'own.pdf.png'])
  // 300 dots for each inch of the wrap of 200 cream pages.
  expect(readFileSync(join(book.root, 'Cover/own.pdf.png')).readUInt32BE(16)).toBe(3825)
  // Not from the disk: book.json is written a moment before the open book's record has it.
  const meta = async () => (await page.evaluate(() => api.refreshProject()))?.meta
  await expect.poll(meta).toMatchObject({ printCover: 'Cover/own.pdf' })
  const made = await page.evaluate((folder) => api.forBook(folder).coverMake('kindle'), book.root)
  expect(made?.cover).toMatch(/_ebook_.*\.jpg$/)
})
