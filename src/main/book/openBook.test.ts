/*
 * Follows an open book through its life on real folders: opening, reopening after a new start or a
 * crash, closing, proposing places and renaming the folder. `openedBook` gives a host with a book
 * open, `testHost` one without, and a second host with the same `home` stands for the next start.
 * The results are read from the window, the settings, the approved paths and the disk.
 */
import { cpSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { inBookTurn } from '../../core/book/bookTurn'
import { loadProject } from '../../core/book/loadProject'
import { readLink } from '../../core/book/translationLink'
import { originalGoing } from '../../core/exchange/packedOriginal'
import { makeTranslation } from '../../core/translation/makeTranslation'
import { existingDirOrAbove, newBooksFolder } from './dialogs'
import { openProject } from './openBook'

const id = '0a1b2c3d-0000-4000-8000-000000000001'
/**
 * The two fixtures mark a book as a house's in different ways: this one by house.json, the next by
 * the handoff it came with. The first stays off the shelf, the second goes on it.
 */
const HOUSE_COPY = { '.kvlettrow/house.json': JSON.stringify({ bookId: id, houseName: 'Gull' }) }
const SENT_BY_HOUSE = { '.kvlettrow/handoff/handoff.json': JSON.stringify({ id, house: { bookId: id, as: 'author' } }) }

describe('opening', () => {
  test('a book is named in the window, put on the shelf, and there again after a new start', async () => {
    const { root, host, window, home } = await openedBook(chapterFiles('One'))
    expect([window.title, window.representedFile]).toEqual(['Book — Folvane Penmark', root])
    expect(await host.settings.get()).toMatchObject({ shelf: [root], shelfOpened: { [root]: expect.any(Number) } })
    expect(host.book.approved).toContain(root)

    // The new host knows the book only from what the first one has stored.
    const { api } = await testHost({ home })
    expect(await api.reopenLastFolder()).toMatchObject({ folder: root, chapters: [{ name: 'One' }] })
  })

  test('the window’s title tells which of two books that look the same is open', async () => {
    const { root, host, window } = await openedBook(chapterFiles('One'), { meta: { title: 'Tides' } })
    // The copy has the same folder name and the same contents, so just the folder above can tell
    // the two apart.
    const backup = join(dirname(root), 'Old books', 'Book')
    cpSync(root, backup, { recursive: true })
    await openProject(host, backup)
    // The addition to the title may come after `openProject` has returned, so it is waited for.
    await vi.waitFor(() => expect(window.title).toBe('Book · in Old books — Folvane Penmark'))
  })

  test('words that a crash kept from being saved are in History when the book is next opened', async () => {
    // The extra file stands for a write that was cut off before it could replace One.md.
    const { api } = await openedBook({ ...chapterFiles('One'), 'Chapters/One.md.99999999-0123abcd.kvl-tmp': 'last' })
    const [snapshot] = await api.listSnapshots('Chapters/One.md')
    expect(await api.restoreSnapshot('Chapters/One.md', snapshot!.id)).toBe('last')
  })

  test('a renumbering that a crash has cut off is ended when the book is next opened', async () => {
    // A job half done: the first chapter's heading already says 1 while its name still says 7, and
    // the second chapter is untouched.
    const files = { 'Chapters/Chapter 7.md': '# Chapter 1\n', 'Chapters/Chapter 8.md': '# Chapter 8\n' }
    // The marker file tells the opening that a renumbering was under way and has to be finished.
    const { host, read } = await openedBook({ ...files, '.kvlettrow/unfinished.json': '{ "is": "renumbering" }' })
    expect(host.book.current().chapters).toMatchObject([{ name: 'Chapter 1' }, { name: 'Chapter 2' }])
    expect(read('Chapters/Chapter 2.md')).toBe('# Chapter 2\n')
  })

  test('closing the window before the page is drawn does not keep the book closed', async () => {
    const { root } = await tempBook(chapterFiles('One'))
    const { api, window, home } = await testHost({ settings: { lastFolder: root } })
    await api.reopenLastFolder()
    // Closing this early must not pass for a failed opening, or the next start would leave the
    // book closed.
    window.close()
    expect(await (await testHost({ home })).api.reopenLastFolder()).toMatchObject({ folder: root })
  })

  test('a book that another running copy is just opening opens here too', async () => {
    const { root } = await tempBook(chapterFiles('One'))
    // The parent process is sure to be running, so the marker names a live process and does not
    // look like the remains of a crash.
    const data = { 'reopening-book': `${process.ppid} ${root}` }
    const { api } = await testHost({ data, settings: { lastFolder: root } })
    expect(await api.reopenLastFolder()).toMatchObject({ folder: root })
  })

  test('a last book that takes long does not come in place of one that the author has opened meanwhile', async () => {
    const [last, other] = [await tempBook(chapterFiles('One')), await tempBook(chapterFiles('Two'))]
    const { api, host } = await testHost({ settings: { lastFolder: last.root } })
    // Does nothing until the turn begins and the promise's `resolve` takes its place.
    let goOn = () => {}
    // Holds the book's turn until `goOn` is called, so that other work that needs it has to wait.
    const reopened = inBookTurn(last.root, () => new Promise<void>((resolve) => (goOn = resolve)))
    // Gives the reopening something to finish that needs the turn held above, so it stops at a
    // known point.
    last.write({ '.kvlettrow/unfinished.json': '{ "is": "renumbering" }' })
    const answer = api.reopenLastFolder()
    // The marker file shows that the reopening has begun; opening the other book sooner would not
    // test the overlap.
    await expect.poll(() => existsSync(join(host.env.dataFolder, 'reopening-book'))).toBe(true)
    await openProject(host, other.root)
    goOn()
    await reopened
    // The late book is dropped: its call answers null, and the book that the author opened stays.
    expect([await answer, host.book.folder()]).toEqual([null, other.root])
  })

  test('a last book that is gone opens nothing, and is tried again next time', async () => {
    const lastFolder = join(tempFolder(), 'Gone')
    const { api, host } = await testHost({ settings: { lastFolder } })
    expect(await api.reopenLastFolder()).toBeNull()
    // The path is kept, so a folder that comes back, say on a drive that is connected later, can
    // open at the next start.
    expect((await host.settings.get()).lastFolder).toBe(lastFolder)
  })

  test('a cancelled dialog or a folder that fails leaves the open book open', async () => {
    const { api, shell, root, host } = await openedBook()
    // No answer is queued, so the dialog counts as cancelled.
    expect(await api.openFolder()).toBeNull()
    shell.openAnswers.push([join(root, 'nowhere')])
    await expect(api.openFolder()).rejects.toThrow()
    expect(host.book.folder()).toBe(root)
    // The dialog starts in the parent of the last book, beside it and not inside it.
    expect(shell.openDialogs.at(-1)).toMatchObject({ title: 'Open Book', pick: 'folder', startAt: dirname(root) })
  })

  test('settings that cannot be written keep nobody from a book', async () => {
    const { host } = await testHost()
    const { root } = await tempBook()
    // Every write of the settings fails, so neither the shelf nor the last folder can be stored,
    // and the book must open all the same.
    vi.spyOn(host.settings, 'update').mockRejectedValue(new Error('The disk is full.'))
    vi.spyOn(console, 'error').mockImplementationOnce(() => {})
    expect(await openProject(host, root)).toBe(host.book.current())
  })

  test.each([
    [HOUSE_COPY, 'Book · Managed by Gull — Folvane Penmark', 0],
    [SENT_BY_HOUSE, 'Book · Managed by Pellow Press — Folvane Penmark', 1],
  ])('a house’s book says so in the title (%#)', async (files, title, shelved) => {
    const { window, host } = await openedBook(files)
    expect(window.title).toBe(title)
    expect((await host.settings.get()).shelf).toHaveLength(shelved)
  })

  test('a journal stays off the shelf and takes entries only', async () => {
    const { host, api, window } = await testHost()
    // The folder lies under `journalsRoot`, which is what makes it a journal here.
    writeFiles(host.env.journalsRoot, { 'Diary/Journal/Monday.md': '' })
    await openProject(host, join(host.env.journalsRoot, 'Diary'))
    expect((await host.settings.get()).shelf).toEqual([])

    const page = { name: 'Tuesday', kind: 'chapter', text: '' } as const
    await expect(api.createPage({ ...page, section: 'book' })).rejects.toThrow('A journal holds journal entries only.')
    await expect(api.movePage('Journal/Monday.md', 'notes')).rejects.toThrow('A journal holds journal entries only.')
    await api.chapterContextMenu('Journal/Monday.md')
    // `toMatchObject` compares the length of arrays too, so an additional menu entry would fail
    // the test.
    expect(window.popUps[0]).toMatchObject([{ id: 'rename' }, { id: 'history' }, 'separator', { id: 'delete' }])
    expect((await api.createPage({ ...page, section: 'journal' })).file).toBe('Journal/Tuesday.md')
    // The journal was opened last, so the search arrives at `journalsRoot`. `isForBooks` turns it
    // down, since a folder made in there would be a journal, and Documents is left.
    expect(await newBooksFolder(host)).toBe(host.env.paths.documents)
  })

  test('the folder above opens when the illustrations lie there', async () => {
    const { api, root, write } = await openedBook({ 'Chapters/One.md': '<!-- ILLUS: a.png -->' })
    // The picture does not exist yet, so the folder above is no better and the open book stays.
    expect(await api.openBookAbove()).toBeNull()
    write({ '../Illustrations/a.png': '' })
    expect(await api.openBookAbove()).toMatchObject({ folder: dirname(root) })
    // Seen from the folder above, the same page finds its picture: one in all, none missing.
    expect(await api.checkPictures()).toMatchObject({ total: 1, missing: [] })
  })

  test('once the book is closed, requests are refused or answer that there is nothing', async () => {
    const { api, window } = await openedBook(chapterFiles('One'))
    await api.closeBook()
    expect([window.title, window.representedFile]).toEqual(['Folvane Penmark', ''])
    await expect(api.readChapter('Chapters/One.md')).rejects.toThrow('No book folder is open.')
    await expect(api.renameBookFolder('New')).rejects.toThrow('Open the book first.')
    // These only look something up, so without a book they answer null or 0 where the requests
    // above throw.
    const quiet = [api.refreshProject(), api.checkPictures(), api.openBookAbove(), api.typedChapterNumbers()]
    expect(await Promise.all(quiet)).toEqual([null, null, null, 0])
  })
})

describe('places', () => {
  test('only what the author chose, or was offered, is approved', async () => {
    const { api, host, shell } = await testHost()
    shell.openAnswers.push(['/chosen'])
    expect([await api.chooseFolder('Where?'), await api.chooseFolder('Where?')]).toEqual(['/chosen', null])
    expect(await api.defaultBookLocation()).toBe(host.env.paths.documents)
    // The cancelled dialog added nothing. The default place is in the set because it was offered,
    // and a set keeps the order in which things were added.
    expect([...host.book.approved]).toEqual(['/chosen', host.env.paths.documents])
  })

  test('a new book is not offered a place among the journals, where it would be one', async () => {
    const { api, host } = await testHost()
    // Makes the journal the last folder, so that its parent would be the first place to propose.
    await api.openMyJournal()
    expect(await api.defaultBookLocation()).toBe(host.env.paths.documents)
  })

  test('a dialog starts in the nearest folder that still exists, but not at the root', async () => {
    const folder = tempFolder()
    // Neither `a/b` nor `a` exists, so the walk goes up two steps to the temporary folder.
    expect(await existingDirOrAbove(join(folder, 'a', 'b'), 'fallback')).toBe(folder)
    // `/no such` is missing too. The loop then stops at `/`, which is its own `dirname`, and the
    // fallback is returned.
    expect(await existingDirOrAbove('/no such/folder', 'fallback')).toBe('fallback')
  })

  test('new books go beside the first book on the shelf whose place is fit', async () => {
    const { host } = await testHost()
    const books = tempFolder()
    const copies = join(books, 'Tides (editor’s copies)')
    for (const folder of [host.env.journalsRoot, copies]) mkdirSync(folder, { recursive: true })
    // The parents are tried in order: the journals and the copies folder are unfit, `/gone` does
    // not exist, and the parent of C is taken. C itself need not exist, because just its parent is
    // looked at.
    const shelf = [join(host.env.journalsRoot, 'A'), join(copies, 'Tides v1'), '/gone/B', join(books, 'C')]
    await host.settings.update({ shelf })
    expect(await newBooksFolder(host)).toBe(books)
  })
})

describe('renaming the folder', () => {
  test('the shelf, the title, the watcher and the next save follow it', async () => {
    const { api, host, root, window, read, write } = await openedBook(chapterFiles('One'))
    // The book stands in the middle of the shelf to show that a rename keeps its place there.
    await host.settings.update({ shelf: ['/first', root, '/last'] })
    const folder = join(dirname(root), 'Tides')
    // The leading “../” must not lead out of the parent folder: the book ends up as Tides, beside
    // its old place.
    expect(await api.renameBookFolder('../Tides')).toMatchObject({ folder, title: 'Tides' })
    expect(await host.settings.get()).toMatchObject({ lastFolder: folder, shelf: ['/first', folder, '/last'] })
    // The old path leaves `approved` as the new one comes in.
    expect([window.title, [...host.book.approved]]).toEqual(['Tides — Folvane Penmark', [folder]])

    await api.saveChapter('Chapters/One.md', 'new')
    expect(read('../Tides/Chapters/One.md')).toBe('new')
    // Written after the rename, so an event for it shows that the watcher now looks at the new
    // folder.
    write({ '../Tides/Chapters/Two.md': '' })
    await expect.poll(() => JSON.stringify(window.events('book-changed'))).toMatch('Chapters/Two.md')
  })

  test('its translations follow it, but a link that this computer did not seal is left alone', async () => {
    const { api, host, root } = await openedBook(chapterFiles('One'))
    const translate = (language: string) => makeTranslation(host.book.current(), language)
    // Three cases: a translation beside the book, one that is moved elsewhere and can be found
    // through the shelf, and one whose link is changed below.
    const [beside, shelved, forged] = [await translate('es'), join(tempFolder(), 'Moved'), await translate('de')]
    renameSync(await translate('fr'), shelved)
    await host.settings.update({ shelf: [root, shelved, '/gone'] })
    // Another `madeAt` is enough to make the link differ from the one that was sealed.
    const link = { ...(await readLink(forged)), madeAt: 1 }
    writeFiles(forged, { '.kvlettrow/translation.json': JSON.stringify(link) })

    await api.renameBookFolder('Tides')
    // The original is found from both translations under its new folder name, with its one page.
    for (const folder of [beside, shelved])
      expect(await originalGoing(await loadProject(folder))).toMatchObject({ goes: true, pages: 1 })
    expect(await readLink(forged)).toEqual(link)
  })

  test('its translations know its pages by their new names', async () => {
    const { api, host, shell } = await openedBook(chapterFiles('One', 'Two'))
    const translation = await makeTranslation(host.book.current(), 'es')
    await host.settings.update({ shelf: [translation] })
    await api.renameChapter('Chapters/One.md', 'Uno')
    // Two takes the name that One has just given up, so the link has to follow each rename in
    // turn; looking pages up by name would mix them up.
    await api.renameChapter('Chapters/Two.md', 'One')
    host.quit(() => {})
    // The link is read after quitting has ended, by which time the new names must be on the disk.
    await vi.waitUntil(() => shell.ended, { interval: 1 })
    // The keys keep the names from when the translation was made, and the values are the present
    // ones: “Chapters/One.md” is a different page on each side.
    expect((await readLink(translation))?.pages).toEqual({
      'Chapters/One.md': 'Chapters/Uno.md',
      'Chapters/Two.md': 'Chapters/One.md',
    })
  })

  // “Book” is the name that the folder has already, and “Taken” belongs to a folder beside it.
  test.each(['Book', 'Taken'])('after the name %s has changed nothing, the book is watched again', async (name) => {
    const { api, host, root, window, write } = await openedBook({ '../Taken/a': '' })
    // The `catch` is there for “Taken”, which is refused; “Book” may simply resolve.
    await api
      .renameBookFolder(name)
      .catch((failure) => expect(failure.message).toMatch('already a folder named “Taken”'))
    expect(host.book.folder()).toBe(root)
    // If the watcher had been stopped for the rename and not started again, this file would go
    // unnoticed.
    write({ 'new.md': '' })
    await expect.poll(() => window.events('book-changed')).toEqual([{ files: ['new.md'] }])
  })

  test.each(['the shelf', 'book.json'])(
    'when %s fails after the move, the open book is where the folder is',
    async (what) => {
      const { api, host, root, window, read } = await openedBook(chapterFiles('One'))
      // Just the first update fails, and by then the folder has been moved.
      if (what === 'the shelf') vi.spyOn(host.settings, 'update').mockRejectedValueOnce(new Error('The disk is full.'))
      else {
        // A folder takes the place of book.json, so it cannot be read or written as a file.
        rmSync(join(root, 'book.json'))
        renameSync(tempFolder(), join(root, 'book.json'))
      }
      await expect(api.renameBookFolder('Tides')).rejects.toThrow()
      // The event goes out in spite of the failure, so the window learns that its book has
      // changed.
      expect(window.events('book-changed')).toContainEqual({ files: ['book.json'] })
      expect(await api.saveChapter('Chapters/One.md', 'new')).toMatchObject({ ok: true })
      // The move is not undone: the error reaches the caller, yet the save lands in the new
      // folder.
      expect(read('../Tides/Chapters/One.md')).toBe('new')
    },
  )

  test.each([HOUSE_COPY, SENT_BY_HOUSE])('a copy keeps the names that it came with (%#)', async (files) => {
    const { api } = await openedBook(files)
    await expect(api.renameBookFolder('Mine')).rejects.toThrow("This copy's folder is kept as it was sent.")
    // Passing null counts as a change of the name too, and is refused like any other.
    await expect(api.setBookNamed(null)).rejects.toThrow("This copy's name is kept by whoever sent it.")
  })
})
