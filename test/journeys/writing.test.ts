/*
 * Drives the real app through an author's writing and checks that words end up in the right file,
 * whatever interrupts them. Most tests begin with a small book of two chapters, Ebb and Flood,
 * with the caret at the start of Ebb, so typed words come before the old ones. Trouble is made
 * from outside: processes are stopped or killed, and files are overwritten, moved or deleted. The
 * result is then read both from the screen and from the disk, with polling where a save may still
 * be under way.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type App, launchApp } from '../support/launchApp'
import { tempFolder } from '../support/tempFolder'

const EBB = 'Chapters/Ebb.md'

/**
 * The book lies in a folder named Tides inside a fresh temporary one, so two calls give two
 * separate books. The words are the text of Ebb without the line end, which is added here.
 */
function makeBook(words = 'Low water.'): string {
  const book = JSON.stringify({ version: 1, format: 'markdown', folders: { chapters: 'Chapters' } })
  const files = { 'Tides/book.json': book, [`Tides/${EBB}`]: `${words}\n`, 'Tides/Chapters/Flood.md': 'High water.\n' }
  return join(tempFolder(files), 'Tides')
}

const read = (book: string, file = EBB) => readFileSync(join(book, file), 'utf8')
const pageText = (app: App) => app.page.getByLabel('Page text').innerText()
const press = (app: App, name: string) => app.page.getByRole('button', { name, exact: true }).click()

/** Waits until the keys go to a page with these words. Nothing is clicked: the page must take the focus itself. */
function pageIsUp(app: App, words: string): Promise<void> {
  return app.page.locator('.ProseMirror[contenteditable="true"]:focus', { hasText: words }).waitFor()
}

/**
 * Reads every snapshot kept for Ebb. The folder is named after the chapter's path, with " - " for
 * the slash, and the test fails here if no snapshot was ever made.
 */
function history(book: string): string[] {
  const folder = join(book, '.kvlettrow/snapshots/Chapters - Ebb')
  return readdirSync(folder).map((file) => read(folder, file))
}

/**
 * Waits for the focus before the sidebar is unfolded, and returns with the keys still meant for
 * the page. Callers type straight away, without a click.
 */
async function writing() {
  const book = makeBook()
  const app = await launchApp({ book })
  await pageIsUp(app, 'Low water.')
  await app.unfold('Chapters')
  return { book, app, keyboard: app.frame.keyboard }
}

test('a window that is closed in the middle of a word has every letter the next day', async () => {
  const { book, app, keyboard } = await writing()
  await press(app, 'Flood')
  await pageIsUp(app, 'High water.')
  await keyboard.type('Spring tid')
  // Restarting right after the last key leaves no pause for the autosave, so closing must save by
  // itself.
  const nextDay = await app.restart()
  expect(read(book, 'Chapters/Flood.md')).toBe('Spring tidHigh water.\n')
  await pageIsUp(nextDay, 'Spring tidHigh water.')
})

test.each<[string, (app: App) => Promise<void>, string, string]>([
  [
    'a new chapter',
    ({ frame }) => frame.keyboard.press('Control+n'),
    'Chapters/Chapter 2.md',
    '# Chapter 2\n\nIt is ebb.\n',
  ],
  ['the page that is clicked', (app) => press(app, 'Flood'), 'Chapters/Flood.md', 'It is ebb.High water.\n'],
])('what is typed at once for %s goes there, however long it takes to come', async (_, ask, file, text) => {
  const { book, app, keyboard } = await writing()
  // While the main process is stopped it can answer nothing, so the page that is asked for cannot
  // come yet. "It is " is typed in that gap and "ebb." after it, and both must arrive in order.
  app.process.kill('SIGSTOP')
  await ask(app)
  await keyboard.type('It is ')
  app.process.kill('SIGCONT')
  await keyboard.type('ebb.')
  // The new chapter does not exist at first, and reading it would throw. The check for the file
  // gives false instead, and the poll goes on.
  await expect.poll(() => existsSync(join(book, file)) && read(book, file)).toBe(text)
  expect(read(book)).toBe('Low water.\n')
})

test.each([
  ['Keep Mine', 'My words. Low water.', 'Their words.'],
  ['Use the Other Version', 'Their words.', 'My words. Low water.'],
])('a file that is overwritten during typing asks, and “%s” loses neither version', async (choice, kept, other) => {
  const { book, app, keyboard } = await writing()
  await keyboard.type('My ')
  // The file changes under the page while "My " may still be unsaved, so the next save meets text
  // that the page never loaded.
  writeFileSync(join(book, EBB), 'Their words.\n')
  await keyboard.type('words. ')
  await app.page.getByText('Not saved').waitFor()
  // Until the author chooses, the other version stays on the disk as it is.
  expect(read(book)).toBe('Their words.\n')

  await press(app, choice)
  await app.page.getByText('Saved', { exact: true }).waitFor()
  await pageIsUp(app, kept)
  expect(read(book)).toBe(`${kept}\n`)
  // The version that lost is in the history, so either choice can be undone by hand.
  expect(history(book)).toContain(`${other}\n`)
})

test('words that are being saved while another book is opened go to their own book', async () => {
  const other = makeBook('Another shore.')
  const { book, app, keyboard } = await writing()
  await keyboard.type('One. ')
  // With the main process stopped, the autosave hangs for as long as we like.
  app.process.kill('SIGSTOP')
  await app.page.waitForTimeout(2000)
  await keyboard.type('Two. ')
  // "Two. " is typed while the save of "One. " is stuck, and the other book is asked for before
  // that save can end. Both must go to the first book, and only "Three. " to the second.
  await keyboard.press('Control+o')
  app.process.kill('SIGCONT')
  await app.answerFileDialog(other)
  await pageIsUp(app, 'Another shore.')
  await keyboard.type('Three. ')
  await expect.poll(() => read(other)).toBe('Three. Another shore.\n')
  expect(read(book)).toBe('One. Two. Low water.\n')
})

test('the words are in the file when the page’s process is killed two seconds after the last key', async () => {
  const { book, app, keyboard } = await writing()
  await keyboard.type('Last words. ')
  // On the page's own clock, which a busy machine slows as it slows the autosave.
  await app.page.evaluate(() => new Promise((resolve) => setTimeout(resolve, 2000)))
  const session = await app.frame.context().browser()!.newBrowserCDPSession()
  const { processInfo } = await session.send('SystemInfo.getProcessInfo')
  // SIGKILL lets a process do no last work, so nothing can be saved from here on. Every renderer
  // is ended, as the list does not tell which one holds the page.
  for (const { type, id } of processInfo) if (type === 'renderer') process.kill(id, 'SIGKILL')
  await expect.poll(() => read(book)).toBe('Last words. Low water.\n')
})

test('a folder that is moved away keeps the words on screen, says so, and takes them when it is back', async () => {
  const { book, app, keyboard } = await writing()
  await keyboard.type('Still ')
  renameSync(book, `${book} moved`)
  await keyboard.type('here. ')
  await app.page.getByRole('alert').getByText('This book’s folder is not where it was').waitFor()
  // Leaving the page would throw away words that cannot be written, so the app must refuse to open
  // Flood.
  await press(app, 'Flood')
  await app.page.getByText('This page could not be saved, so it stays open.').waitFor()
  expect(await pageText(app)).toBe('Still here. Low water.')

  renameSync(`${book} moved`, book)
  await keyboard.press('Control+s')
  await expect.poll(() => read(book)).toBe('Still here. Low water.\n')
})

test('a first author opens an empty folder, starts a chapter and writes', async () => {
  const book = tempFolder()
  const app = await launchApp()
  await press(app, 'Open Book…')
  await app.answerFileDialog(book)
  await app.page.getByText('This folder is empty').waitFor()
  await app.chooseMenu('File', 'New Chapter')
  await pageIsUp(app, 'Chapter 1')
  const { keyboard } = app.frame
  // A click on a button must not take the keys away from the page: the typing below follows
  // without another click.
  await press(app, 'Hide the sidebar')
  await keyboard.type('It begins.')
  await app.chooseMenu('Edit', 'Undo')
  await expect.poll(() => pageText(app)).not.toContain('It begins.')
  await app.chooseMenu('Edit', 'Redo')
  await expect.poll(() => read(book, 'Chapter 1.md')).toBe('# Chapter 1\n\nIt begins.\n')
})

test('a screen that fails saves the last key, and Reload brings the window back', async () => {
  const { app, keyboard } = await writing()
  // The status bar needs this to show the count of words.
  await app.page.evaluate(() => Object.defineProperty(Number.prototype, 'toLocaleString', { value: null }) && null)
  await keyboard.type('A')
  await keyboard.press('Space')
  await app.page.getByText('Something went wrong on this screen').waitFor()
  await press(app, 'Reload')
  await pageIsUp(app, 'A Low water.')
})

test('a fitted page comes to rest where a scroll bar would take the room that it needs', async () => {
  const { app } = await writing()
  await app.page.getByRole('radio', { name: 'Fit Width' }).click()
  await app.resize(900, 900)
  // Measures, at 900 pixels, how much height the desk lacks and how wide its scroll bar is.
  const lacking = await app.page.evaluate(() => {
    const { scrollHeight, clientHeight, offsetWidth, clientWidth } = document.querySelector<HTMLElement>('.desk')!
    return { height: scrollHeight - clientHeight, bar: offsetWidth - clientWidth }
  })
  // The height that is added lets the page fit beside a bar, but not at the full width, where it
  // is zoomed larger and so taller. If 200 are lacking and the bar takes 15, the window becomes
  // 1108 high. There a bar that comes and goes could change the zoom without end.
  await app.resize(900, 900 + lacking.height + Math.ceil(lacking.bar / 2))
  const zooms = await app.page.evaluate(async () => {
    const seen = []
    for (let frame = 0; frame < 40; frame++) {
      await new Promise(requestAnimationFrame)
      seen.push(document.querySelector('.zoom')!.textContent)
    }
    return seen
  })
  // The first 20 frames are left for settling. In the other 20 the zoom must show a single value.
  expect([...new Set(zooms.slice(20))]).toHaveLength(1)
})

test('a table that is wider than the page is scrolled, and the page itself stays where it is', async () => {
  const row = `|${' Responsibilities |'.repeat(9)}`
  // The second row is made from the first: each name with its spaces becomes three dashes, which
  // gives the divider that Markdown needs under a table's head.
  const table = `${row}\n${row.replace(/ \w+ /g, '---')}`
  const book = makeBook(table)
  writeFileSync(join(book, 'Chapters/Flood.md'), `${table}\n\nHigh water.\n`)
  const app = await launchApp({ book })
  const { page, frame } = app
  await app.unfold('Chapters')
  await page.locator('.paper th').first().click()
  // Eight tabs lead from the first of the nine cells to the last, which lies outside the page's
  // width.
  for (let cell = 1; cell < 9; cell++) await frame.keyboard.press('Tab')
  await frame.keyboard.type('!')
  // Tells two things about a box: whether its content is wider than it is, and whether it has been
  // scrolled to the right.
  const sideways = (selector: string) =>
    page.locator(selector).evaluate((box) => [box.scrollWidth > box.clientWidth, box.scrollLeft > 0])
  expect(await sideways('.paper table')).toEqual([true, true])
  expect(await sideways('.desk')).toEqual([false, false])

  await press(app, 'Flood')
  await page.getByText('High water.').waitFor()
  // Flood's table is as wide, but starts unscrolled: the position of Ebb's table must not carry
  // over.
  expect(await sideways('.paper table')).toEqual([true, false])
})

test('the keys still go to the page after a click in its margins, on the desk or on a label of the window', async () => {
  const { book, app, keyboard } = await writing()
  const { mouse } = app.frame
  const sheet = (await app.page.locator('.paper').boundingBox())!
  const line = (await app.page.getByText('Low water.').boundingBox())!
  // A click near the sheet's lower right corner puts the caret at the end of the text, the next
  // one, left of the line, at its start. Those on the desk and the labels leave it where it is, so
  // "Desk. " and both labels follow "Beside. ".
  await mouse.click(sheet.x + sheet.width - 5, sheet.y + sheet.height - 5)
  await keyboard.type(' Below.')
  await mouse.click(sheet.x + 5, line.y + line.height / 2)
  await keyboard.type('Beside. ')
  await mouse.click(sheet.x - 10, sheet.y + sheet.height - 5)
  await keyboard.type('Desk. ')
  for (const place of ['.side-body', '.statusbar']) {
    await app.page.locator(place).click()
    await keyboard.type('Label. ')
  }
  await expect.poll(() => read(book)).toBe('Beside. Desk. Label. Label. Low water. Below.\n')
})

test('a first book begins in a new folder, which Enter then opens', async () => {
  const app = await launchApp()
  const { keyboard } = app.frame
  await press(app, 'Open Book…')
  await app.frame.getByRole('button', { name: 'New Folder…' }).press('Enter')
  await app.frame.getByLabel('Folder name').fill('Tides')
  await keyboard.press('Enter')
  // The second Enter must wait until the file name has the focus, or it would still go to the
  // naming of the folder.
  await app.frame.locator('.file-name input:focus').waitFor()
  await keyboard.press('Enter')
  await app.page.getByRole('heading', { name: 'Tides' }).waitFor()
})

test('a middle click beside the text pastes nothing, and one in the text still does', async () => {
  const { app, keyboard } = await writing()
  // On Linux, selecting text is enough to fill the clipboard that a middle click pastes from. End
  // then drops the selection, so that typing does not replace it.
  await keyboard.press('Shift+End')
  await keyboard.press('End')
  await app.page.locator('.desk').click({ button: 'middle', position: { x: 4, y: 4 } })
  await keyboard.type(' Then')
  expect(await pageText(app)).toBe('Low water. Then')
  await app.page.getByText('Low water. Then').click({ button: 'middle' })
  await expect.poll(() => pageText(app)).toBe('Low water. ThenLow water.')
})

test('when the open page vanishes the author is told, and the next keys go into no other page', async () => {
  const { book, app, keyboard } = await writing()
  rmSync(join(book, EBB))
  await app.page.getByRole('alert').getByText('The page “Ebb” is gone').waitFor()
  // This asks for Flood without the focus, unlike pageIsUp: the page may show itself but must not
  // take the keys.
  await app.page.locator('.ProseMirror[contenteditable="true"]', { hasText: 'High water.' }).waitFor()
  await keyboard.type('meant for Ebb')
  expect(await pageText(app)).toBe('High water.')

  await press(app, 'Flood')
  await pageIsUp(app, 'High water.')
})
