/*
 * Prepares a book with a finished cover and takes the running application through its screens up
 * to a completed order form. `bookToOrder` writes the folder, `openBook` opens it through the file
 * dialog, and `fillOrderForm` goes on from there, so they are called in that order. The form gets
 * its address from a shared sample.
 */
import type { Frame } from 'playwright-core'
import { ALBANY } from './backend/printSchema'
import { COVER_META, startingCover } from './covers'
import type { App } from './launchApp'
import { greyPng, prose } from './printedBook'
import { tempBook } from './tempBook'
import type { FileTree } from './tempFolder'

const BOOK_ID = '7b0c1f52-58d2-4b7e-9a55-0d7b5b2f6c11'

/** With a photo that was made brighter. */
function orderedCover(): string {
  const { layers, ...cover } = startingCover('low', { picture: { file: 'Cover/marsh.png', ratio: 1.5 } })
  // Only image layers change; the others are passed on as they are.
  const brighter = layers.map((layer) => (layer.kind === 'image' ? { ...layer, brightness: 110 } : layer))
  return JSON.stringify({ ...cover, layers: brighter })
}

/** A book with a cover that was last opened at 200 pages. Each chapter has some twelve pages, after its `opening`. */
export function bookToOrder(chapters: number, opening: (chapter: number) => string, files: FileTree) {
  // Turns the HTML paragraphs into Markdown ones, separated by blank lines: 40 of 100 words, so
  // 4000 words a chapter.
  const text = prose(40).replaceAll('<p>', '').replaceAll('</p>', '\n\n')
  const pages = Array.from({ length: chapters }, (_, index) => [
    `Chapters/Chapter ${index + 1}.md`,
    `# Chapter ${index + 1}\n\n${opening(index + 1)}\n\n${text}`,
  ])
  // The given `files` are spread last, so one with the same path replaces the default chapter or
  // cover file.
  return tempBook(
    {
      ...Object.fromEntries(pages),
      'Cover/cover-design.json': orderedCover(),
      'Cover/marsh.png': greyPng(2000, 3000),
      ...files,
    },
    { meta: { ...COVER_META, id: BOOK_ID } },
  )
}

export const press = (page: Frame, name: string) => page.getByRole('button', { name, exact: true }).click()

export async function openBook(app: App, folder: string): Promise<void> {
  await press(app.page, 'Open Book…')
  await app.answerFileDialog(folder)
  // The editor having the focus is the sign that the book is open and can be typed in.
  await app.page.locator('.ProseMirror[contenteditable="true"]:focus').waitFor()
}

/** From the open book to the order's form, filled in. */
export async function fillOrderForm(app: App): Promise<void> {
  await app.chooseMenu('File', 'Publish…')
  await app.page.getByRole('radio', { name: /Printed copies, shipped to you/ }).click()
  await press(app.page, 'Order Book')
  const { name, street1, city, postcode } = ALBANY
  for (const [label, text] of Object.entries({
    Name: name,
    Street: street1,
    City: city,
    ZIP: postcode,
    Phone: '2125550188',
  }))
    await app.page.getByLabel(label, { exact: true }).fill(text)
  await app.page.getByLabel('State').selectOption('New York')
}
