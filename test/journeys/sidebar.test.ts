/*
 * Drives the list of pages in the sidebar with mouse and keyboard, in a book of three chapters
 * made afresh for each test. One test changes the book step by step, each step building on the
 * names and order the last one left, then restarts the application to see what was kept. The other
 * follows the focus through the window's panes. Since the window updates after the input, the
 * helpers poll and do not read once.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { type App, launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

const NAMES = ['Ebb', 'Flood', 'Slack']

/**
 * Returns once the first chapter has the focus and the Chapters section is unfolded. Without the
 * unfolding, the names that the tests click would not be in reach.
 */
async function arranging() {
  const book = await tempBook(Object.fromEntries(NAMES.map((name) => [`Chapters/${name}.md`, `# ${name}\n\nWater.\n`])))
  const app = await launchApp({ book: book.root })
  await app.page.locator('.ProseMirror:focus', { hasText: 'Ebb' }).waitFor()
  await app.unfold('Chapters')
  return { book, app }
}

const nameOf = (app: App, name: string) => app.page.getByRole('button', { name, exact: true })
/**
 * Gives back a polling expectation, so a caller must await the matcher that it chains on. The
 * names are compared in the order of the list.
 */
const listed = (app: App) => expect.poll(() => app.page.locator('.sidebar .name').allTextContents())
/**
 * Reads the label of the focused element, or its text where it has no label. A page in the list
 * thus answers with its name, and the editor with "Page text".
 */
const focused = (app: App) =>
  expect.poll(() => app.page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent))

test('pages are dragged, renamed, marked, restored and trashed, and all is there after a restart', async () => {
  const { book, app } = await arranging()
  const { mouse, keyboard } = app.frame

  const target = (await nameOf(app, 'Ebb').boundingBox())!
  await nameOf(app, 'Slack').hover()
  await mouse.down()
  // Moving in several steps sends a run of mouse moves, as a hand would, and not one jump.
  await mouse.move(target.x + 20, target.y + 4, { steps: 5 })
  await expect
    .poll(async () => {
      // The pointer keeps trembling by up to 9 pixels while the test polls, so new moves keep
      // coming until the mark for the drop appears. The mouse is let go only after the mark stands
      // at Ebb, which puts Slack first.
      await mouse.move(target.x + 20 + Math.random() * 9, target.y + 4)
      return app.page.locator('.drop-before').allTextContents()
    })
    .toEqual(['Ebb'])
  await mouse.up()
  await listed(app).toEqual(['Slack', 'Ebb', 'Flood'])
  await focused(app).toBe('Page text')

  await nameOf(app, 'Flood').dblclick()
  await app.page.locator('.ProseMirror[contenteditable="true"]', { hasText: 'Flood' }).waitFor()
  // The line break ends the renaming. The heading in the page is then waited for, as the new name
  // has to reach the text too.
  await keyboard.type('Spring Tide\n')
  await app.page.locator('.ProseMirror:focus > h1', { hasText: 'Spring Tide' }).waitFor()

  await listed(app).toEqual(['Slack', 'Ebb', 'Spring Tide'])
  await nameOf(app, 'Status of Slack: No color').click()
  expect(await axeFaults(app.page)).toEqual([])
  await app.page.getByRole('menuitemradio', { name: 'Approved' }).click()
  await nameOf(app, 'Status of Slack: Approved').waitFor()

  await app.chooseMenu('File', 'History…')
  await nameOf(app, 'Restore').waitFor()
  expect(await axeFaults(app.page)).toEqual([])
  await nameOf(app, 'Restore').click()
  await app.page.locator('.ProseMirror:focus > h1', { hasText: 'Flood' }).waitFor()
  // The name follows the restored heading.
  await listed(app).toEqual(['Slack', 'Ebb', 'Flood'])

  await nameOf(app, 'Ebb').click({ button: 'right' })
  await app.choosePopUp('Move to Trash…')
  await nameOf(app, 'Move to Trash').click()
  await app.answerBox('Move to Trash')
  await listed(app).toEqual(['Slack', 'Flood'])

  // The sidebar's edge is pulled to 320 pixels from the left of the window, which is the width
  // looked for after the restart.
  await app.page.getByRole('separator', { name: 'Sidebar width' }).hover()
  await mouse.down()
  await mouse.move(320, 300)
  await mouse.up()

  const next = await app.restart()
  await listed(next).toEqual(['Slack', 'Flood'])
  await nameOf(next, 'Status of Slack: Approved').waitFor()
  // The file is back to its first text under its first name, after a renaming and a restoring.
  expect(book.read('Chapters/Flood.md')).toBe('# Flood\n\nWater.\n')
  // A precision of -1 lets the width differ by less than 5 pixels.
  expect((await next.page.locator('.sidebar').boundingBox())!.width).toBeCloseTo(320, -1)
})

test('F6 goes round the window, and the list of pages is one stop with arrows inside', async () => {
  const { app } = await arranging()
  const { keyboard } = app.frame
  const inside = (selector: string) => app.page.locator(`${selector}:focus-within`).waitFor()

  await keyboard.press('Shift+F6')
  await focused(app).toBe('Paragraph style')
  await keyboard.press('ArrowRight')
  await focused(app).toBe('Font size')
  await keyboard.press('Shift+F6')
  await focused(app).toBe('Ebb')
  // End goes to Slack, the last page, ArrowUp to Flood, and ArrowRight from the name to the button
  // beside it.
  for (const key of ['End', 'ArrowUp', 'ArrowRight']) await keyboard.press(key)
  await focused(app).toBe('Options for Flood')
  await keyboard.press('Tab')
  // A single Tab leaves the list altogether, from wherever the arrows had led.
  expect(await app.page.locator('.sidebar ul:focus-within').count()).toBe(0)

  await nameOf(app, 'Slack').press('F2')
  await keyboard.type('Neap\n')
  await focused(app).toBe('Neap')
  await keyboard.press('F6')
  await keyboard.press('F6')
  await inside('.ProseMirror')

  // The order matters: the second button exists once the first has hidden the sidebar, and the
  // fourth once the third has opened the settings. When a pane is hidden the focus has to go to
  // the page, and when one is shown, into it.
  const panes = [
    ['Hide the sidebar', '.ProseMirror'],
    ['Show the sidebar', '.sidebar'],
    ['Show Book Settings', '.inspector'],
    ['Hide the right sidebar', '.ProseMirror'],
  ] as const
  for (const [button, where] of panes) {
    await nameOf(app, button).press('Enter')
    await inside(where)
  }
})
