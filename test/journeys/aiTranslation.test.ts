/*
 * Lets an AI client and an author work on the same translation at once. The window makes the
 * translated book, then a connector process is started on the same data folder and fills the pages
 * through its tools while the keyboard types into the first one. The files at the end must hold
 * the work of both. The first page has to be translated before the typing starts, because the
 * author needs a quote to type in.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { CONNECTOR_SCRIPT, connectClient } from '../support/connector'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

const NUMBERS = ['01', '02', '03', '04', '05', '06', '07', '08']
/**
 * 203 characters, which at 15 ms each take about three seconds to type, long enough for the tool
 * calls to fall in between.
 */
const TYPED = 'Mine stays mine. '.repeat(12).trim()

test('an AI app fills a Hebrew translation while the author types in it, and nothing of either is lost', async () => {
  const pages = NUMBERS.map((number) => [
    `Chapters/${number} Rain.md`,
    `# Rain\n\nIt *rained* ${number}.\n\n> Again.\n\n{{title}}\n`,
  ])
  const book = await tempBook(Object.fromEntries(pages), { meta: { title: 'Rain' } })
  const app = await launchApp({ book: book.root })
  const { page } = app
  const text = page.getByLabel('Page text', { exact: true })
  await text.getByText('Again.').waitFor()
  await app.chooseMenu('File', 'Make a Translation…')
  await page.getByLabel('Translate into').selectOption('he')
  await page.getByRole('button', { name: 'Make the Translation' }).click()
  await page.getByText('This page is not translated yet').waitFor()

  const env = { FOLVANE_DATA_DIR: app.dataFolder }
  const client = await connectClient({ command: process.execPath, args: [CONNECTOR_SCRIPT], env })
  const folder = join(book.root, '..', 'Rain (עברית)')
  // Adds the book to every call and turns an error result into a rejection, so that a refused call
  // stops the test instead of being parsed as an answer.
  async function call(name: string, args = {}): Promise<string> {
    const { content, isError } = await client.callTool({ name, arguments: { book: folder, ...args } })
    const text = content.map((part) => (part.type === 'text' ? part.text : '')).join('')
    return isError ? Promise.reject(new Error(text)) : text
  }
  const status = async () => JSON.parse(await call('translation_status'))

  async function translate(page: string): Promise<void> {
    const { lines } = JSON.parse(await call('read_translation_page', { page })) as { lines: { text: string }[] }
    // Replaces only runs of Latin letters, so digits and Markdown marks stay: “It *rained* 01.”
    // becomes “גשם *גשם* 01.”. The other fields of a line go back as they were read.
    const translated = lines.map((line) => ({ ...line, text: line.text.replace(/[a-z]+/gi, 'גשם') }))
    await call('write_translation_page', { page, lines: translated })
  }

  async function fillTheRest(): Promise<void> {
    await call('suggest_book_details', { fields: { title: 'גשם' } })
    // Skips what is done already, so the page in which the author is typing is not written a
    // second time.
    for (const { page, state } of (await status()).pages) if (state !== 'done') await translate(page)
    // Without the author's own page, if her window has named it after its new heading by now.
    const pageNames: { page: string }[] = (await status()).pageNames
    await call('name_translation_pages', { names: pageNames.map(({ page }) => ({ page, name: 'גשם' })) })
  }

  // The connector may not know the new book yet. catch turns that error into a string, which does
  // not match, and the poll goes on.
  await expect.poll(() => status().catch(String)).toMatchObject({ left: NUMBERS.length })
  await translate('01 Rain')
  await page.getByText('This page is not translated yet').waitFor({ state: 'detached' })
  await text.locator('blockquote', { hasText: 'גשם' }).click()
  // Both must run together: one after the other, neither could overwrite the other's work.
  await Promise.all([app.frame.keyboard.type(TYPED, { delay: 15 }), fillTheRest()])

  await page.getByText('Translation: גשם').waitFor()
  const read = (number: string) => readFileSync(join(folder, 'Chapters', `${number} גשם.md`), 'utf8')
  await expect.poll(() => read('01')).toContain(TYPED)
  // Stops after the quote mark, because in page 01 the quote also holds the author's words. The
  // number shows that no page received the text of another.
  for (const number of NUMBERS) expect(read(number)).toContain(`# גשם\n\nגשם *גשם* ${number}.\n\n> `)
  // A page that was saved again under its old name after the renaming would make a ninth file.
  expect(readdirSync(join(folder, 'Chapters'))).toHaveLength(NUMBERS.length)
  expect(await status()).toMatchObject({ left: 0, details: {} })
  await page.getByLabel('Original page text').getByText('Again.').waitFor()
  expect(await page.locator('.book-field').allInnerTexts()).toEqual(['Rain', 'גשם'])
})
