/*
 * Imports a set of sample drafts through the New Book steps, one test for each, and leaves
 * screenshots, the PDF and the finished book in an output folder to be looked at. It makes no
 * assertions, so a test fails only when a step throws or times out.
 */
import { cpSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import { makePdf } from '../support/bookSteps'
import { launchApp } from '../support/launchApp'

const A = process.env.SRC ?? '/work/shared/samples/authors'
/**
 * The file or folder, the book type to choose, and a title. An empty title leaves the field as the
 * import filled it.
 */
const BOOKS = [
  ['cookbook notes', 'Nonfiction', 'Kitchen'],
  ['first-novel.docx', 'Fiction (novel)', ''],
  ['poems.docx', 'Poetry', ''],
  ['history.docx', 'Nonfiction', ''],
  ['picture book', 'Children’s', 'Pictures'],
  ['diary', 'Memoir', 'Diary'],
] as const
for (const [file, type, title] of BOOKS)
  test(file, async () => {
    const out = `/tmp/in/out/${file}`
    mkdirSync(out, { recursive: true })
    const app = await launchApp()
    await app.resize(1500, 1000)
    const button = (name: string | RegExp) => app.page.getByRole('button', { name })
    await button('New Book…').press('Enter')
    await button(/I have a draft/).press('Enter')
    await button('Choose Folder or Files…').click()
    await app.answerFileDialog(join(A, file))
    // A timeout is swallowed here so that the screenshot is still taken and shows where the import
    // stands.
    await app.page.getByText('New Book: Import').waitFor({ timeout: 60_000 }).catch(() => {})
    await app.screenshot(join(out, 'draft.png'))
    await app.page.getByRole('radio', { name: type, exact: true }).click()
    if (title) await app.page.getByLabel('Book title').fill(title)
    await button('Next').click()
    await button('Create Book').click()
    await app.page.locator('.app:not([inert]) .paper .ProseMirror').waitFor({ timeout: 60_000 })
    await app.screenshot(join(out, 'book.png'))
    console.log(file, await makePdf(app))
    // The book is created in the Documents folder of the app's own home, so it is copied out from
    // there.
    const documents = join(app.home, 'Documents')
    cpSync(documents, join(out, 'book'), { recursive: true })
    console.log(readdirSync(documents))
  }, 300_000)
