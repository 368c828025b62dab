/*
 * Checks that a change to a house copy is refused unless the copy holds the part that the change
 * belongs to. `copyHolding` builds a book on the disk that holds one part or none, opens it in a
 * test host, and hands back the API and the files. The tests then make a change through the API
 * and look for the refusal that `notHeld` words for the missing part, or for its absence.
 */
import { expect, test } from 'vitest'
import { houseCopy } from '../../../test/support/shelvedBooks'
import { tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookApi } from '../../shared/channels/mainWindow'
import { errorText } from '../../shared/errors'
import { notHeld } from '../../shared/house/refusals'
import { HOUSE_PARTS, type HousePart } from '../../shared/house/vocabulary'
import { openProject } from '../book/openBook'

/**
 * A page of the book, a journal page and a working page. The last two are private: they can be
 * saved without holding a part, but moving them into the book or its notes needs the text.
 */
const [PAGE, DIARY, IDEAS] = ['Chapters/One.md', 'Journal/Diary.md', 'Chapters/_ideas.md']

async function copyHolding(part: HousePart | 'nothing') {
  // The files that make the book a house copy are spread last, so they win over a page of the same
  // name.
  const files = { [PAGE]: 'one', [DIARY]: 'dear', [IDEAS]: 'what if', ...houseCopy(part).files }
  // The cover is set so that the row that leaves the field out really takes something away.
  const book = await tempBook(files, { meta: { title: 'Ebb', cover: 'Cover/front.png' } })
  const app = await testHost({ settings: { shelf: [book.root] } })
  await app.api.accountStatus()
  return { ...app, ...book, project: await openProject(app.host, book.root), book: app.api.forBook(book.root) }
}

/**
 * Gets the opened project as well, because some changes send back its present details with one
 * field altered.
 */
type Change = (api: BookApi, project: ProjectRecord) => Promise<unknown>

// Each row names a change, the one part that it needs, and the call that makes it.
test.each<[string, HousePart, Change]>([
  ['a save', 'text', (api) => api.saveChapter(PAGE, 'new')],
  ['a rename', 'text', (api) => api.renameChapter(PAGE, 'Uno')],
  ['a working page that joins the book', 'text', (api) => api.renameChapter(IDEAS, 'Ideas')],
  ['a journal page that joins the notes', 'text', (api) => api.movePage(DIARY, 'notes')],
  ['leaving a page out', 'text', (api) => api.setPageLeftOut(PAGE, true)],
  ['a picture for a page', 'text', (api) => api.importImage('images')],
  ['a picture for the cover', 'cover', (api) => api.importImage('cover')],
  ['a publisher’s mark', 'cover', (api) => api.importMarkPicture('cover')],
  ['an edited cover picture', 'cover', (api) => api.savePagePicture('Cover/a.png', new Uint8Array(), 'png', 'cover')],
  ['the page setup', 'look', (api, { pageSetup }) => api.setPageSetup(pageSetup)],
  ['the title', 'details', (api, { meta }) => api.setBookMeta({ ...meta, title: 'Flood' })],
  ['the printed cover', 'cover', (api, { meta }) => api.setBookMeta({ ...meta, printCover: 'Cover/wrap.pdf' })],
  ['a field left out', 'cover', (api, { meta: { cover, ...rest } }) => api.setBookMeta(rest as never)],
  ['the series', 'details', (api, { folder }) => api.setBookSeries(folder, 'Tides', '1')],
])('%s needs the %s, and no other part', async (_, part, change) => {
  // Holds a part, but not the right one, so a guard that only asked whether anything is held would
  // fail here.
  const other = await copyHolding(HOUSE_PARTS.find((one) => one !== part)!)
  const before = other.read('book.json')
  await expect(change(other.book, other.project)).rejects.toThrow(notHeld(part))
  // The refusal must come before anything is written, both to the book's record and to the page.
  expect([other.read('book.json'), other.read(PAGE)]).toEqual([before, 'one'])

  const holding = await copyHolding(part)
  // The change may still fail for another reason, such as a picture that is not there. Success
  // becomes the empty text, and just the guard's own words count against it.
  expect(await change(holding.book, holding.project).then(() => '', errorText)).not.toContain('You are not editing')
})

test('switching the chapter numbers on needs the layout too', async () => {
  // The text is held here, so the refusal can only be about the layout.
  await expect((await copyHolding('text')).book.autoNumberChapters()).rejects.toThrow(notHeld('look'))
})

test('the New Book dialog cannot set a house copy up anew', async () => {
  // Holding the details is not enough, although they are what the dialog passes in: setting up
  // also reaches the text.
  const { api, root, project } = await copyHolding('details')
  await expect(api.setUpBookInPlace(root, project.meta, [], null)).rejects.toThrow(notHeld('text'))
})

test('private pages are free, and so are Book Details that do not change', async () => {
  const { book, project, read } = await copyHolding('nothing')
  // No part is held, so each of these calls would be refused if the guard counted it as a change
  // to the book.
  for (const file of [DIARY, IDEAS]) await book.saveChapter(file, 'mine')
  await book.renameChapter(DIARY, 'Days')
  // An empty translator where none was set counts as no change, so the details need not be held.
  await book.setBookMeta({ ...project.meta, translator: '' })
  expect([read('Journal/Days.md'), read(IDEAS)]).toEqual(['mine', 'mine'])
})

test('the series of a house copy that is not open is guarded too', async () => {
  const { api, root } = await copyHolding('text')
  // With the book closed, the call goes by its folder. The guard must then find out from the copy
  // on the disk which parts are held.
  await api.closeBook()
  await expect(api.setBookSeries(root, 'Tides', '1')).rejects.toThrow(notHeld('details'))
})
