/*
 * Follows one book through a publishing house with three apps running side by side, for the
 * manager, the editor and the author, joined by one seeded house. The manager puts the book in,
 * the editor changes it, the author adds to it, and the manager accepts that before the book is
 * handed back. Each hand-over makes the next version, so the steps cannot change places. An app
 * learns of the others' work when it checks for updates, and the last lines compare the files on
 * disk.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { buildWithSettings } from '../support/builtApp'
import { AUTHOR, EDITOR, MANAGER, seedHouse } from '../support/house'
import { type App, launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

const EBB = 'Chapters/Ebb.md'
const FILES = {
  [EBB]: '# Ebb\n\nThe tide went out.\n\nNell waited.\n',
  'Chapters/Flood.md': '# Flood\n\nIt came back.\n',
}

/**
 * `exact` counts for plain strings; Playwright ignores it for a regular expression, which has to
 * anchor itself.
 */
const press = (app: App, name: string | RegExp) => app.page.getByRole('button', { name, exact: true }).click()
const sees = (app: App, text: string) => app.page.getByText(text).first().waitFor()
const goTo = (app: App, name: string) => app.page.getByRole('tablist', { name: 'Areas' }).getByText(name).click()

/**
 * Matches a paragraph only in an editable page, so after Check Out the click waits until the text
 * has been unlocked. The typing then goes to whatever has the focus.
 */
async function addTo(app: App, words: string, text: string): Promise<void> {
  await app.page.locator('.ProseMirror[contenteditable="true"] p', { hasText: words }).click()
  await app.page.locator(':focus').press('End')
  await app.page.locator(':focus').pressSequentially(text)
}

async function unfoldBook(app: App): Promise<void> {
  await goTo(app, 'Gull Books')
  await press(app, 'Show the parts and people of “Low Water”')
}

test('a book goes into a house, to its editor and its author, and is handed back', { timeout: 300_000 }, async () => {
  const house = seedHouse()
  const own = await tempBook(FILES, { meta: { title: 'Low Water', author: 'Ada Marsh' } })
  // The environment decides who each app is signed in as. The manager's app alone starts with a
  // book and uses a build with its own edition setting, which her window title shows.
  const [maya, eli, ada] = await Promise.all([
    launchApp({
      env: house.variablesFor(MANAGER),
      outFolder: await buildWithSettings({ MRVA_EDITION: 'typhane' }, ''),
      settings: { accounts: { [MANAGER]: { lastFolder: own.root } } },
    }),
    launchApp({ env: house.variablesFor(EDITOR) }),
    launchApp({ env: house.variablesFor(AUTHOR) }),
  ])

  await sees(maya, 'Nell waited.')
  expect(await maya.frame.title()).toMatch(/— Folvane Typhane$/)
  await goTo(maya, 'Bookshelf')
  await press(maya, 'Options for Low Water')
  await maya.choosePopUp('Put in the House Library…')
  await maya.page.getByLabel('Whose book it is').selectOption('author')
  await maya.page.getByLabel('The author’s email').fill(AUTHOR)
  await press(maya, 'Put “Low Water” in the House Library')
  await press(maya, 'Show the parts and people of “Low Water”')
  await maya.page.getByLabel('Developmental editor on the Text').selectOption(EDITOR)
  await sees(maya, EDITOR)
  // The house area must not scroll sideways in a small window. The size is put back afterwards for
  // the steps that follow.
  await maya.resize(900, 600)
  const sideways = (area: HTMLElement) => area.scrollWidth - area.clientWidth
  expect(await maya.page.locator('.house-area').evaluate(sideways)).toBe(0)
  expect(await axeFaults(maya.page)).toEqual([])
  await maya.resize(1360, 860)

  await goTo(eli, 'Dashboard')
  await eli.page.getByRole('tab', { name: 'Notices' }).click()
  await press(eli, 'Check for updates')
  await sees(eli, 'Gull Books put you on “Low Water”')
  await press(eli, 'Go to Gull Books')
  await press(eli, 'Open read-only: “Low Water”')
  await sees(eli, 'Read-only: the Text is free to check out.')
  expect(await axeFaults(eli.page)).toEqual([])
  await press(eli, 'Check Out')
  await addTo(eli, 'The tide', ' Far out.')
  await press(eli, 'Check In')
  // Check In moves the focus to a field for a note, so this types without a click, and Enter sends
  // it.
  await eli.page.locator(':focus').pressSequentially('A line more')
  expect(await axeFaults(eli.page)).toEqual([])
  await eli.page.locator(':focus').press('Enter')
  await sees(eli, 'Checked in: Text version 2.')

  await press(maya, 'Send to Author…')
  await press(maya, 'Send Now')
  await sees(maya, '“Low Water” went to its author with the changes built in.')

  await press(ada, 'Check for updates')
  await goTo(ada, 'Gull Books')
  await press(ada, 'Open version 2 of “Low Water”')
  await sees(ada, 'The tide went out. Far out.')
  await addTo(ada, 'Nell waited.', ' Nobody came.')
  await press(ada, 'Return to Gull Books…')
  await ada.page.getByRole('dialog').getByRole('button', { name: 'Return to Gull Books' }).click()
  await sees(ada, 'Your changes and Notes are with Gull Books')

  // The manager has to check the Text out herself before she can accept the author's suggestion
  // into it.
  await press(maya, 'Start editing the Text')
  await sees(maya, 'Checked out to you: the Text')
  await unfoldBook(maya)
  // A pattern, because the author's name stands in the middle of the label.
  await press(maya, /^Open .*’s suggestion of/)
  await maya.page.getByRole('button', { name: 'Accept All on Page' }).waitFor()
  await press(maya, 'Accept All on Page')
  await press(maya, 'Check In')
  await maya.page.getByLabel('What changed').press('Enter')
  await sees(maya, 'Checked in: Text version 3.')

  await press(eli, 'Check for updates')
  // The editor's own copy moves from version 2 to 3, with the author's sentence in it.
  await sees(eli, 'Brought up to date: Text version 3.')
  await sees(eli, 'Nell waited. Nobody came.')

  const [book] = await house.as(MANAGER).books()
  // Handing back is set directly on the house's record, not through a window, so the author's app
  // has to notice it at the next check.
  house.changeBook(book!.id, { handedBack: Date.now() })
  await press(ada, 'Check for updates')
  await sees(ada, '“Low Water” is yours again')
  expect(await axeFaults(ada.page)).toEqual([])
  await press(ada, 'Add to My Bookshelf')
  await sees(ada, 'is on your Bookshelf, a book of your own.')
  await sees(ada, 'Nell waited. Nobody came.')

  // The app chooses where in the author's home the book is put, so the file is looked for by the
  // end of its path.
  const taken = readdirSync(ada.home, { recursive: true, encoding: 'utf8' }).find((path) =>
    path.endsWith(join('Low Water', EBB)),
  )
  // Her copy holds both additions, the editor's to the first paragraph and her own to the second.
  expect(readFileSync(join(ada.home, taken!), 'utf8')).toBe(
    '# Ebb\n\nThe tide went out. Far out.\n\nNell waited. Nobody came.\n',
  )
  // The folder that the manager first put in is left as it was; the house's changes do not flow
  // back into it.
  expect(own.read(EBB)).toBe(FILES[EBB])
})
