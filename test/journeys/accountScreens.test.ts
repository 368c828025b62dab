/*
 * Walks through the account screens as an author would: signing in, switching accounts, signing
 * out and reading the news. Two of the tests run on the fake account service that the environment
 * in FAKE turns on, and one runs against a StubBackend whose log, sessions and codes it can
 * inspect. The helpers wait for focus and not just for visibility, because the tests type with the
 * bare keyboard and the text goes wherever the focus is. What the screens show is then compared
 * with the page files, settings.json and the backend's log.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { DEVELOPMENT_CODE } from '../../src/shared/account/signInCode'
import { onlineApp } from '../support/backend/onlineApp'
import { StubBackend } from '../support/backend/stubBackend'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const MARIAN = 'marian@thorne.example'
const PRESS = 'hello@saltmarsh.example'
const PAGE = 'Chapters/One.md'
const FAKE = { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_KIND: 'publisher', MRVA_NEWS_FAKE: '1' }

/**
 * Gives the path of the book folder itself, which is what the file dialog and lastFolder need. The
 * page ends in a line break, so the later comparisons with the file end in one too.
 */
function makeBook(words: string): string {
  const book = JSON.stringify({ version: 1, format: 'markdown', folders: { chapters: 'Chapters' } })
  return join(tempFolder({ 'Book/book.json': book, [`Book/${PAGE}`]: `${words}\n` }), 'Book')
}

const read = (...path: string[]) => readFileSync(join(...path), 'utf8')
/**
 * The exact match also respects case, which the first test needs to tell “Sign out” from “Sign
 * Out”.
 */
const press = (app: App, name: string) => app.page.getByRole('button', { name, exact: true }).click()
const card = (app: App, name: string) => app.page.getByRole('dialog', { name })
const profileButton = (app: App) => app.page.locator('.sb-profile')

/**
 * Waits for the focus as well as the words, so that a test may type straight after it.
 */
function pageIsUp(app: App, words: string): Promise<void> {
  return app.page.locator('.ProseMirror[contenteditable="true"]:focus', { hasText: words }).waitFor()
}

/** Nothing is clicked: each field must take the focus itself. */
async function signIn(app: App, email: string, backend?: StubBackend): Promise<void> {
  await app.page.locator('[autocomplete="email"]:focus').waitFor()
  // Has to be read before the address is sent, while the checkbox is still on the screen. It
  // decides whether a welcome card will have to be closed further down.
  const withTour = await app.page.getByLabel('Show me around').isChecked()
  await app.frame.keyboard.type(`${email}\n`)
  await app.page.locator('[autocomplete="one-time-code"]:focus').waitFor()
  // The stub makes a code for each address and keeps it in a map, while the fake service takes one
  // fixed code. It can be looked up only now, after the address has been sent.
  await app.frame.keyboard.type(`${backend ? backend.auth.codes.get(email) : DEVELOPMENT_CODE}\n`)
  if (withTour) await card(app, 'Welcome to Folvane').press('Escape')
  // A dialog that is still open would keep the focus from the page, and the next typed words would
  // miss it.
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
  // Changing the view must give the focus back to the start of the page, since the next words are
  // typed without a click and are expected in front of “Low water.”.
  await pageIsUp(app, 'Low water.')
  await keyboard.type('Ebb. ')
  await profileButton(app).click()
  await press(app, 'Edit profile')
  await keyboard.type('Marian Thorne\n')
  await card(app, 'Hello, Marian').waitFor()

  await press(app, 'Add Another Account…')
  await card(app, 'Add another account').getByText('Marian Thorne').waitFor()
  // Read once, without polling: the typed words must already be in the file when the card for the
  // second account is up.
  expect(read(tides, PAGE)).toBe('Ebb. Low water.\n')
  await signIn(app, PRESS)
  await openBook(app, salt, 'Sea salt.')
  expect(await profileButton(app).innerText()).toContain(`${PRESS}\nPublisher · signed in`)

  await keyboard.type('Dry. ')
  await app.chooseMenu('File', 'Your Profile…')
  await press(app, `Switch to ${MARIAN}`)
  await pageIsUp(app, 'Ebb. Low water.')
  // “Author view” comes from the view that this account chose before the switch, and the name from
  // its own profile.
  await expect.poll(() => profileButton(app).innerText()).toContain('Marian Thorne\nPublisher · Author view')
  expect(read(salt, PAGE)).toBe('Dry. Sea salt.\n')

  // The first button takes the other account off the list, which is why its address must vanish.
  // The second ends the account in use and leads to the signed-out card.
  await profileButton(app).click()
  await press(app, 'Sign out')
  await app.page.getByText(PRESS).waitFor({ state: 'detached' })
  await press(app, 'Sign Out')
  await card(app, 'You are signed out').waitFor()
  // textContent also includes text that is hidden by styles, so a screen that is merely covered up
  // would fail here.
  expect(await app.page.locator('body').textContent()).not.toMatch(/Marian|saltmarsh|Low water/)

  const { accounts } = JSON.parse(read(app.dataFolder, 'settings.json'))
  expect(accounts).toMatchObject({ [MARIAN]: { lastFolder: tides, edition: 'author' }, [PRESS]: { lastFolder: salt } })
  // This account never changed its view, so a value here would mean that the other account's
  // choice had spilled over.
  expect(accounts[PRESS].edition).toBeUndefined()
  await signIn(app, PRESS)
  // No file dialog is answered this time: the book comes back from the lastFolder that outlived
  // the sign-out.
  await pageIsUp(app, 'Dry. Sea salt.')
})

test('a mailed code signs in until the sign-out, with or without the network, and no secret lies about', async () => {
  const backend = new StubBackend()
  backend.tables.product_news.rows.push({ id: '1', kind: 'news', title: 'Spring themes' })
  backend.profileOf(MARIAN).kind = 'editor'
  const first = await onlineApp(backend)
  // Nobody has signed in yet, so the news must load without an account.
  await first.page.getByText('Spring themes').waitFor()
  await signIn(first, MARIAN, backend)
  await openBook(first, makeBook('Low water.'), 'Low water.')

  // The restart happens with the backend out of reach, so the session, the kind of account and the
  // news must all come from what was stored on the computer.
  backend.offline = true
  const app = await first.restart()
  await pageIsUp(app, 'Low water.')
  expect(await profileButton(app).innerText()).toContain('Editor · signed in')
  await app.chooseMenu('File', 'Your Profile…')
  await app.page.getByText('No internet just now: this is the list as of').waitFor()
  await app.page.getByText('Spring themes').waitFor()
  // Taken while the account is still signed in, when a stored session would be there to find.
  // Folders are left out because they cannot be read as text.
  const files = readdirSync(app.dataFolder, { withFileTypes: true }).filter((entry) => entry.isFile())
  const stored = files.map(({ name }) => read(app.dataFolder, name))

  // The network must be back before the sign-out, or the backend could not be told to end the
  // session.
  backend.offline = false
  await press(app, 'Sign Out')
  await card(app, 'You are signed out').waitFor()
  const last = await app.restart()
  await card(last, 'Sign in to start writing').getByText('Spring themes').waitFor()

  const [session] = backend.auth.sessions
  expect(session?.ended).toBe(true)
  // Everything that was logged after the first logout call, which itself is left out by the + 1.
  // Those requests must carry no token, yet the news and the switches must still be asked for.
  const since = backend.log.slice(backend.log.indexOf(backend.calls('logout')[0]!) + 1)
  expect(since.filter(({ token }) => token)).toEqual([])
  expect(since.map(({ path }) => path)).toEqual(
    expect.arrayContaining(['/rest/v1/product_news', '/rest/v1/app_switches']),
  )

  const { token: code } = backend.calls('verify')[0]!.body as { token: string }
  const visible = [...stored, first.output(), app.output(), last.output()].join()
  // The word boundaries keep a short code from matching inside a longer run: 123456 would be found
  // in “code 123456.” but not in “91234567”.
  for (const secret of [code, backend.key, ...session!.accessTokens, ...session!.refreshTokens])
    expect(visible).not.toMatch(new RegExp(`\\b${secret}\\b`))
})

test('a long address is cut short in the sidebar, and pushes nothing out of it', async () => {
  // Nine times “orders.” makes 63 characters, and with the 23 of the address itself 86, far more
  // than a sidebar line holds.
  const app = await launchApp({ env: { ...FAKE, MRVA_ACCOUNT_FAKE_EMAIL: `${'orders.'.repeat(9)}${PRESS}` } })
  // The end of the address is still found as text, so the cut is one of display only. The width is
  // compared next: content that stuck out would make scrollWidth larger than clientWidth.
  await profileButton(app).getByText(PRESS).waitFor()
  expect(
    await app.page
      .locator('.side-head')
      .first()
      .evaluate((head) => head.scrollWidth - head.clientWidth),
  ).toBe(0)
})

test('the news shows as many items as there is room for, and Escape leads back to the page', async () => {
  const app = await launchApp({
    book: makeBook('Low water.'),
    env: { MRVA_NEWS_FAKE: '1', MRVA_NEWS_FAKE_RELEASE: '9.0.0' },
  })
  // A function and not a number, so that the polls count afresh after every change of the window's
  // size.
  const shown = () => app.page.getByRole('tabpanel').getByRole('listitem').count()
  await pageIsUp(app, 'Low water.')
  await app.chooseMenu('Help', 'What’s New and Webinars…')
  await expect.poll(shown).toBe(2)
  await app.resize(760, 360)
  await expect.poll(shown).toBe(1)
  await app.resize(1200, 800)
  await expect.poll(shown).toBe(2)
  await app.frame.keyboard.press('Escape')
  // This also proves that Escape returned the focus to the page, and did not just close the news.
  await pageIsUp(app, 'Low water.')
})
