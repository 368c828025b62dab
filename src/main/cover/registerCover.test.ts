/*
 * Drives the cover's api from end to end on temporary books and checks both its answers and the
 * files left on disk. `studio` makes a host with an open book, and the `open` that it returns puts
 * another book in its place on the same host, with the same settings and data folder. Hidden pages
 * are replaced by simple answers, so no page is really drawn and a picture's content tells the
 * size that was asked for. The tests go from saving and restoring designs, through exports and
 * uploaded covers, to the author's templates.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, symlinkSync, truncateSync } from 'node:fs'
import { basename, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { COVER_META, coverOf } from '../../../test/support/covers'
import { tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { type TestHostOptions, testHost } from '../../../test/support/testHost'
import type { ProjectRecord } from '../../shared/book/project'
import { imageLayer, textLayer } from '../../shared/cover/layers'
import { keepPageCount } from '../print/pageCount'
import { currentCoverImage } from './exports'

const DESIGN = 'Cover/cover-design.json'
const HISTORY = '.kvlettrow/cover-history'
/**
 * Enough for coverPdfPicture to take it as a PNG, where eight zero bytes are refused.
 */
const PNG = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10)
const PUBLISHED = { shelf: { is: 'completed' } } as Partial<ProjectRecord>

const titled = (text: string) => coverOf([textLayer('title', 'front', { id: 'title', text })])
const withPictures = (...files: string[]) => coverOf(files.map((file) => imageLayer(file, 1, 'back')))
const stored = (design = titled('First')) => ({ [DESIGN]: JSON.stringify(design) })
/**
 * COVER_META is spread in again because a record's `meta` replaces the whole of the one that
 * `open` sets.
 */
const withMeta = (meta: object) => ({ meta: { ...COVER_META, ...meta } })

/** An open book, and hidden pages that print an empty sheet. */
async function studio(files?: FileTree, record?: Partial<ProjectRecord>, options?: TestHostOptions) {
  const app = await testHost(options)
  app.shell.openHiddenPage = async () => ({
    call: async () => ({ missingPictures: [], fontsMissing: false }) as never,
    // The box differs on purpose from the one that the export test expects, which shows that the
    // export sets the page's size itself.
    printToPdf: async () => Buffer.from('%PDF\n/MediaBox [0 0 914.40002 666.23999]'),
    // The text is the size in pixels, so a test can read "2000x3000" straight from the exported
    // file.
    captureJpeg: async ({ width, height }) => Buffer.from(`${width}x${height}`),
    close: async () => {},
  })
  async function open(files?: FileTree, record?: Partial<ProjectRecord>) {
    const book = await tempBook(files)
    // Sets the host's current book. An `api` made for an earlier book keeps that book's folder,
    // which is how a save for the wrong book is tried.
    app.host.book.set({ ...book.project, meta: COVER_META, ...record })
    const list = (folder: string) => readdirSync(join(book.root, folder)).sort()
    return { ...book, list, api: app.api.forBook(book.root) }
  }
  // The first book's members are spread last and win over the app's own of the same name, so `api`
  // here is already bound to that book.
  return { ...app, open, ...(await open(files, record)) }
}

describe('the design and its copies', () => {
  test('the first save keeps what was there, saves keep their order, and a copy can be restored', async () => {
    const { api } = await studio(stored())
    // Both saves start before either has ended. "Third" is sure to be the last only if they are
    // written in the order of the calls.
    await Promise.all(['Second', 'Third'].map((text) => api.coverSave(titled(text))))
    expect((await api.coverLoad()).design).toEqual(titled('Third'))
    // The name of a copy loses its colon, dots and slash. The second call finds the design already
    // kept and answers false.
    expect([await api.coverKeepCopy('לפני: ../שינוי'), await api.coverKeepCopy()]).toEqual([true, false])
    const [byHand, first] = await api.coverHistory()
    expect([byHand?.why, first?.why]).toEqual(['לפני שינוי', 'before this sitting'])
    expect(Math.abs(first!.at - Date.now())).toBeLessThan(60_000)
    expect(await api.coverRestore(first!.id)).toEqual(titled('First'))
    // Restoring "First" must not cost the later copy, so "Third" can still be brought back.
    expect(await api.coverRestore(byHand!.id)).toEqual(titled('Third'))
    await expect(api.coverRestore('../../book.json')).rejects.toThrow('That is not a kept cover.')
    await expect(api.coverSave({} as never)).rejects.toThrow('That is not a cover design.')
  })

  test('a damaged file is no design, and is never written over without a copy', async () => {
    const { api, read, write } = await studio()
    // The first text is no JSON at all; the second is, but its layers are not a list. On the
    // second round the api has already saved once, and the damaged text must still be kept before
    // the next save.
    for (const damaged of ['{"layers": [', '{"layers": 7}']) {
      write({ [DESIGN]: damaged })
      expect((await api.coverLoad()).design).toBeNull()
      await api.coverSave(titled('New'))
      expect(read(`${HISTORY}/${(await api.coverHistory())[0]!.id}`)).toBe(damaged)
    }
  })

  // With 35 recent copies all of them stay, with the new one and one for the old day: 35 + 1 + 1 =
  // 37. With 50 the limit of 40 is reached by newer copies, and the old day loses its last one.
  test.each([
    [35, 37],
    [50, 40],
  ])('of %d recent copies, ten of an old day and a new one, %d stay', async (recent, left) => {
    const copy = (at: number) => [
      `${HISTORY}/${new Date(at).toISOString().replace(/[:.]/g, '-').slice(0, 23)} a.json`,
      '',
    ]
    const copies = [
      ...Array.from({ length: recent }, (_, hours) => copy(Date.now() - (hours + 1) * 3_600_000)),
      ...Array.from({ length: 10 }, (_, hour) => copy(Date.UTC(2020, 0, 1, hour))),
    ]
    const { api, list } = await studio({ ...stored(), ...Object.fromEntries(copies) })
    await api.coverKeepCopy()
    expect(list(HISTORY)).toHaveLength(left)
    // The ten old copies run from 00:00 to 09:00 of one day, and the latest of them is the one
    // that stays.
    expect(list(HISTORY).filter((name) => name.startsWith('2020'))).toEqual(
      left < 40 ? ['2020-01-01T09-00-00-000 a.json'] : [],
    )
  })

  test('a right-to-left book’s cover is turned as it is loaded', async () => {
    const publisher = textLayer('publisher', 'back', { x: 0.1, y: 0.9, w: 0.4, align: 'left' })
    const { api } = await studio(stored(coverOf([publisher])), withMeta({ language: 'he' }))
    // The layer is mirrored across its panel: 1 - 0.1 - 0.4 = 0.5 is its new left edge, and its
    // text is aligned to the other side.
    expect((await api.coverLoad()).design).toMatchObject({ bound: 'right', layers: [{ x: 0.5, align: 'right' }] })
  })

  test.each([
    [PUBLISHED, 'its cover is locked'],
    [{ handoff: {} }, 'a copy sent to you for review'],
    [{ journalOnly: true }, 'A journal has no cover'],
  ])('a book with %o refuses a save', async (record, sentence) => {
    const { api } = await studio(stored(), record as ProjectRecord)
    await expect(api.coverSave(titled('Second'))).rejects.toThrow(sentence)
    // Loading again shows that the refusal came before anything was written.
    expect((await api.coverLoad()).design).toEqual(titled('First'))
  })

  test('unlocking keeps a copy; a save for another book than the open one is refused', async () => {
    const { api, open } = await studio(stored(), PUBLISHED)
    await api.coverUnlock()
    await api.coverSave(titled('Second'))
    expect(await api.coverHistory()).toMatchObject([{ why: 'before unlocking' }])
    // The first book was unlocked, but this one is published too and reports itself as locked:
    // unlocking holds for one book only.
    const other = await open({}, PUBLISHED)
    await expect(api.coverSave(titled('Third'))).rejects.toThrow('another book is open')
    expect(await other.api.coverLoad()).toEqual({ design: null, pages: null, locked: true })
  })
})

describe('exports', () => {
  test('a locked cover is printed for the book’s last page count, and never over another file', async () => {
    const { api, root } = await studio(stored(), PUBLISHED)
    await keepPageCount(root, 300)
    // Started together, so both would pick the same file name if a name were not claimed before it
    // is written.
    const made = await Promise.all([api.coverMake('kdp-paperback'), api.coverMake('kdp-paperback')])
    expect(made[0]!.path).not.toBe(made[1]!.path)
    expect(basename(made[0]!.path)).toMatch(/^Low Tide_pb_kdp_300pgs_.*\.pdf$/)
    // In points, 72 to the inch: 930.643 is about 12.926 inches across and 666 is 9.25 inches
    // high. The width includes the spine for 300 pages.
    expect(readFileSync(made[0]!.path, 'latin1')).toContain('[0 0 930.643 666]')
    // Two exports of one design leave a single copy, as the list must match in length as well.
    expect(await api.coverHistory()).toMatchObject([{ why: 'as exported' }])
  })

  test('a book of a few pages is printed with the thinnest spine that the designer shows', async () => {
    const { api, root } = await studio(stored())
    await keepPageCount(root, 3)
    expect(basename((await api.coverMake('kdp-paperback'))!.path)).toContain('_24pgs_')
  })

  test('the eBook’s cover goes where the author says and into the book, and nowhere when she cancels', async () => {
    const { api, shell, list, read } = await studio(stored())
    // No answer is waiting in `saveAnswers`, so both dialogs count as cancelled.
    for (const kind of ['kindle', 'lulu-paperback'] as const) expect(await api.coverMake(kind, null, true)).toBeNull()
    expect(shell.saveDialogs[1]?.title).toBe('Export the paperback cover for Lulu')
    expect(list('Cover')).toEqual(['cover-design.json'])
    const path = join(tempFolder(), 'front.jpg')
    shell.saveAnswers.push(path)
    const made = await api.coverMake('kindle', null, true)
    // The height asked for is 3000 and the front is two wide to three high, which gives 2000. The
    // book's own copy is the same picture.
    expect([readFileSync(path, 'utf8'), read(made!.cover!)]).toEqual(['2000x3000', '2000x3000'])
    await api.showInFolder(made!.path)
    expect(shell.shownInFolder).toEqual([path])
  })

  test.each<[string, FileTree, object, string?]>([
    ['Start a cover first.', {}, {}],
    ['Please choose that location again.', stored(), {}, '/somewhere'],
    ['has no wrap-around cover', stored(), { pageSetup: { size: 'letter', binding: 'spiral' } }],
    ['missing from the book folder: Cover/gone.png', stored(withPictures('Cover/gone.png')), {}],
    ['has not been read yet', { 'Cover/own.pdf': '%PDF' }, withMeta({ printCover: 'Cover/own.pdf' })],
    ["is not in this book's Cover folder", { 'own.png': PNG }, withMeta({ printCover: 'own.png' })],
  ])('nothing is written: %s', async (sentence, files, record, folder) => {
    // The extra file makes sure that the Cover folder exists, since listing a folder that isn't
    // there would throw in the cases that put nothing in it.
    const { api, list } = await studio({ 'Cover/other': '', ...files }, record)
    const before = list('Cover')
    await expect(api.coverMake('kdp-paperback', folder)).rejects.toThrow(sentence)
    expect(list('Cover')).toEqual(before)
  })

  const OLD_FRONT = 'Cover/Old_ebook_2020-01-01_0900am.jpg'
  test.each([
    ['a front that was made before gives way to the present one', OLD_FRONT, true],
    ['a picture that the author chose stays, also one that the design uses', 'Cover/photo.png', false],
  ])('the cover image of an e-book: %s', async (_, cover, isAnew) => {
    const files = { ...stored(withPictures('Cover/photo.png')), [cover]: 'old' }
    const { host, root, stored: inBook } = await studio(files, withMeta({ cover }))
    const current = await currentCoverImage(host, host.book.current())
    expect(current !== cover).toBe(isAnew)
    // Even where the record moves on to a new picture, the old file stays on disk.
    expect(existsSync(join(root, cover))).toBe(true)
    if (isAnew) expect(inBook().meta).toMatchObject({ cover: current })
  })

  test('a picture that is too large to be served is named', async () => {
    const { api, root } = await studio({ ...stored(withPictures('Cover/huge.png')), 'Cover/huge.png': PNG })
    // Lengthens the small file to one byte over the limit without having to write 95 MB of
    // content.
    truncateSync(join(root, 'Cover/huge.png'), 95_000_001)
    await expect(api.coverMake('kdp-paperback')).rejects.toThrow('over 95 MB: Cover/huge.png')
  })

  const MADE = 'Cover/Old_cover_2020-01-01_0900am.jpg'
  // A thumbnail is trashed only if its name shows that it was made here and the design doesn't use
  // it as a picture. The second case has such a name and stays because a layer shows it.
  test.each([
    ['one that was made here is trashed', MADE, [], false],
    ['one that is a picture on the cover stays', MADE, [MADE], true],
    ['the author’s own stays', 'Cover/own.jpg', [], true],
  ])('a new thumbnail: %s', async (_, cover, pictures, stays) => {
    const { api, root } = await studio({ ...stored(withPictures(...pictures)), [cover]: '' }, withMeta({ cover }))
    expect(await api.coverImage()).toMatchObject({ notes: ['The front cover has no title on it.'] })
    expect(existsSync(join(root, cover))).toBe(stays)
  })

  test('an earlier thumbnail is not trashed before the book names the new one', async () => {
    const { api, shell, stored: inBook } = await studio({ ...stored(), [MADE]: '' }, withMeta({ cover: MADE }))
    const named: unknown[] = []
    // Notes what the book's record says at the moment of trashing. Checking afterwards could not
    // tell which of the two steps came first.
    shell.trash = async () => void named.push(inBook().meta)
    const { cover } = await api.coverImage()
    expect(named).toEqual([expect.objectContaining({ cover })])
  })

  test('only a PDF in the cover folder is read, and only a PNG is put beside it', async () => {
    const { api, root, list } = await studio({ 'Cover/own.PDF': '%PDF', 'Cover/b.pdf': '', 'secret.pdf': '' })
    // The link lies in the Cover folder but leads out of it, so the path alone looks right.
    symlinkSync(join(root, 'secret.pdf'), join(root, 'Cover/link.pdf'))
    // A folder stands where the picture of b.pdf would be written, and it must not be replaced.
    mkdirSync(join(root, 'Cover/b.pdf.png'))
    for (const file of ['secret.pdf', 'Cover/../secret.pdf', 'Cover/link.pdf', DESIGN])
      await expect(api.coverPdfBytes(file)).rejects.toThrow('That is not a cover PDF')
    // The ending may be in capitals. The four bytes are the whole of "%PDF".
    expect(await api.coverPdfBytes('Cover/own.PDF')).toHaveLength(4)
    await expect(api.coverPdfPicture('Cover/own.PDF', new Uint8Array(8))).rejects.toThrow('could not be kept.')
    await expect(api.coverPdfPicture('Cover/b.pdf', PNG)).rejects.toThrow('something else is in its place')
    expect(await api.coverPdfPicture('Cover/own.PDF', PNG)).toBe('Cover/own.PDF.png')
    expect(list('Cover')).toContain('own.PDF.png')
  })
})

describe('the author’s own templates', () => {
  const LOGO = withPictures('Cover/logo.png')
  const filesOf = ({ layers }: { layers: object[] }) => layers.map((layer) => (layer as { file: string }).file)

  test('each has its own pictures, whatever its name, through a rename and a new series', async () => {
    const { api, write, open, dataFolder } = await studio()
    // Two names differ only in their punctuation, one has no Latin letters, and "constructor" is a
    // key that plain objects inherit. Each would collide or go missing if folders or lookups were
    // made carelessly from names.
    const names = ['The Sea?', 'The Sea!', 'הים', 'constructor']
    for (const name of names) {
      // Two pictures share a file name in different folders, so they must be kept apart inside one
      // look. Their texts tell which look each came from.
      write({ 'Cover/logo.png': name, 'Art/logo.png': `art of ${name}` })
      await api.coverSaveSeriesLook(name, withPictures('Cover/logo.png', 'Art/logo.png'))
    }
    const next = await open({ 'Cover/logo.png': 'this book’s own' })
    await next.api.coverSuggestSeriesLook('הים', ' Marsh  Books')
    await expect(next.api.coverRenameSeriesLook('The Sea?', 'the sea!')).rejects.toThrow('already called “the sea!”')
    await next.api.coverRenameSeriesLook('The Sea?', 'Ocean')
    // `was` is the name under which the pictures were written, which differs only for the renamed
    // look. One look is laid twice to see whether its pictures are copied again.
    for (const [name, was = name] of [['Ocean', 'The Sea?'], ['The Sea!'], ['הים'], ['constructor'], ['הים']])
      expect(filesOf(await next.api.coverUseSeriesLook(name!)).map(next.read)).toEqual([was, `art of ${was}`])
    // The book's own logo and two pictures from each of four looks make 1 + 4 × 2 = 9. The second
    // laying adds none, and the book's logo.png is not written over.
    expect(next.list('Cover')).toHaveLength(9)

    // "Ocean" had no series when it was renamed, so it kept "The Sea?" as one and is found by it
    // here.
    expect(await next.api.coverRetagSeries('the sea?', 'Waves')).toBe(1)
    await next.api.coverRemoveSeriesLook('The Sea!')
    expect((await next.api.coverSeriesLooks()).map(({ name, forSeries }) => [name, forSeries])).toEqual([
      ['constructor', undefined],
      ['Ocean', 'Waves'],
      ['הים', 'Marsh Books'],
    ])
    // Each look that is left has one folder: the rename made no second one and the removal took
    // its own along.
    expect(readdirSync(join(dataFolder, 'series-looks'))).toHaveLength(3)
  })

  test('another account’s template of the same name, and a save that fails, leave it whole', async () => {
    const { api, host, write, read, root } = await studio({ 'Cover/logo.png': 'mine' })
    await api.coverSaveSeriesLook('Sea', LOGO)
    // Both accounts use one data folder, so equal names must not lead to the same pictures.
    // Removing the second account's look leaves the first one's alone.
    await host.settings.useSettingsOf('other@example.com')
    write({ 'Cover/logo.png': 'theirs' })
    await api.coverSaveSeriesLook('Sea', LOGO)
    await api.coverRemoveSeriesLook('Sea')
    await host.settings.useSettingsOf('local')
    // Without its picture in the book the next save fails while reading, before the saved look is
    // touched. Using the look then has to bring "mine" back from the look's own copy.
    rmSync(join(root, 'Cover/logo.png'))
    await expect(api.coverSaveSeriesLook('Sea', LOGO)).rejects.toThrow('missing from the book folder: Cover/logo.png.')
    expect(filesOf(await api.coverUseSeriesLook('sea')).map(read)).toEqual(['mine'])
  })

  test('on a Hebrew book its words get a face that has their letters', async () => {
    const { api, open } = await studio()
    await api.coverSaveSeriesLook(
      'Sea',
      coverOf([textLayer('title', 'front', { font: "'EB Garamond', serif", caps: true })]),
    )
    const hebrew = await open({}, withMeta({ language: 'he' }))
    const { layers } = await hebrew.api.coverUseSeriesLook('Sea')
    expect(layers).toMatchObject([{ font: expect.stringContaining('Frank Ruhl Libre'), caps: false }])
  })

  test('the folder of older templates is read, never moved or removed', async () => {
    // None of these records has a folder of its own. "sea?" and "sea!" both lead to the folder
    // "sea-", and "lost" has no pictures at all.
    const settings = { seriesLooks: { 'sea?': { design: LOGO }, 'sea!': { design: LOGO }, lost: { design: LOGO } } }
    const { api, read, dataFolder } = await studio({}, {}, { settings, data: { 'series-looks/sea-/logo.png': 'old' } })
    await api.coverRenameSeriesLook('sea?', 'Ocean')
    // The shared folder has to outlive this removal, because another look may still read from it.
    await api.coverRemoveSeriesLook('sea!')
    expect(filesOf(await api.coverUseSeriesLook('Ocean')).map(read)).toEqual(['old'])
    expect(existsSync(join(dataFolder, 'series-looks/sea-/logo.png'))).toBe(true)
    await expect(api.coverUseSeriesLook('lost')).rejects.toThrow('picture “logo.png” is missing')
  })

  test('the 201st is refused, while one of the 200 may be replaced', async () => {
    // The keys run from "0" to "199", which fills the limit exactly.
    const seriesLooks = Object.fromEntries(Array.from({ length: 200 }, (_, n) => [`${n}`, { design: coverOf() }]))
    const { api, dataFolder } = await studio({ 'Cover/logo.png': '' }, {}, { settings: { seriesLooks } })
    await expect(api.coverSaveSeriesLook('More', LOGO)).rejects.toThrow('200 cover templates already')
    // The logo was stored before the refusal, so an empty folder shows that it was taken away
    // again.
    expect(readdirSync(join(dataFolder, 'series-looks'))).toEqual([])
    expect(await api.coverSaveSeriesLook('7', LOGO)).toMatchObject({ from: 'Low Tide' })
  })
})
