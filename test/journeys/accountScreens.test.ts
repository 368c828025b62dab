import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { DEVELOPMENT_CODE } from '../../src/shared/account/signInCode'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const MARIAN = 'marian@thorne.example'
const PRESS = 'hello@saltmarsh.example'
const PAGE = 'Chapters/One.md'
const FAKE = { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_KIND: 'publisher', MRVA_NEWS_FAKE: '1' }

function makeBook(words: string): string {
  const book = JSON.stringify({ version: 1, format: 'markdown', folders: { chapters: 'Chapters' } })
  return join(tempFolder({ 'Book/book.json': book, [`Book/${PAGE}`]: `${words}\n` }), 'Book')
}

const read = (...path: string[]) => readFileSync(join(...path), 'utf8')
const press = (app: App, name: string) => app.page.getByRole('button', { name, exact: true }).click()
const card = (app: App, name: string) => app.page.getByRole('dialog', { name })
const profileButton = (app: App) => app.page.locator('.sb-profile')

function pageIsUp(app: App, words: string): Promise<void> {
  return app.page.locator('.ProseMirror[contenteditable="true"]:focus', { hasText: words }).waitFor()
}

/** Nothing is clicked: each field must take the focus itself. */
async function signIn(app: App, email: string): Promise<void> {
  for (const [field, text] of [
    ['email', email],
    ['one-time-code', DEVELOPMENT_CODE],
  ]) {
    await app.page.locator(`[autocomplete="${field}"]:focus`).waitFor()
    await app.frame.keyboard.type(`${text}\n`)
  }
  await app.page.getByRole('dialog').waitFor({ state: 'detached' })
}

async function openBook(app: App, book: string, words: string): Promise<void> {
  await press(app, 'Open Book…')
  await app.answerFileDialog(book)
  await pageIsUp(app, words)
}

test('two accounts on one computer each keep their own book, view and name', async () => {
  const [tides, salt] = [makeBook('Low water.'), makeBook('Sea salt.')]
  const app = await launchApp({ env: FAKE })
  const { keyboard } = app.frame
  await signIn(app, MARIAN)
  await openBook(app, tides, 'Low water.')
  await app.chooseMenu('View', 'Next View (Author, Editor, Publisher)')
  await pageIsUp(app, 'Low water.')
  await keyboard.type('Ebb. ')
  await profileButton(app).click()
  await press(app, 'Edit profile')
  await keyboard.type('Marian Thorne\n')
  await card(app, 'Hello, Marian').waitFor()

  await press(app, 'Add Another Account…')
  await card(app, 'Add another account').getByText('Marian Thorne').waitFor()
  expect(read(tides, PAGE)).toBe('Ebb. Low water.\n')
  await signIn(app, PRESS)
  await openBook(app, salt, 'Sea salt.')
  expect(await profileButton(app).innerText()).toContain(`${PRESS}\nPublisher · signed in`)

  await keyboard.type('Dry. ')
  await app.chooseMenu('File', 'Your Profile…')
  await press(app, `Switch to ${MARIAN}`)
  await pageIsUp(app, 'Ebb. Low water.')
  await expect.poll(() => profileButton(app).innerText()).toContain('Marian Thorne\nPublisher · Author view')
  expect(read(salt, PAGE)).toBe('Dry. Sea salt.\n')

  await profileButton(app).click()
  await press(app, 'Sign out')
  await app.page.getByText(PRESS).waitFor({ state: 'detached' })
  await press(app, 'Sign Out')
  await card(app, 'You are signed out').waitFor()
  expect(await app.page.locator('body').textContent()).not.toMatch(/Marian|saltmarsh|Low water/)

  const { accounts } = JSON.parse(read(app.dataFolder, 'settings.json'))
  expect(accounts).toMatchObject({ [MARIAN]: { lastFolder: tides, edition: 'author' }, [PRESS]: { lastFolder: salt } })
  expect(accounts[PRESS].edition).toBeUndefined()
  await signIn(app, PRESS)
  await pageIsUp(app, 'Dry. Sea salt.')
})

test('the news shows as many items as there is room for, and Escape leads back to the page', async () => {
  const app = await launchApp({
    book: makeBook('Low water.'),
    env: { MRVA_NEWS_FAKE: '1', MRVA_NEWS_FAKE_RELEASE: '9.0.0' },
  })
  const shown = () => app.page.getByRole('tabpanel').getByRole('listitem').count()
  await pageIsUp(app, 'Low water.')
  await app.chooseMenu('Help', 'What’s New and Webinars…')
  await expect.poll(shown).toBe(2)
  await app.resize(760, 360)
  await expect.poll(shown).toBe(1)
  await app.resize(1200, 800)
  await expect.poll(shown).toBe(2)
  await app.frame.keyboard.press('Escape')
  await pageIsUp(app, 'Low water.')
})
