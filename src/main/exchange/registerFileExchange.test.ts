/*
 * Drives the exchange by file from both sides: an author and an editor each get a test host of
 * their own, and files in temporary folders are what passes between them. Dialog answers are
 * queued in the fake shell before the call that will ask for them, so the order of the pushes has
 * to match the order in which the code opens its dialogs. A question with no answer left in its
 * queue counts as declined, and several tests rely on that.
 */
import { existsSync, readFileSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { type TestHost, testHost } from '../../../test/support/testHost'
import { isUnreturned, wasReturned } from '../../core/exchange/arrival'
import { NOT_A_REVIEW } from '../../shared/reviews/review'
import { asRecord } from '../../shared/values'
import { openProject } from '../book/openBook'
import { trashFolders } from './trashFolders'

const META = { title: 'Tides', author: 'Marian' }
const EDITOR = developmentAccount('ada@example.com', 'editor')

/** Gets past the warning, and returns the path that the save dialog will answer. */
function willSave({ shell }: TestHost, name: string): string {
  const file = join(tempFolder(), name)
  shell.boxAnswers.push('Save Anyway')
  shell.saveAnswers.push(file)
  return file
}

/**
 * The keys are spread after META, so a test that passes its own meta replaces the whole of it and
 * not single fields.
 */
async function author(keys = {}, files = chapterFiles('A', 'B', 'C')) {
  const app = await openedBook(files, { meta: META, ...keys })
  const book = app.api.forBook(app.root)
  // Returns the path that was queued, whether or not anything was written there. The translation
  // test relies on this when it checks that the file does not exist.
  async function send(): Promise<string> {
    const file = willSave(app, 'Tides.kvbook')
    await book.sendToEditor()
    return file
  }
  function openReview(file: string) {
    app.shell.openAnswers.push([file])
    return book.openReview()
  }
  return { ...app, book, send, openReview }
}

test('a version goes to an editor, and the review comes back', async () => {
  const [marian, ada] = await Promise.all([author(), testHost()])
  await marian.send()
  // Page A gains only a trailing space and a Windows line end, which must not count as a change;
  // so B alone is expected in the list that follows.
  marian.write({ 'Chapters/B.md': 'new text of B', 'Chapters/A.md': 'text of A \r\n' })
  expect(await marian.api.changedSinceSent()).toMatchObject({ since: 1, changed: [{ name: 'B', kind: 'changed' }] })
  const sent = await marian.send()
  // The first answer is for the file dialog, the second for the question where the copy should be
  // kept.
  ada.shell.openAnswers.push([sent], [tempFolder()])
  expect(marian.shell.saveDialogs[1]?.title).toBe('Send to Editor (version 2)')

  const copy = (await ada.api.openBookFromAuthor())!
  // The chapters stand as A, B, C. Only B differs from version 1, so only B comes marked as work
  // for the editor.
  expect(copy.chapters.map(({ status }) => status)).toEqual([undefined, 'work', undefined])
  writeFiles(copy.folder, { 'Chapters/B.md': 'edited' })
  // Just the file is queued this time, with no folder to keep a copy in. The call can succeed only
  // by finding the copy made before, through the hand-off id, and it must leave the editor's work
  // in it alone.
  ada.shell.openAnswers.push([sent])
  expect((await ada.api.openBookFromAuthor())?.folder).toBe(copy.folder)
  // The base keeps the author's text of B, although the page itself now says 'edited'.
  expect((await ada.api.handoffBase())['Chapters/B.md']).toBe('new text of B')
  expect((await ada.api.handoffArrived())?.order).toEqual(copy.chapters.map(({ file }) => file))
  await expect(ada.api.forBook(copy.folder).sendToEditor()).rejects.toThrow('is Marian’s book, sent to you for review')

  const file = willSave(ada, 'Tides.kvreview')
  // Twenty moves are more than the question shows. It lists move 0 to move 13, which is 14 lines,
  // and sums up the remaining 20 - 14 = 6. The review itself keeps all twenty.
  const moved = Array.from({ length: 20 }, (_, n) => `move ${n}`)
  const edits = [{ id: '', page: 'B', find: 'new', replace: 'newer', reason: '' }]
  await ada.api.forBook(copy.folder).saveReview({ format: 2, edits, structure: { order: ['C', 'A', 'B'], moved } })
  expect(await wasReturned(copy.folder)).toBe(true)

  // No answer is queued for the question about the structure, so the order stays A, B, C, while
  // what the review said about it is still reported. The same file can then be opened again and
  // accepted.
  const declined = await marian.openReview(file)
  expect(marian.shell.boxes.at(-1)?.detail).toContain('Moved: move 13\n…and 6 more\n\n')
  expect([pageNames(declined!.project), declined?.structure?.said.length]).toEqual([['A', 'B', 'C'], 20])
  marian.shell.boxAnswers.push('Make These Changes')
  const taken = await marian.openReview(file)
  expect([pageNames(marian.host.book.current()), taken?.structureTaken?.length]).toEqual([['C', 'A', 'B'], 20])
  expect(await marian.api.reviewCurrent()).toMatchObject({
    conversationId: taken?.conversationId,
    version: 2,
    sent: true,
  })
})

test('what is written while a review is being saved as a file counts as unreturned', async () => {
  const [marian, ada] = await Promise.all([author(), testHost()])
  ada.shell.openAnswers.push([await marian.send()], [tempFolder()])
  const { folder } = (await ada.api.openBookFromAuthor())!
  const file = join(tempFolder(), 'Tides.kvreview')
  // The promise below runs its function at once, so by the time answer is called it is the real
  // resolve and no longer this empty stand-by.
  let answer = (_button: string) => {}
  ada.shell.boxAnswers.push(new Promise((resolve) => (answer = resolve)))
  ada.shell.saveAnswers.push(file)
  const saved = ada.api.forBook(folder).saveReview({ format: 2, edits: [] })
  // Once the box is up, saveReview has already noted its time, because it does so before the first
  // dialog. Writing the page earlier would test nothing.
  await vi.waitFor(() => expect(ada.shell.boxes).toHaveLength(1))
  // Not earlier than the time saveReview noted. The wait below ends when the clock is past askedAt
  // + 1: with askedAt at 1000, the page is dated 1002 or later, and so after the review was taken.
  const askedAt = Date.now()
  writeFiles(folder, { 'Chapters/B.md': 'the last words' })
  // The disk's clock is coarser than ours, so the page's time is set by hand.
  const written = await vi.waitUntil(() => Date.now() > askedAt + 1 && new Date(), { interval: 1 })
  utimesSync(join(folder, 'Chapters/B.md'), written, written)
  answer('Save Anyway')
  expect([await saved, await isUnreturned(folder)]).toEqual([file, true])
})

test('an editor’s changes are compared, and so told, page by page in the book’s order', async () => {
  const [marian, ada] = await Promise.all([author({ order: ['C.md', 'A.md', 'B.md'] }), testHost()])
  marian.write({ 'Production Notes/Map.md': 'A map?' })
  ada.shell.openAnswers.push([await marian.send()], [tempFolder()])
  await ada.api.openBookFromAuthor()
  // The arrays are compared in order, so this checks the sequence as well as the names: the
  // chapters in the author's own order, not the alphabet's, and the note after them.
  const files = ['Chapters/C.md', 'Chapters/A.md', 'Chapters/B.md', 'Production Notes/Map.md']
  expect(Object.keys(await ada.api.handoffBase())).toEqual(files)
})

test('pages marked as seen at the same moment all stay so, until they change again', async () => {
  const { send, write, book } = await author()
  await send()
  const files = Object.keys(chapterFiles('A', 'B', 'C'))
  write(Object.fromEntries(files.map((file) => [file, 'accepted'])))
  // The three calls run side by side on purpose. If one overwrote what another had just recorded,
  // A or B would turn up again beside C in the last check.
  await Promise.all(files.map((file) => book.changedSeen(file)))
  write({ 'Chapters/C.md': 'and more' })
  expect((await book.changedSinceSent())?.changed.map(({ name }) => name)).toEqual(['C'])
})

test('a cancelled or failed save sends no version, and the warning can be switched off', async () => {
  const { book, shell, stored } = await author()
  // Ticking the box together with Cancel must not switch the warning off, so the second call asks
  // again. That one is confirmed with the tick, but then finds no answer for the save dialog and
  // gives null too.
  shell.boxAnswers.push({ button: 'Cancel', checked: true }, { button: 'Save Anyway', checked: true })
  expect([await book.sendToEditor(), await book.sendToEditor()]).toEqual([null, null])
  // The folder 'missing' does not exist, so the write itself fails after a place was chosen.
  shell.saveAnswers.push(join(tempFolder(), 'missing', 'Tides.kvbook'))
  await expect(book.sendToEditor()).rejects.toThrow()
  // Three calls gave two warnings, as the third no longer asks, and two save dialogs, as the first
  // call stopped at its warning. No sentVersion was stored.
  expect([shell.boxes.length, shell.saveDialogs.length, stored().sentVersion]).toEqual([2, 2, undefined])
})

test('a translation goes without its original only when the author says so', async () => {
  const { book, shell, write, send } = await author()
  // The folder 'Gone' is never made, so the original cannot be packed along.
  const link = { version: 1, language: 'en', of: { language: 'de', folder: join(tempFolder(), 'Gone') } }
  write({ '.kvlettrow/translation.json': JSON.stringify(link) })
  await book.refreshProject()
  // The plain-file warning is answered, the one about the original is not, and the sending stops
  // before the save dialog. Its queued path is therefore left over, and the next sendToEditor
  // writes to that same file, still as version 1.
  const file = await send()
  expect([shell.boxes.at(-1)?.message, existsSync(file)]).toEqual(['The original will not go with it.', false])
  shell.boxAnswers.push('Save Anyway', 'Save Without It')
  expect(await book.sendToEditor()).toEqual({ file, version: 1 })
})

test('a version opens as it was sent, as a book of its own', async () => {
  const { send, write, api, root, stored } = await author()
  await send()
  // A damaged file among the kept copies must be passed over and not spoil the list, which still
  // gives versions 2 and 1.
  write({ 'Chapters/A.md': 'later', '.kvlettrow/handoff/sent-copies/broken.kvbook': 'no pack' })
  await send()
  const copies = await api.sentCopies()
  expect(copies.map(({ version }) => version)).toEqual([2, 1])
  // This path leads back to a copy that does exist, yet it is refused: a plain name from the list
  // is expected, not a path.
  await expect(api.openSentCopy(`../sent-copies/${copies[1]?.file}`)).rejects.toThrow('not a version this book kept')
  const { folder, handoff, sentVersion, bookId } = await api.openSentCopy(copies[1]!.file)
  // It opens beside the original book, with neither a hand-off nor a sent version, so it counts as
  // the author's own.
  expect([dirname(folder), handoff, sentVersion]).toEqual([dirname(root), undefined, undefined])
  expect(basename(folder)).toMatch(/^Tides - as sent, v1 \(/)
  expect(readFileSync(join(folder, 'Chapters/A.md'), 'utf8')).toBe('text of A')
  // The lookahead makes the match fail if the new id begins with the original's, so the two books
  // cannot be taken for one.
  expect(bookId).toMatch(new RegExp(`^(?!${asRecord(stored().meta).id})`))
})

test('what is no review of this book, or no pack, is named and leaves nothing', async () => {
  const { openReview, api, shell, root } = await author()
  const folder = tempFolder({ junk: '{', other: JSON.stringify({ format: 1, title: 'Dunes', edits: [] }), huge: '' })
  // Makes the file 52,428,801 bytes long, one more than the limit of 50 MiB, without writing that
  // much.
  truncateSync(join(folder, 'huge'), 50 * 1024 ** 2 + 1)
  await expect(openReview(join(folder, 'junk'))).rejects.toThrow(NOT_A_REVIEW)
  await expect(openReview(join(folder, 'huge'))).rejects.toThrow('too large to be a review')
  await expect(openReview(join(folder, 'other'))).rejects.toThrow('This review is of “Dunes”, not of “Tides”.')
  // The refused reviews must not even have created the folder.
  expect(existsSync(join(root, '.kvlettrow/assistant'))).toBe(false)

  shell.openAnswers.push([folder], [join(folder, 'junk')])
  await expect(api.openBookFromAuthor()).rejects.toThrow('That is a folder.')
  await expect(api.openBookFromAuthor()).rejects.toThrow('This is not a book an author sent from Folvane')
})

test('a given book becomes the author’s, and is laid over it only after the question', async () => {
  const [marian, ada, given] = await Promise.all([
    author(),
    testHost({ variables: EDITOR }),
    tempBook(chapterFiles('One')),
  ])
  await openProject(ada.host, given.root)
  await expect(marian.book.sendToAuthorFile()).rejects.toThrow('is for editor accounts')
  function take(file: string, replace?: boolean) {
    marian.shell.openAnswers.push([file])
    return marian.api.openBookFromEditor(replace)
  }
  // A pack meant for review is refused here even with replace set.
  await expect(take(await marian.send(), true)).rejects.toThrow('sent to someone to review')

  const file = willSave(ada, 'Given.kvbook')
  await ada.api.forBook(given.root).sendToAuthorFile()
  marian.shell.openAnswers.push([file])
  await expect(marian.api.openBookFromAuthor()).rejects.toThrow('use Editing > Open a Book from an Editor')
  expect(await take(file)).toMatchObject({ how: 'new' })
  const folder = marian.host.book.folder()
  const page = join(folder, 'Chapters/One.md')
  writeFileSync(page, 'mine')
  // The book is already there, so the answer only reports it, and the page keeps the author's own
  // text.
  expect([await take(file), readFileSync(page, 'utf8')]).toMatchObject([{ have: true, folder, changed: null }, 'mine'])
  // Replacing works because the take before it was answered with have for this same pack; the
  // handler remembers that id.
  expect(await take(file, true)).toMatchObject({ how: 'replaced', pages: 1 })
  // The overwritten text must survive in the page's history.
  expect([readFileSync(page, 'utf8'), await historyOf(folder, 'Chapters/One.md')]).toEqual(['text of One', ['mine']])
})

test('the author’s changes are told from a copy whose pages stand in the book’s own folder', async () => {
  const [marian, ada] = await Promise.all([
    author({ folders: { chapters: '' } }, { 'A.md': 'text of A', 'B.md': 'text of B' }),
    testHost({ variables: EDITOR }),
  ])
  // Two rounds send two versions, and the editor ends up with the second copy open.
  for (const text of ['text of B', 'new text of B']) {
    marian.write({ 'B.md': text })
    ada.shell.openAnswers.push([await marian.send()], [tempFolder()])
    await ada.api.openBookFromAuthor()
  }
  // The pages told are those of the first copy, so B shows its older text; A is listed although it
  // did not change.
  expect((await ada.api.authorChanges())?.pages).toEqual({ 'A.md': 'text of A', 'B.md': 'text of B' })
})

test('copies of a book that only ever went as a file know each other, and the book they came from', async () => {
  const [marian, ada] = await Promise.all([author(), testHost({ variables: EDITOR })])
  async function receive() {
    ada.shell.openAnswers.push([await marian.send()], [tempFolder()])
    return (await ada.api.openBookFromAuthor())!
  }
  await receive()
  marian.write({ 'Chapters/B.md': 'new text of B' })
  const second = await receive()
  expect((await ada.api.authorChanges())?.pages?.['Chapters/B.md']).toBe('text of B')

  const back = willSave(ada, 'Back.kvbook')
  await ada.api.forBook(second.folder).sendToAuthorFile()
  const take = () => {
    marian.shell.openAnswers.push([back])
    return marian.api.openBookFromEditor()
  }
  // The editor returned the second version untouched, and the author's book still matches it, so
  // there is nothing to lose and the list is empty.
  expect(await take()).toMatchObject({ have: true, folder: marian.root, changed: [] })
  // The Details that she has written since would be replaced, so nothing may tell her that she loses nothing.
  await marian.book.setBookMeta({ ...marian.host.book.current().meta, description: 'A book about the sea.' })
  expect(await take()).toMatchObject({ have: true, changed: null })
})

test('only a book’s own folder goes to the Trash, and the book is closed first', async () => {
  const { host, root, shell } = await author()
  const editingFolder = join(tempFolder({ 'Editing/note.txt': '' }), 'Editing')
  await host.settings.update({ editingFolder })
  // Of these, only root is a book's own folder: the others are the documents folder, the editing
  // folder and one that does not exist. They are passed over without an error.
  const folders = [host.env.paths.documents, editingFolder, join(root, 'missing'), root]
  expect(await trashFolders(host, folders)).toEqual({ moved: [root], closed: true })
  expect([shell.trashed, (await host.settings.get()).shelf]).toEqual([[root], []])
})
