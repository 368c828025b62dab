/*
 * Runs the book's commands against temporary folders. `openedBook` makes and opens a book, `api`
 * sends commands the way a window would, and `window.transport` sends raw arguments that the typed
 * calls would not take. The tests then compare the answer with the files on disk, the page's
 * history or the open book held by `host`, while `shell` records dialogs and opened paths.
 * Commands that give no answer are awaited by polling that record.
 */
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { pngHeader } from '../../../test/support/docx'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, historyOf, pageNames } from '../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { FOLDER_GONE, folderGoneOnSave } from '../../shared/book/folders'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'

const ONE = 'Chapters/One.md'
const TWO = 'Chapters/Two.md'

describe('the text of pages', () => {
  test('a page is read, saved, and brought back from its history', async () => {
    const { api, read } = await openedBook(chapterFiles('One'))
    expect(await api.readChapter(ONE)).toBe('text of One')
    expect(await api.saveChapter(ONE, 'new')).toMatchObject({ ok: true })
    expect(await api.readAllChapters()).toMatchObject([{ file: ONE, text: 'new' }])
    const [snapshot] = await api.listSnapshots(ONE)
    // The array is filled from left to right, so the file is read only after the restore has
    // finished: the old text is both answered and written back.
    expect([await api.restoreSnapshot(ONE, snapshot!.id), read(ONE)]).toEqual(['text of One', 'text of One'])
    await api.rememberPage(ONE)
    expect((await api.refreshProject())?.lastPage).toBe(ONE)
  })

  test('reading for another purpose does not let a stale text over a newer one', async () => {
    const { api, write, read } = await openedBook(chapterFiles('One'))
    await api.readChapter(ONE)
    write({ [ONE]: 'theirs' })
    // With `false`, the text is read without becoming the one that a later save is compared with.
    // The page is still held against 'text of One', so the save below meets 'theirs' as a foreign
    // change.
    expect(await api.readChapter(ONE, false)).toBe('theirs')
    await Promise.all([api.readAllChapters(), api.typedChapterNumbers(), api.checkPictures(), api.renumberChapters()])
    expect(await api.chapterChangedOnDisk(ONE)).toBe(true)
    expect(await api.saveChapter(ONE, 'mine')).toMatchObject({ ok: false, changedElsewhere: true })
    // The third argument lets the author's text win over the change on disk.
    await api.saveChapter(ONE, 'mine', true)
    expect(read(ONE)).toBe('mine')
  })

  test('a page that is not there is refused in words', async () => {
    const { api, root } = await openedBook(chapterFiles('One'))
    rmSync(join(root, ONE))
    await expect(api.readChapter(ONE)).rejects.toThrow('Its file is no longer in the book’s folder.')
    // The page is as absent as before, but now its folder is too, and the handler tells these two
    // cases apart after the read has found nothing.
    rmSync(root, { recursive: true })
    await expect(api.readChapter(ONE)).rejects.toThrow('This book’s folder is not where it was')
  })

  test('words are saved once a disk that left an empty folder behind is back', async () => {
    const { api, root, read } = await openedBook(chapterFiles('One'))
    await api.readChapter(ONE)
    renameSync(root, `${root} on its disk`)
    // The path exists again but holds no book, so finding a folder there must not count as finding
    // the book.
    mkdirSync(root)
    await expect(api.refreshProject()).rejects.toThrow(FOLDER_GONE)
    expect(await api.saveChapter(ONE, 'mine')).toEqual({ ok: false, error: folderGoneOnSave(root) })

    // The empty folder has to go first, since its name is the one that the real folder takes back.
    rmSync(root, { recursive: true })
    renameSync(`${root} on its disk`, root)
    expect([await api.saveChapter(ONE, 'mine'), read(ONE)]).toMatchObject([{ ok: true }, 'mine'])
  })

  test('a copy is kept unless it is blank', async () => {
    const { api, root } = await openedBook(chapterFiles('One'))
    await api.keepCopy(ONE, 'unsaved')
    await api.keepCopy(ONE, ' \n')
    expect(await historyOf(root, ONE)).toEqual(['unsaved'])
  })

  test.each(['Chapters/../../secret.md', '.kvlettrow/a.md', 'Publish/a.md', 'Chapters/AGENTS.md', 7])(
    'no request takes %j for a page, and nothing is asked',
    async (file) => {
      // This file lies beside the book's folder, which is where 'Chapters/../../secret.md' leads:
      // one step up to the book, one more out of it.
      const { window, shell, read } = await openedBook({ '../secret.md': 'secret' })
      const channels = `read-chapter remember-page save-chapter chapter-changed-on-disk chapter-shown keep-copy list-snapshots
        restore-snapshot delete-chapter chapter-context-menu rename-chapter move-page set-page-kind set-page-start
        set-page-side set-page-status set-page-left-out set-page-spaced set-page-numbered`
      // The names stand on several lines, so they are split at any run of whitespace. The channel
      // is also passed as the message, to tell which one failed.
      for (const channel of channels.split(/\s+/))
        await expect(window.transport.request(channel, [file, 'text']), channel).rejects.toThrow(
          `Not a book file: ${file}`,
        )
      // Some of these commands would ask a question or pop up a menu, so the empty lists show that
      // the path was refused before that.
      expect([shell.boxes, window.popUps, read('../secret.md')]).toEqual([[], [], 'secret'])
    },
  )

  test('what is no text or no list is refused', async () => {
    const { window } = await openedBook(chapterFiles('One'))
    await expect(window.transport.request('save-chapter', [ONE, null])).rejects.toThrow('Invalid content')
    await expect(window.transport.request('reorder-chapters', [ONE])).rejects.toThrow('Invalid page order')
  })
})

test('every change is answered with the new book, which becomes the open one', async () => {
  // The contents page is there to be left out of the challenge's baseline: 'text of One' and 'text
  // of Two' give 3 + 3 = 6 words, where its own two would make 8.
  const { api, host, project } = await openedBook(
    { ...chapterFiles('One', 'Two'), 'Chapters/Contents.md': 'not counted' },
    { frontMatter: { 'Contents.md': 'contents' }, order: ['One.md', 'Two.md'] },
  )
  const setup = { ...DEFAULT_PAGE_SETUP, fontFamily: 'Lora' }
  // Matches the first page by its index. An array in its place would also have to match the number
  // of pages.
  const first = (page: object) => ({ chapters: { 0: page } })
  // Functions, so that a change starts only when the loop reaches it. The order matters: TWO is
  // the first page from the reordering on, and its old path is no longer used once it is renamed
  // to Three.
  const steps: [() => Promise<object>, object][] = [
    [() => api.setChallenge({ start: '2026-02-01', days: 30, words: 900 }), { challenge: { days: 30, baseline: 6 } }],
    [() => api.reorderChapters([TWO, ONE]), first({ file: TWO })],
    [() => api.setPageSide(TWO, 'left'), first({ side: 'left' })],
    [() => api.setPageSpaced(TWO, true), first({ spaced: true })],
    [() => api.setPageStatus(TWO, 'done'), first({ status: 'done' })],
    [() => api.setPageNumbered(TWO, false), first({ unnumbered: true })],
    [() => api.setPageLeftOut(TWO, true), first({ leftOut: true })],
    [() => api.setPageKind(TWO, 'part'), first({ kind: 'part' })],
    [() => api.setPageStart(TWO, 2), first({ start: 2 })],
    [async () => (await api.renameChapter(TWO, 'Three')).project, first({ name: 'Three' })],
    [async () => (await api.movePage(ONE, 'notes')).project, { notes: [{ name: 'One' }] }],
    [() => api.setPageSetup(setup), { pageSetup: setup }],
    [() => api.setBookSettings(DEFAULT_PAGE_SETUP, { ...project.style, dropCap: 3 }), { style: { dropCap: 3 } }],
    [() => api.setBookMeta({ ...project.meta, author: 'Liv' }), { meta: { author: 'Liv' } }],
    [() => api.setBookNamed({ folder: 'Book', draft: 'Tides' }), { named: { draft: 'Tides' } }],
    [() => api.setFormat('classic'), { format: 'classic' }],
  ]
  for (const [change, expected] of steps) {
    const answer = await change()
    expect(answer).toMatchObject(expected)
    // A handler that answered with the new book without adopting it would fail here.
    expect(host.book.current()).toEqual(answer)
  }
  // The default setup was saved after Lora and has not displaced it, since the setting is updated
  // only when a setup names a font.
  expect((await host.settings.get()).lastBookFont).toBe('Lora')
})

test('the pages of adopted part folders can be saved at once', async () => {
  const { api } = await openedBook({ 'Chapters/01 Dawn/A.md': '', 'Chapters/02 Dusk/B.md': '' })
  expect(pageNames(await api.adoptPartFolders())).toEqual(['Dawn', 'A', 'Dusk', 'B'])
  // The path is the one from before the adoption, so the files have stayed in their folders. It
  // passes as a page only because the adopted book is already the open one.
  expect(await api.saveChapter('Chapters/02 Dusk/B.md', 'new')).toMatchObject({ ok: true })
})

describe('pictures', () => {
  test('only the copy that was just imported for the cover can be discarded', async () => {
    const { api, shell, host } = await openedBook({ 'Cover/old.pdf': 'in use' })
    shell.openAnswers.push([join(tempFolder({ 'new.pdf': 'locked' }), 'new.pdf')])
    await api.importImage('cover')
    // Of these three paths only the last came from the import above, so it alone may disappear.
    for (const file of ['Cover/old.pdf', 'book.json', 'Cover/new.pdf']) await api.discardCoverImport(file)
    expect(readdirSync(join(host.book.folder(), 'Cover'))).toEqual(['old.pdf'])
  })

  test('a chosen picture is copied in and can be edited, and the next dialog starts where it lay', async () => {
    const { api, shell, host } = await openedBook()
    const photos = tempFolder({ 'sea.png': pngHeader(9) })
    // Two answers for three dialogs: the last import finds none left and gives `null`, as when the
    // author cancels.
    shell.openAnswers.push([join(photos, 'sea.png')], [join(photos, 'sea.png')])
    expect([await api.importImage('illustrations'), await api.importCoverFile()]).toEqual(['sea.png', 'Cover/sea.png'])
    expect(await api.importImage('cover')).toBeNull()
    // The first recorded dialog came before these imports, so it is skipped. The pictures folder
    // is only the starting point until a file has been chosen elsewhere.
    expect(shell.openDialogs.slice(1).map(({ title, startAt }) => [title, startAt])).toEqual([
      ['Insert Picture', host.env.paths.pictures],
      ['Choose the Printed Cover', photos],
      ['Choose Cover Image', photos],
    ])

    // The edited copy keeps the name of its source and the edit itself, so that the picture can be
    // edited again from the original.
    const copy = await api.savePagePicture('sea.png', new Uint8Array(8), 'jpg', 'illustrations', { turn: 1 })
    expect(await api.readPagePicture(copy, 'illustrations')).toMatchObject({ from: 'sea.png', edit: { turn: 1 } })
  })

  test('the seal is copied to the cover', async () => {
    const { api, host, root } = await openedBook()
    // The path is relative, so the tests have to be started from the project's root.
    const seal = readFileSync('src/renderer/public/brand/kv-seal-mono.png')
    writeFiles(host.env.outFolder, { 'pages/brand/kv-seal-mono.png': seal })
    expect(readFileSync(join(root, await api.houseMark())).equals(seal)).toBe(true)
  })
})

describe('showing files', () => {
  test('the newest published file, else the folder, else how to get one', async () => {
    const { api, shell, root, write } = await openedBook()
    shell.chooseMenuItem('Show Published File in Folder')
    await expect.poll(() => shell.boxes).toMatchObject([{ message: 'Nothing has been published yet.' }])
    // The cases run from the last resort to the first choice, each adding what the one before it
    // lacked: nothing, an empty folder, a published file.
    mkdirSync(join(root, 'Publish'))
    api.showPublished()
    await expect.poll(() => shell.openedPaths).toEqual([join(root, 'Publish')])
    write({ 'Publish/Tides.epub': '' })
    api.showPublished()
    await expect.poll(() => shell.shownInFolder).toEqual([join(root, 'Publish/Tides.epub')])
  })

  test('a link in the place of that folder is not opened', async () => {
    const { api, shell, root } = await openedBook()
    symlinkSync(join(tempFolder({ 'Game.app/Contents/Info.plist': '' }), 'Game.app'), join(root, 'Publish'))
    api.showPublished()
    // Waiting for the box first gives the empty list below its meaning: by then the command has
    // made its choice.
    await expect.poll(() => shell.boxes).toMatchObject([{ message: 'Nothing has been published yet.' }])
    expect(shell.openedPaths).toEqual([])
  })

  test('without a file manager, a box tells where the file is', async () => {
    const { api, shell, root, write } = await openedBook()
    // Replaces the recording function by one that fails, so that `show` falls back to its box.
    shell.showInFolder = () => Promise.reject(new Error('No program.'))
    write({ 'Publish/Tides.epub': '' })
    api.showPublished()
    await expect.poll(() => shell.boxes[0]?.detail).toContain(join(root, 'Publish/Tides.epub'))
  })

  test('a page can point only at the book, what it published, and its cover', async () => {
    const { api, shell, root } = await openedBook()
    // The refused paths come first, so a wrongly accepted one would stand ahead of the expected
    // three. 'Published/a.pdf' shares only the beginning of a folder name, and the empty string
    // stands for the book's folder itself.
    for (const path of [
      'Publish',
      'Publish/../Journal/a.md',
      'Published/a.pdf',
      '..',
      'Publish/a.pdf',
      'Cover/a.jpg',
      '',
    ])
      api.showInFolder(`${root}/${path}`)
    await expect.poll(() => shell.shownInFolder).toEqual([join(root, 'Publish/a.pdf'), join(root, 'Cover/a.jpg'), root])
  })
})
