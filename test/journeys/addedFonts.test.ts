/*
 * Adds a font through the Manage Fonts dialog and follows it to the open page, the printed PDF and
 * the cover PDF. The font is made on the spot by renaming one that ships with pdfjs-dist, so a
 * fallback from the computer cannot pass for it. A damaged font goes first, to show that its
 * refusal leaves the dialog ready for a good one.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { textLayer } from '../../src/shared/cover/layers'
import { axeFaults } from '../support/axe'
import { COVER_META, coverOf } from '../support/covers'
import { fontBytes, zipOf } from '../support/fontZips'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

/** A real font under a name that no computer has, so that only the added file can supply it. */
function lighthouseSans(): Buffer {
  const path = createRequire(import.meta.url).resolve('pdfjs-dist/standard_fonts/LiberationSans-Regular.ttf')
  // Font files hold their names both in single bytes and in UTF-16, where a zero byte stands
  // between the letters.
  const inUtf16 = (name: string) => [...name].join('\0')
  // Reading as latin1 maps each byte to one character and back, so the binary parts survive. The
  // old and the new name both have ten letters; another length would shift the tables that the
  // file finds by their offsets.
  const renamed = readFileSync(path, 'latin1')
    .replaceAll('Liberation', 'Lighthouse')
    .replaceAll(inUtf16('Liberation'), inUtf16('Lighthouse'))
  return Buffer.from(renamed, 'latin1')
}

test('a font from a zip sets the page, and is embedded in the printed book and its cover', async () => {
  // The cover names the font before it has been added. Georgia stands behind it, so a cover made
  // without the added font would still be made, but would fail the last check.
  const cover = coverOf([textLayer('title', 'front', { font: "'Lighthouse Sans', Georgia, serif" })])
  const book = await tempBook(
    { 'Chapters/Ebb.md': '# Ebb\n\nLow water\n', 'Cover/cover-design.json': JSON.stringify(cover) },
    { meta: COVER_META },
  )
  const app = await launchApp({ book: book.root })
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  await page.locator('.app:not([inert]) .paper .ProseMirror').waitFor()

  await press('More formatting')
  await page.getByLabel('Font', { exact: true }).selectOption('Manage Fonts…')
  await page.getByRole('dialog', { name: 'Manage Fonts' }).waitFor()
  expect(await axeFaults(page)).toEqual([])
  await press('Add Fonts from Google Fonts…')
  const addFont = async (file: Buffer) => {
    await press('Add Font from Zip…')
    await app.answerFileDialog(await zipOf({ 'OFL.txt': 'Free', 'a.ttf': file }))
  }
  await addFont(fontBytes('Hollow Sans'))
  await page.getByText('The font files of Hollow Sans are damaged').waitFor()
  await addFont(lighthouseSans())
  await press('Use for the Book Text')
  await press('OK')

  // The family name alone would be reported even if no file had loaded, hence the status of the
  // font face beside it.
  const onPage = () =>
    page.getByText('Low water').evaluate((text) => ({
      font: getComputedStyle(text).fontFamily.split(',')[0],
      status: [...document.fonts].find(({ family }) => family.includes('Lighthouse'))?.status,
    }))
  await expect.poll(onPage).toEqual({ font: '"Lighthouse Sans"', status: 'loaded' })

  await app.chooseMenu('File', 'Publish…')
  await page.getByRole('radio', { name: /^Paperback/ }).click()
  await press('Create Book PDF')
  // The filter accepts success and failure alike, so a failed run shows its message at once
  // instead of running into a timeout.
  expect(
    await page
      .getByRole('dialog')
      .filter({ hasText: /created|Could not/ })
      .innerText(),
  ).toMatch('created')
  const printed = readdirSync(join(book.root, 'Publish')).find((name) => name.endsWith('.pdf'))!
  const made = await page.evaluate((folder) => api.forBook(folder).coverMake('kdp-paperback'), book.root)
  // A PDF names an embedded subset with six capitals and a plus sign before the font's name, as in
  // ABCDEF+LighthouseSans. A font that was only referred to would lack them.
  for (const pdf of [join(book.root, 'Publish', printed), made!.path])
    expect(/\/FontName \/[A-Z]{6}\+LighthouseSans/.test(readFileSync(pdf, 'latin1')), pdf).toBe(true)
})
