/*
 * Publishes books through the running app and checks the files that come out, as a PDF for print
 * and an EPUB for Kindle. `open` is the common start: it writes a book to a temporary folder,
 * launches the app on it and returns a way to find the published file. The tests then cover the
 * completeness of the text, the print proof, wide tables in the Kindle proof, work by keyboard
 * alone, and a missing picture.
 */
import { chmodSync, existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { escapeHtml } from '../../src/shared/escapeHtml'
import { KDP_BOOKSHELF } from '../../src/shared/shell/site'
import { makeKindle, makePdf, onlyFile, publishOutcome } from '../support/bookSteps'
import { launchApp } from '../support/launchApp'
import { epubFaults, readEpub } from '../support/readEpub'
import { readPdf } from '../support/readPdf'
import { richBook } from '../support/richBook'
import { type FileTree, tempFolder, writeFiles } from '../support/tempFolder'

/**
 * Picks out marker words such as w12x, which can be counted however the text around them is set.
 * The result is null when there are none.
 */
const numberedWords = (text: string) => text.match(/w\d+x/g)

/**
 * The book is opened through the saved settings, as the last folder of the local account, so no
 * dialog is needed. `published` looks for its file when called, so call it after publishing.
 */
async function open(files: FileTree, edition = 'author', env = {}) {
  const book = tempFolder(files)
  const app = await launchApp({ env, settings: { accounts: { local: { lastFolder: book, edition } } } })
  await app.page.locator('.app:not([inert]) .paper .ProseMirror').waitFor()
  return { app, book, published: (extension: string) => onlyFile(join(book, 'Publish'), extension) }
}

// The third row sets the language to Hebrew, which is written from right to left.
test.each([
  ['markdown', 'en'],
  ['classic', 'en'],
  ['markdown', 'he'],
] as const)(
  'every word of a %s book in "%s" comes out once, in print and in a valid e-book',
  async (format, language) => {
    const { files, words, titles } = richBook(format, { meta: { language } })
    const { app, published } = await open(files)

    // The `s` flag lets the dots run across lines, since the message has several.
    expect(await makePdf(app)).toMatch(
      /Paperback interior created.*\d+ pages; spine.*“Dedication” has only its sample/s,
    )
    // A workbook sets its tables' heads in spaced capitals.
    const printed = (await readPdf(published('.pdf'))).map(({ body }) => body.replace(/\s/g, '').toLowerCase()).join()
    // Both sides are sorted, so the order on the printed page does not matter, but a lost or
    // doubled word still makes the lists differ.
    expect(numberedWords(printed)?.sort()).toEqual(words.toSorted())
    expect(printed).not.toContain('secret')

    expect(await makeKindle(app)).toMatch(/Kindle file created.*“Blank” is a blank page/s)
    expect(await epubFaults(published('.epub'))).toEqual([])
    const epub = await readEpub(published('.epub'))
    const text = Object.values(epub).join('\n')
    // Unlike the PDF, the e-book must also keep the words in order. Alt texts are removed first,
    // because a marker inside one would be counted as a second copy.
    expect(numberedWords(text.replace(/ alt="[^"]*"/g, ''))).toEqual(words)
    expect(text).not.toContain('secret')

    // Pages were left out before and between these, and every link must still lead to the page that it names.
    const links = [...epub['text/ch004.xhtml']!.matchAll(/<a href="(.+?)">(.+?)<\/a>/g)]
    // The links are cut from raw XHTML, where a title's special characters are escaped, so the
    // expected titles are escaped as well.
    expect(links.map(([, , title]) => title)).toEqual(titles.map(escapeHtml))
    for (const [, href, title] of links) expect(epub[`text/${href}`]).toContain(`<title>${title}</title>`)
  },
)

test('the proof shows what was just typed, follows the book’s settings, and publishes from its own button', async () => {
  const { app, book, published } = await open({ 'Tides.md': '# Tides\n\nThe water came in.\n' }, 'editor')
  await app.page.getByText('The water came in.').click()
  // The click lands somewhere inside the sentence; End moves the caret behind it before typing.
  await app.frame.keyboard.press('End')
  await app.frame.keyboard.type(' Nobody minded.')
  await app.chooseMenu('File', 'Proof Book (Print)')
  const proof = await app.window('proof')
  await proof.page.getByText(/3 pages · 6 × 9 in/).waitFor()

  // The settings are changed on disk while the proof is open, and the proof has to take up the new
  // size without being reopened.
  writeFiles(book, { 'book.json': JSON.stringify({ pageSetup: { size: 'novel5x8' } }) })
  await proof.page.getByText(/3 pages · 5 × 8 in/).waitFor()

  await proof.closing(() => proof.page.getByRole('button', { name: 'Publish' }).click())
  expect(await publishOutcome(app)).toContain('so the copyright page went out without one')
  const pages = await readPdf(published('.pdf'))
  // 5 × 8 inches at 72 points to the inch is 360 × 576. The body includes the sentence typed into
  // the editor.
  expect(pages[2]).toMatchObject({ size: [360, 576], body: 'Tides\nThe water came in. Nobody minded.' })
})

test('in the Kindle proof, only a table with wide words has them broken, not to reach into the next page', async () => {
  // Nine columns of one long word cannot fit beside each other unless the word is broken.
  const row = `|${' Responsibilities |'.repeat(9)}`
  const long = `| 1826 | ${'The water came in. '.repeat(9)}|\n`
  // The second line turns each heading into dashes to make the divider row. The other table has
  // two columns, a short year and a long text, over twenty rows.
  const tables = `${row}\n${row.replace(/ \w+ /g, '---')}\n\n${long}|---|---|\n${long.repeat(20)}`
  const { app } = await open({ 'Tides.md': `# Tides\n\n${tables}` })
  await app.chooseMenu('File', 'Kindle eBook Preview')
  await app.page.locator('.kindle-proof').getByRole('button', { name: 'Next page' }).last().click()
  const [wide, tall] = await app.page.locator('.kindle-proof .text table').all()
  // Zero means the table is exactly as wide as its column, so nothing reaches into the next page.
  expect(await wide!.evaluate((table: HTMLElement) => table.offsetWidth - table.parentElement!.clientWidth)).toBe(0)
  const year = tall!.locator('td p').first()
  // A height under 25 pixels is a single line; a year broken in two would stand taller.
  expect(await year.evaluate((year: HTMLElement) => year.offsetHeight)).toBeLessThan(25)
})

test.runIf(process.platform === 'linux')(
  'by keyboard: the file is made, the store opens, and typing goes on where it was',
  async () => {
    const bin = tempFolder({ 'xdg-open': '#!/bin/sh\necho "$1" > "$HOME/opened"\n' })
    chmodSync(join(bin, 'xdg-open'), 0o755)
    // The folder goes first in PATH, so its command is found before the system's own.
    const { app } = await open({ 'Tides.md': 'The water came in.' }, 'author', { PATH: `${bin}:${process.env.PATH}` })
    const { page, frame } = app
    const pressAll = async (...keys: string[]) => {
      for (const key of keys) await frame.keyboard.press(key)
    }
    await page.getByText('The water came in.').click()
    await pressAll('End')
    await app.chooseMenu('File', 'Publish…')
    await page.getByRole('dialog').waitFor()
    await pressAll('Tab', 'ArrowDown', 'Shift+Tab', 'Enter')
    await page.getByRole('dialog', { name: 'Kindle file created' }).waitFor()
    await pressAll('Shift+Tab', 'Enter')
    // The file is written by another process, so it may not exist at the first look; the poll
    // tries again.
    await expect.poll(() => readFileSync(join(app.home, 'opened'), 'utf8').trim()).toBe(KDP_BOOKSHELF)
    await pressAll('Tab', 'Enter')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    // There is no click before this. The words land in the right place only if closing the dialog
    // gives the caret back to the text.
    await frame.keyboard.type(' Again.')
    await page.getByText('The water came in. Again.').waitFor()
  },
)

test('a missing picture stops the PDF and leaves no file; the e-book goes out with a warning', async () => {
  const { app, book } = await open(richBook('markdown').files)
  rmSync(join(book, 'Illustrations/map.png'))
  expect(await makePdf(app)).toMatch(/Could not create the file: PICTURES MISSING:.*map\.png/)
  // The PDF must fail before even the Publish folder is made.
  expect(existsSync(join(book, 'Publish'))).toBe(false)
  expect(await makeKindle(app)).toContain('Picture not found: Illustrations/map.png')
})
