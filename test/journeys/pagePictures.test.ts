/*
 * Opens small books in the app and checks what becomes of their pictures: which are shown, which
 * get a message instead, how they stand on the page, and how a photo is edited into copies. The
 * tests tell pictures apart by their natural width, so the shared helper gives the two pictures of
 * a book widths that differ by one pixel. Pictures load after the page has appeared, so the widths
 * are polled. Tests that change the page read its Markdown file back from disk.
 */
import { readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const picture = (width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="80"><rect width="100%" height="80" fill="teal"/></svg>`

/** A PNG of one pixel, which may be followed by anything. */
const DOT = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

/**
 * Returns the folder of a book with a single chapter. With a width of 200, the bay beside the
 * chapter is 200 wide and the quay in Plates 201, so a width tells from which folder a picture
 * came.
 */
function bookWith(format: string, page: string, pictureWidth: number): string {
  return tempFolder({
    'book.json': JSON.stringify({ version: 1, format, folders: { chapters: 'Chapters', illustrations: 'Plates' } }),
    'Chapters/Tide.md': page,
    'Chapters/images/the bay.svg': picture(pictureWidth),
    'Plates/the quay.svg': picture(pictureWidth + 1),
  })
}

/**
 * An image that has not loaded, or can't be, has a natural width of 0, so a polled list only
 * settles once the pictures are decoded. The widths come in the order of the page.
 */
function pictureWidths(app: App): Promise<number[]> {
  const pictures = app.page.locator('.ProseMirror img[src]')
  return pictures.evaluateAll((all: HTMLImageElement[]) => all.map((each) => each.naturalWidth))
}

test('a classic page shows its illustrations and tables, and names a picture that is missing', async () => {
  // The // in the caption has to come out as a line break, and the <b> that is never closed as
  // plain text in its cell.
  const page = `<!-- ILLUS: the quay.svg | The quay // at dawn | w=50 -->
<!-- ILLUS: gone.png -->
| Boat | Crew |
|---|---|
| *Tern* | <b>4 |
Low water.
`
  const app = await launchApp({ book: bookWith('classic', page, 200) })
  await app.page.getByText('Picture not found: Plates/gone.png').waitFor()
  await expect.poll(() => pictureWidths(app)).toEqual([201])
  expect(await app.page.locator('figcaption').innerText()).toBe('The quay\nat dawn')
  expect(await app.page.getByRole('cell').allInnerTexts()).toEqual(['Tern', '<b>4'])
})

test('a Markdown page shows its own book’s pictures as they are now, also after a book with the same page', async () => {
  const page = '![](images/the%20bay.svg)\n\n<!-- ILLUS: the quay.svg -->\n\nLow water.\n'
  const app = await launchApp({ book: bookWith('markdown', page, 200) })
  await expect.poll(() => pictureWidths(app)).toEqual([200, 201])
  await app.frame.keyboard.press('Control+o')
  // The second book has the same file names and page text as the first, so a picture kept from the
  // first would still be 200 wide and not 300.
  const next = bookWith('markdown', page, 300)
  await app.answerFileDialog(next)
  await expect.poll(() => pictureWidths(app)).toEqual([300, 301])
  // The file is overwritten while its page is open. The bay must go from 300 to 400 without any
  // key or click in the app, and the quay must stay as it is.
  writeFileSync(join(next, 'Chapters/images/the bay.svg'), picture(400))
  await expect.poll(() => pictureWidths(app)).toEqual([400, 301])
})

test('a picture of 80 MB, which a draft may bring, is shown, and a larger one is not called missing', async () => {
  const book = bookWith('markdown', '<!-- ILLUS: map.png -->\n\n<!-- ILLUS: wall.png -->\n\n![](wall.png)\n', 200)
  // 80 << 20 is 83,886,080 bytes and 1e8 is 100,000,000, so the limit that this test pins down
  // lies between the two.
  for (const [file, size] of Object.entries({ 'Plates/map': 80 << 20, 'Plates/wall': 1e8, 'Chapters/wall': 1e8 })) {
    writeFileSync(join(book, `${file}.png`), Buffer.from(DOT, 'base64'))
    // Here truncateSync makes the file longer: zero bytes follow the complete PNG, which still
    // decodes to its one pixel.
    truncateSync(join(book, `${file}.png`), size)
  }
  const app = await launchApp({ book })
  await app.page.getByText('Picture too large: Plates/wall.png').waitFor()
  await app.page.getByAltText('Picture too large: Chapters/wall.png').waitFor()
  // The 1 is the map. The 0 is the Markdown picture, which keeps an image element with the message
  // as its alt text. The wall of the ILLUS line adds no width, as a message stands in its place.
  await expect.poll(() => pictureWidths(app), { timeout: 30_000 }).toEqual([1, 0])
})

test('a picture on its own line and a scene break stand in the middle, as they print', async () => {
  const page =
    'Ebb.\n\n![](images/the%20bay.svg)\n\nSlack.\n\n<p style="text-align: center"><b>* * *</b></p>\n\nFlood.\n'
  const app = await launchApp({ book: bookWith('markdown', page, 200) })
  await expect.poll(() => pictureWidths(app)).toEqual([200])
  async function middleOf(selector: string): Promise<number> {
    const { x, width } = (await app.page.locator(selector).boundingBox())!
    return x + width / 2
  }
  // With 0 digits, the two middles may lie less than half a pixel apart.
  for (const centred of ['img[src]', 'strong'])
    expect(await middleOf(`.ProseMirror ${centred}`)).toBeCloseTo(await middleOf('.ProseMirror'), 0)
})

test('a photo that is dropped onto the page is not taken in silence', async () => {
  const app = await launchApp({ book: bookWith('markdown', 'Ebb.\n', 200) })
  // A DataTransfer can't be sent over from Node, so it is made inside the page and passed on to
  // the drop event by its handle.
  const dataTransfer = await app.page.evaluateHandle(() => {
    const data = new DataTransfer()
    data.items.add(new File(['photo'], 'bay.jpg', { type: 'image/jpeg' }))
    return data
  })
  const { x, y } = (await app.page.getByText('Ebb.').boundingBox())!
  await app.page.locator('.ProseMirror').dispatchEvent('drop', { dataTransfer, clientX: x + 5, clientY: y + 5 })
  await app.page.getByText('A picture can’t be dropped onto the page.').waitFor()
})

test('picking a picture, which opens the right pane, does not move the page down', async () => {
  const app = await launchApp({ book: bookWith('markdown', 'Ebb.\n\n![](images/the%20bay.svg)\n', 200) })
  await app.resize(1360, 800)
  const toolbar = app.page.getByRole('toolbar')
  const { height } = (await toolbar.boundingBox())!
  await app.page.locator('.ProseMirror img[src]').click()
  // This radio button shows that the pane has opened. Without the wait, the height could be
  // measured before anything had changed, and the test would prove nothing.
  await app.page.getByRole('radio', { name: 'Centered', checked: true }).waitFor()
  await expect.poll(async () => (await toolbar.boundingBox())?.height).toBe(height)
})

test.each([
  ['classic', '\n'],
  ['markdown', '\n\n'],
])('the first key on a %s page that is only a picture leaves the picture', async (format, gap) => {
  const plate = '<!-- ILLUS: the quay.svg -->'
  const book = bookWith(format, `${plate}\n`, 200)
  const app = await launchApp({ book })
  await app.page.locator('.ProseMirror:focus').waitFor()
  await app.frame.keyboard.type('Quay')
  // The typed word must come after the picture's line and leave that line as it was: on the next
  // line in a classic page, after an empty line in a Markdown one.
  await expect.poll(() => readFileSync(join(book, 'Chapters/Tide.md'), 'utf8')).toBe(`${plate}${gap}Quay\n`)
})

/** A WebP of 600 by 400: red at the top left, blue at the top right, and transparent below. */
function drawQuarters(): string {
  // This function and describePicture run inside the page, so they can't use anything from the
  // scope of this module.
  const canvas = Object.assign(document.createElement('canvas'), { width: 600, height: 400 })
  const context = canvas.getContext('2d')!
  for (const [index, fillStyle] of ['red', 'blue'].entries())
    Object.assign(context, { fillStyle }).fillRect(index * 300, 0, 300, 200)
  return canvas.toDataURL('image/webp').split(',')[1]!
}

/** Its size, and its corners' colours row by row, each channel 0 or 1. */
async function describePicture({ src }: HTMLImageElement) {
  // A canvas can only be read back if its picture comes from an origin that allows it, so the
  // picture is loaded again by a path on the page's own origin.
  const picture = Object.assign(new Image(), { src: src.replace('book-asset://', '/book-asset/') })
  await picture.decode()
  const context = new OffscreenCanvas(8, 8).getContext('2d')!
  // Squeezed into 8 by 8 pixels, each corner pixel stands for a broad patch of the picture, and
  // rounding then removes the small shifts that JPEG causes.
  context.drawImage(picture, 0, 0, 8, 8)
  const colorAt = (x: number, y: number) =>
    [...context.getImageData(x, y, 1, 1).data.slice(0, 3)].map((value) => Math.round(value / 255)).join('')
  return [picture.naturalWidth, picture.naturalHeight, colorAt(0, 0), colorAt(7, 0), colorAt(0, 7), colorAt(7, 7)]
}

test('a photo is turned and cropped into a copy, and is edited again from its source', async () => {
  const book = bookWith('markdown', '# Tide\n', 200)
  const app = await launchApp({ book })
  const { page, frame } = app
  const photo = join(tempFolder(), 'bay.webp')
  writeFileSync(photo, Buffer.from(await page.evaluate(drawQuarters), 'base64'))
  await page.locator('.ProseMirror:focus').waitFor()
  await app.chooseMenu('Insert', 'Picture…')
  await app.answerFileDialog(photo)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const shown = page.locator('.ProseMirror img[src]')

  await press('Edit')
  await press('Turn right')
  await page.getByRole('radio', { name: 'Square' }).click()
  await page.getByText('400 × 400 pixels').waitFor()
  expect(await axeFaults(page)).toEqual([])
  await press('Apply')
  await page.getByText('Chapters/images/bay-edited.jpg').waitFor()
  // Turned right, the photo is 400 by 600, with red at the top right, blue below it and the
  // transparent half on the left. The square keeps the middle, so the left corners are white, as a
  // JPEG has no transparency, and the right ones red and blue.
  expect(await shown.evaluate(describePicture)).toEqual([400, 400, '111', '100', '111', '001'])
  expect(await axeFaults(page)).toEqual([])

  // With the pane shut, the first click of the two moves the picture from under the pointer.
  await press('Hide the right sidebar')
  await frame.keyboard.press('End')
  await shown.dblclick({ position: { x: (await shown.boundingBox())!.width - 8, y: 20 }, delay: 60 })
  await page.getByText('400 × 400 pixels').waitFor()
  await page.locator('[data-handle="n"]').hover()
  await frame.mouse.down()
  // The pointer goes to the top edge of the window, so that the photo's own edge stops the crop
  // and not the end of the drag.
  await frame.mouse.move(400, 0, { steps: 4 })
  await frame.mouse.up()
  // The square spans rows 100 to 500 of the turned photo, so pulling its top edge up to row 0
  // gives 500 rows. The copy has only 400, so this size shows that the source is being cropped.
  await page.getByText('400 × 500 pixels').waitFor()
  await press('Apply')
  await expect.poll(() => readFileSync(join(book, 'Chapters/Tide.md'), 'utf8')).toContain('images/bay-edited-2.jpg')
})
