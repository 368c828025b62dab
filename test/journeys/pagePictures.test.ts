import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const picture = (width: number) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="80"><rect width="100%" height="80" fill="teal"/></svg>`

function bookWith(format: string, page: string, pictureWidth: number): string {
  return tempFolder({
    'book.json': JSON.stringify({ version: 1, format, folders: { chapters: 'Chapters', illustrations: 'Plates' } }),
    'Chapters/Tide.md': page,
    'Chapters/images/the bay.svg': picture(pictureWidth),
    'Plates/the quay.svg': picture(pictureWidth + 1),
  })
}

function pictureWidths(app: App): Promise<number[]> {
  const pictures = app.page.locator('.ProseMirror img[src]')
  return pictures.evaluateAll((all: HTMLImageElement[]) => all.map((each) => each.naturalWidth))
}

test('a classic page shows its illustrations and tables, and names a picture that is missing', async () => {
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

test('a Markdown page shows its own book’s pictures, also after a book with the same page', async () => {
  const page = '![](images/the%20bay.svg)\n\n<!-- ILLUS: the quay.svg -->\n\nLow water.\n'
  const app = await launchApp({ book: bookWith('markdown', page, 200) })
  await expect.poll(() => pictureWidths(app)).toEqual([200, 201])
  await app.frame.keyboard.press('Control+o')
  await app.answerFileDialog(bookWith('markdown', page, 300))
  await expect.poll(() => pictureWidths(app)).toEqual([300, 301])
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
  await expect.poll(() => readFileSync(join(book, 'Chapters/Tide.md'), 'utf8')).toBe(`${plate}${gap}Quay\n`)
})
