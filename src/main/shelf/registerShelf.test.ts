import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { type BookFiles, editorsCopy, translationOf, writeBooks } from '../../../test/support/shelvedBooks'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { type TestHost, testEnvironment, testHost } from '../../../test/support/testHost'
import type { BookMenuOffer } from '../../shared/channels/shelf'
import { openProject } from '../book/openBook'
import { bookFoldersOn } from '../settings/bookFolders'

const ID = '0a1b2c3d-0000-4000-8000-00000000000a'

/**
 * The folders go on the shelf in the order of the keys, which the tests on order rely on.
 */
async function shelved<Name extends string>(books: Record<Name, BookFiles>) {
  const folders = writeBooks(books)
  return { ...(await testHost({ settings: { shelf: Object.values(folders) } })), folders }
}

const names = async ({ api }: TestHost) => (await api.shelfList()).map(({ folder }) => basename(folder))

describe('the search', () => {
  test('shelves the books in Documents once; a removed one stays off until it is opened again', async () => {
    const app = await testHost()
    const { api, host, shell } = app
    const { Tides } = writeBooks({ Tides: {} }, host.env.paths.documents)
    expect(await names(app)).toEqual(['Tides'])
    // Salt is written after the first listing. That listing already ran the one automatic search
    // for this account, so Salt stays unseen until a search is asked for.
    writeBooks({ Salt: {} }, host.env.paths.documents)
    expect(await names(app)).toEqual(['Tides'])

    await api.shelfOpen(Tides)
    // Removing the open book also closes it and clears lastFolder.
    expect(await api.shelfRemove(Tides)).toEqual({ books: [], closed: true })
    expect([host.book.get(), (await host.settings.get()).lastFolder]).toEqual([undefined, undefined])
    await expect(api.shelfOpen(Tides)).rejects.toThrow('That book is not on your shelf. Add it first.')
    // One and not two: Salt is new, but Tides was removed by hand and is passed over.
    expect(await api.bookFoldersFind()).toEqual({ added: 1 })
    expect(await names(app)).toEqual(['Salt'])

    // Opening Tides from its folder lifts that mark. With the shelf then emptied, the search finds
    // both books again.
    shell.openAnswers.push([Tides])
    await api.openFolder()
    await host.settings.update({ shelf: [] })
    expect(await api.bookFoldersFind()).toEqual({ added: 2 })
  })

  test('adds only as many books as there is room for', async () => {
    // The shelf holds 200. These 198 folders do not exist but still take up room, so two of the
    // three books fit, and a second search adds none.
    const shelf = Array.from({ length: 198 }, (_, place) => `/gone/${place}`)
    const { api, host } = await testHost({ settings: { shelf } })
    writeBooks({ A: {}, B: {}, C: {} }, host.env.paths.documents)
    expect([await api.bookFoldersFind(), await api.bookFoldersFind()]).toEqual([{ added: 2 }, { added: 0 }])
  })

  test('keeps its list of folders, and never replaces one that cannot be read', async () => {
    const { api, host, shell } = await testHost()
    const { documents, appData } = host.env.paths
    const [other, file] = [tempFolder(), join(appData, 'Folvane Shared', 'book-folders.json')]
    // The trailing slash must go, or Documents would count as a second folder beside the one
    // already there.
    shell.openAnswers.push([`${documents}/`], [other])
    // Adding a folder that is already in the list writes no file.
    expect([await api.bookFoldersAdd(), existsSync(file)]).toEqual([{ on: true, folders: [documents] }, false])
    await api.bookFoldersAdd()

    // A folder in the file's place makes reading fail in another way than a missing file does. The
    // removal must then refuse, or it would write a fresh list over the held one.
    renameSync(file, `${file}.held`)
    mkdirSync(file)
    await expect(api.bookFoldersRemove(documents)).rejects.toThrow('could not be read just now')
    rmSync(file, { recursive: true })
    renameSync(`${file}.held`, file)

    expect((await api.bookFoldersRemove(documents)).folders).toEqual([other])
    // Removing the last folder leaves an empty list; Documents does not come back by itself.
    expect((await api.bookFoldersRemove(other)).folders).toEqual([])
  })

  // A data folder inside the temporary folder turns the search off. One whose path merely begins
  // with the same letters does not, so the comparison must respect folder borders. The last case
  // shows that the test variable wins over the fake account.
  test.each([
    [{ MRVA_ACCOUNT_FAKE: '1' }, false],
    [{ MRVA_NO_BOOK_FOLDERS: '1' }, false],
    [{ MRVA_USER_DATA: join(tmpdir(), 'data') }, false],
    [{ MRVA_USER_DATA: `${tmpdir()}-not` }, true],
    [{ MRVA_ACCOUNT_FAKE: '1', MRVA_BOOK_FOLDERS_TEST: '/somewhere' }, true],
  ])('with %o it is on: %s', (variables, on) => {
    expect(bookFoldersOn(testEnvironment({ variables }))).toBe(on)
  })
})

describe('the list', () => {
  test('tells what can be read of each book, and changes none', async () => {
    // Whole has untidy values on purpose: spaces to collapse, an id in capitals, a cover path that
    // leaves the book, and a chapter marked plain, whose words do not count.
    const { api, folders } = await shelved({
      Whole: {
        meta: { title: ' The  Tides ', author: 'Ann', id: ID.toUpperCase(), seriesName: 'Sea', cover: '../x.png' },
        keys: { done: { at: 5 }, pageSetup: { size: 'a4' }, plain: ['Thanks.md'] },
        files: { 'Chapters/Thanks.md': 'Not counted', 'Cover/cover-design.json': '{"background":"#AA0000"}' },
      },
      'My Novel/Draft': { files: { 'book.json': '{"meta":{"author":"Bo"}}' } },
      Damaged: { files: { 'book.json': '{"meta":' } },
      Gone: {},
    })
    // Only the folder goes, not the shelf entry, so the book must still be listed, with found
    // false.
    rmSync(folders.Gone, { recursive: true })
    // Draft says little as a title, so the folder above it names the book. Damaged JSON falls back
    // to the folder name too, and the book still counts as found.
    expect(await api.shelfList()).toMatchObject([
      {
        title: 'The Tides',
        words: 3,
        bookId: ID,
        series: 'Sea',
        size: 'a4',
        cover: null,
        background: '#AA0000',
        shelf: { is: 'completed', at: 5 },
      },
      { title: 'My Novel', author: 'Bo', words: null, changed: null },
      { title: 'Damaged', found: true, words: null },
      { title: 'Gone', found: false },
    ])
    expect(await api.shelfInfo(folders['My Novel/Draft'])).toMatchObject({ opened: false })
    // Listing and looking up must leave book.json as it was, byte for byte, even where most of it
    // is absent.
    expect(readFileSync(join(folders['My Novel/Draft'], 'book.json'), 'utf8')).toBe('{"meta":{"author":"Bo"}}')
    await expect(api.shelfOpen(folders.Gone)).rejects.toThrow('folder is not where it was')

    // Four words and one make 5; the plain chapter is still left out.
    writeFiles(folders.Whole, { 'Chapters/One.md': 'The tide came in.', 'Chapters/Two.md': 'Out.' })
    expect((await api.shelfList())[0]?.words).toBe(5)
  })

  test('scales a cover once, also across a restart, and again when it changes', async () => {
    const { api, shell, folders, home } = await shelved({
      Tides: { meta: { cover: 'front.png' }, files: { 'front.png': 'one' } },
      Linked: { meta: { cover: 'front.png' } },
    })
    // The link leads out of its own book, so that cover must stay null although the picture itself
    // is readable.
    symlinkSync(join(folders.Tides, 'front.png'), join(folders.Linked, 'front.png'))
    const toJpeg = vi.fn(async (bytes: Uint8Array) => bytes)
    shell.pictures = { size: async () => ({ width: 600, height: 900 }), toJpeg }
    const covers = async (from = api) => (await from.shelfList()).map(({ cover }) => cover)
    // The picture's bytes pass through toJpeg unchanged, so the expected cover can be written down
    // directly.
    const one = [`data:image/jpeg;base64,${btoa('one')}`, null]

    // Covers may be null at first, so the listing is repeated until they arrive. Two listings at
    // once also check that they share the work.
    await vi.waitFor(async () => expect(await Promise.all([covers(), covers()])).toEqual([one, one]))
    // A second host on the same home plays the restart and must find the scaled cover already
    // stored.
    expect(await covers((await testHost({ home })).api)).toEqual(one)
    // One call for all those listings. 600 by 900 scaled to a width of 280 gives a height of 420.
    expect(toJpeg.mock.calls).toEqual([[expect.anything(), { size: { width: 280, height: 420 }, quality: 82 }]])
    writeFiles(folders.Tides, { 'front.png': 'other' })
    await vi.waitFor(async () => expect((await covers())[0]).toContain(btoa('other')))
  })

  test('does not wait for a slow cover, and tells the window when it is ready', async () => {
    const { api, shell } = await shelved({ Tides: { meta: { cover: 'front.png' }, files: { 'front.png': 'one' } } })
    // The promise stays open until finish is called, so the test decides when scaling ends.
    let finish = (_: Uint8Array) => {}
    const scaled = new Promise<Uint8Array>((resolve) => (finish = resolve))
    shell.pictures = { size: async () => ({ width: 600, height: 900 }), toJpeg: () => scaled }
    // Listening starts before the listing, so the message cannot be missed.
    const told = new Promise((resolve) => api.onShelfChanged(resolve))
    expect(await api.shelfList()).toMatchObject([{ words: 3, cover: null }])
    finish(Buffer.from('one'))
    await told
    expect((await api.shelfList())[0]?.cover).toContain(btoa('one'))
  })

  test('has one of an editor’s copies, and opening a newer one drops the older', async () => {
    // The version “x” is no number; that copy ranks lowest but still counts among the three.
    const { api, host, folders } = await shelved({ One: editorsCopy('x'), Three: editorsCopy(3), Two: editorsCopy(2) })
    expect(await api.shelfList()).toMatchObject([{ folder: folders.Three, version: 3, versions: 3 }])
    // The open copy is listed although version 3 is newer. Opening version 2 dropped the older
    // copy from the shelf, so two versions remain.
    await api.shelfOpen(folders.Two)
    expect(await api.shelfList()).toMatchObject([{ folder: folders.Two, version: 2, versions: 2, open: true }])
    // Opening version 3 drops version 2 as well, and the shelf itself, not just the list, holds
    // one folder.
    await api.shelfOpen(folders.Three)
    expect((await host.settings.get()).shelf).toEqual([folders.Three])
  })

  test('takes in the connector’s translations of shelf books only', async () => {
    const app = await shelved({ Tides: {} })
    const made = writeBooks({
      Mareas: translationOf(app.folders.Tides, 'es'),
      Stray: translationOf(tempFolder(), 'es'),
    })
    // Of four entries one is taken: Stray translates a book that is not on the shelf, Mareas is
    // named twice, and “relative” is no full path.
    const list = [made.Mareas, made.Stray, made.Mareas, 'relative'].map((folder) => ({ folder }))
    writeFiles(app.dataFolder, { 'connector-made.json': JSON.stringify(list) })
    expect(await names(app)).toEqual(['Mareas', 'Tides'])
    // The file is gone once it has been taken in, so its books are not shelved a second time.
    expect(existsSync(join(app.dataFolder, 'connector-made.json'))).toBe(false)
  })

  test('gives a book that was moved to another folder its old place', async () => {
    const { api, host, folders } = await shelved({ Tides: {}, Reef: {}, Last: {} })
    const moved = join(tempFolder(), 'Reef')
    renameSync(folders.Reef, moved)
    // Opens the moved book directly, since shelfOpen would refuse a folder that is not on the
    // shelf.
    await openProject(host, moved)
    expect((await api.shelfList()).map(({ folder }) => folder)).toEqual([folders.Tides, moved, folders.Last])
  })

  test('has writing logs only of one’s own counted books', async () => {
    // 12.6 is rounded to 13, and the day “2025-1-06” is dropped because its month has one digit.
    const log = { '.kvlettrow/progress.json': '{"days":{"2025-01-05":12.6,"2025-1-06":3}}' }
    const { api, folders } = await shelved({
      Tides: { files: log },
      Copy: { files: { ...editorsCopy(1).files, ...log } },
      New: {},
    })
    // Copy has the same log but is an editor's copy, and New has no counted day, so neither
    // appears.
    expect(await api.writingLogs()).toEqual([
      { folder: folders.Tides, title: 'Tides', log: { days: { '2025-01-05': 13 } } },
    ])
  })

  test('asks the backend whose the books are, and is empty when it cannot', async () => {
    const { api, backend, signIn } = await onlineHost()
    // The rows are untidy on purpose: the id in capitals, the address with a space and capitals,
    // and a second row whose id is unusable.
    const run = vi.fn(() => [
      { book_id: ID.toUpperCase(), standing: 'editor', owner_email: ' Ann@Example.com' },
      { book_id: 'no id', standing: 'own' },
    ])
    backend.procedures.my_shelf_standing = { args: ['books'], run }
    // Nobody is signed in yet, so the answer is empty.
    expect(await api.shelfStanding([ID])).toEqual({})
    await signIn('bo@example.com')
    expect(await api.shelfStanding([ID.toUpperCase(), ID, 'x'])).toEqual({
      [ID]: { standing: 'editor', ownerEmail: 'ann@example.com' },
    })
    // The same id in two spellings and the unusable “x” reach the backend as one clean id.
    expect(run.mock.calls.flat()).toContainEqual({ books: [ID] })
    backend.offline = true
    expect(await api.shelfStanding([ID])).toEqual({})
  })
})

describe('commands', () => {
  test('change a book that is set up, and return it only when it is open', async () => {
    // New holds an empty book.json, which makes it a book that was not yet set up.
    const { api, host, folders } = await shelved({ Open: {}, Other: {}, New: { files: { 'book.json': '{}' } } })
    await api.shelfOpen(folders.Open)
    expect((await api.setBookShelf(folders.Open, 'proof'))?.shelf?.is).toBe('proof')
    // Null tells the window that the open book did not change.
    expect(await api.setBookSeries(folders.Other, ' Sea ', '2')).toBeNull()
    expect(host.book.get()).toMatchObject({ folder: folders.Open, shelf: { is: 'proof' } })
    await expect(api.setBookSeries(folders.New, 'Sea', '')).rejects.toThrow('Open this book once first')
    // The trailing slash alone makes this another folder: shelf entries are matched exactly.
    await expect(api.setBookShelf(`${folders.Other}/`, 'proof')).rejects.toThrow('not on your shelf')
    await expect(api.setBookAuthorName(folders.New, '', ' ')).rejects.toThrow('Choose the spelling to keep.')
    // Unlike series and shelf, the author's name can be set before the book was ever opened.
    await api.setBookAuthorName(folders.New, '', 'Ann')
    expect((await api.shelfList()).slice(1)).toMatchObject([{ series: 'Sea', seriesNumber: '2' }, { author: 'Ann' }])
  })

  test('trash no folder that holds other books, and close the open book even when the Trash fails', async () => {
    const { api, host, shell, folders } = await shelved({ Saga: {}, 'Saga/Two': {}, Bare: {} })
    rmSync(join(folders.Bare, 'book.json'))
    const linked = join(tempFolder(), 'Link')
    // The link must be judged by the folder it leads to, not by its own name.
    symlinkSync(host.env.paths.documents, linked)
    await host.settings.update(({ shelf }) => ({ shelf: [...shelf, linked] }))
    await expect(api.shelfTrash(folders.Saga)).rejects.toThrow('holds more than one book')
    await expect(api.shelfTrash(linked)).rejects.toThrow('holds more than one book')
    await expect(api.shelfTrash(folders.Bare)).rejects.toThrow('it has no book.json')

    await api.shelfOpen(folders['Saga/Two'])
    // The Trash fails once. The book is closed before the move, so it stays closed, but it is
    // taken off the shelf only after a successful move, so the next try is allowed.
    vi.spyOn(shell, 'trash').mockRejectedValueOnce(new Error('No Trash.'))
    await expect(api.shelfTrash(folders['Saga/Two'])).rejects.toThrow('No Trash.')
    expect(host.book.get()).toBeUndefined()
    await api.shelfTrash(folders['Saga/Two'])
    // With Saga/Two gone, Saga holds one book and may go. Bare and the link are the two left.
    expect((await api.shelfTrash(folders.Saga)).books).toHaveLength(2)
    expect(shell.trashed).toEqual([folders['Saga/Two'], folders.Saga])
  })

  test('trash no folder that holds a book which is not on the shelf, unless that is its own chapters', async () => {
    // The book inside Novels sits two levels down and is not on the shelf, so it has to be found
    // on disk. In Salt, a book.json among the chapters or in the dotted folder is part of the book
    // itself.
    const { api, shell, folders } = await shelved({
      Novels: { files: { 'Finished/Tides/book.json': '{}' } },
      Salt: { files: { 'Chapters/book.json': '{}', '.kvlettrow/sent/book.json': '{}' } },
    })
    await expect(api.shelfTrash(folders.Novels)).rejects.toThrow('holds more than one book')
    await api.shelfTrash(folders.Salt)
    expect(shell.trashed).toEqual([folders.Salt])
  })

  test('the menu offers what fits the book, and mails its owner itself', async () => {
    const { api, window, shell, folders } = await shelved({ Tides: { meta: { title: 'Tides & Salt' } } })
    const openAddress = vi.spyOn(shell, 'openAddress')
    // Queues the choice, opens the menu, and returns the labels as one line, with a bar for each
    // separator, next to the command's answer.
    async function menu(offer: Partial<BookMenuOffer>, choice: string) {
      window.popUpChoices.push(choice)
      const answer = await api.shelfBookMenu(folders.Tides, { shelf: 'proof', canMove: true, copy: false, ...offer })
      const labels = window.popUps.at(-1)?.map((item) => (item === 'separator' ? '|' : item.label))
      return [labels?.join(' '), answer]
    }
    const shelves = 'Draft Proof Published Archived | Series…'
    // The owner's address carries an extra mail field and is not accepted, so no item for mail
    // appears. Proof is the shelf the book is already on, so choosing it gives null.
    expect(await menu({ owner: 'a@b.com?bcc=x', share: true }, 'Proof')).toEqual([`${shelves} | Remove`, null])
    // The label “Published” stands for the stored value “completed”.
    expect(await menu({ review: true, toHouse: true }, 'Published')).toEqual([
      `${shelves} | Put in the House Library… | Request Editing… | Remove`,
      'completed',
    ])
    // A copy has two shelves to choose from, and the offer to request editing is dropped for it.
    // “Shared with You” is stored as “draft”.
    expect(await menu({ copy: true, shelf: 'archived', review: true }, 'Shared with You')).toEqual([
      'Shared with You Archived | Series… | Remove',
      'draft',
    ])
    expect((await menu({ owner: 'Ann@Example.com' }, 'Email the Owner…'))[1]).toBeNull()
    // The ampersand in the title must be encoded, or the mail subject would end there.
    expect(openAddress.mock.calls).toEqual([
      [`mailto:ann@example.com?subject=${encodeURIComponent('About “Tides & Salt”')}`],
    ])
  })
})
