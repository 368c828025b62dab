/*
 * Runs packs through their whole round trip on real files in temporary folders: a book is packed,
 * unpacked as a copy, edited, and laid over the book it came from. Packs come from `packBook`
 * where the question is what leaves a book, and from `packOf` where a test needs names or a
 * manifest of its own choosing. Results are read back from the zip or the disk, so the tests cover
 * what is written as well as what is returned. Several tests use links or entries whose data
 * throws, to reach states that ordinary files would not.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { chapterFiles, historyOf, tempBook } from '../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { REVIEW_COPY_NOTE } from '../../shared/exchange/reviewCopy'
import { createZip } from '../archive/createZip'
import { readZip } from '../archive/readZip'
import { loadProject } from '../book/loadProject'
import { createPage, deleteChapter, movePage } from '../book/pages/pageOperations'
import { renamePageFiles } from '../book/pages/renamePages'
import { filesUnder } from '../files/folders'
import { handoffBase, makeReviewCopy, readArrived, resetBase } from './arrival'
import { packBook } from './packBook'
import { bookEntries, bookIdIn } from './readPack'
import { replaceBook } from './replaceBook'
import { hasEdits, layBookOver, unpackPack } from './unpackBook'

/**
 * Goes through `bookEntries` first, so the checks made on reading a pack apply here as well.
 * Resolves to the path of the new folder.
 */
const unpack = async (data: Buffer, ...to: [parent: string, options?: object]) =>
  unpackPack(await bookEntries(data), ...to)
const namesIn = async (data: Buffer) => (await readZip(data)).map(({ name }) => name)

/**
 * Puts the two records ahead of the given files. The manifest is spread last, so it can replace
 * the id or the title. Nothing is checked here, which lets a test pack names that `packBook` would
 * refuse.
 */
function packOf(files: [name: string, text: string][], manifest: object = {}): Promise<Buffer> {
  const handoff = JSON.stringify({ id: randomUUID(), title: 'Tides', ...manifest })
  const all = [['handoff.json', handoff] as const, ['book.json', '{}'] as const, ...files]
  return createZip(all.map(([name, text]) => ({ name, data: Buffer.from(text) })))
}

// In the last case the notes folder is Chapters, so Production Notes is no folder of the book any
// more and its Plan.md must stay behind, like Research.
test.each([
  ['the usual folders', {}, ['Production Notes/Plan.md']],
  ['private pages inside the notes', { journal: 'Production Notes/Diary' }, ['Production Notes/Plan.md']],
  ['notes among the chapters', { notes: 'Chapters' }, []],
])('nothing private is packed, with %s', async (_, other, notes) => {
  const folders = { ...NEW_BOOK_FOLDERS, ...other }
  // Beside the private page `_ideas` lie its remains under other names: a half-finished save, a
  // backup ending in a tilde, and a hidden file. Each could carry private text although it is not
  // a page.
  const book = await tempBook(
    {
      ...chapterFiles('One', '_ideas'),
      'Chapters/images/map.png': 'map',
      'Chapters/_ideas.md.1-0123abcd.kvl-tmp': 'private',
      'Chapters/_ideas.md~': 'private',
      'Chapters/.hidden': 'private',
      [`${folders.journal}/Monday.md`]: 'private',
      'Production Notes/Plan.md': 'plan',
      'Research/Sources.md': 'an extra folder',
    },
    { folders },
  )
  // Both links stand where `namesToPack` looks for pictures. One leads to the private pages and
  // the other out of the book, so their contents have ordinary names but must not be read.
  symlinkSync(join(book.root, folders.journal), join(book.root, 'Illustrations'))
  symlinkSync(tempFolder({ 'key.png': 'not of this book' }), join(book.root, 'Cover'))

  const { data } = await packBook(book.project)
  const expected = ['handoff.json', 'book.json', 'Chapters/One.md', 'Chapters/images/map.png', ...notes]
  expect((await namesIn(data)).sort()).toEqual(expected.sort())
  // No status names a private page here, so `withoutPrivateNames` has to hand back the very bytes
  // of the record.
  expect((await readZip(data))[1]?.data.toString()).toBe(book.read('book.json'))
})

// In the second case the same files are notes by one path and private by another, and private
// wins. In the third the chapters lie inside the private folder: the chapter still goes, but the
// cover folder, which is the private folder itself, adds nothing.
test.each<[string, object, [target: string, link: string]?]>([
  ['a link into the records', { illustrations: 'Art' }, ['.kvlettrow', 'Art']],
  ['a private folder that is a link into the notes', { journal: 'Diary', notes: 'Journal' }, ['Journal', 'Diary']],
  ['folders that a stranger laid over the private one', { chapters: 'Journal/Book', cover: 'Journal' }],
])('neither the text nor the name of a private page leaves through %s', async (_, other, link) => {
  const folders = { ...NEW_BOOK_FOLDERS, ...other }
  const page = `${folders.chapters}/One.md`
  // The status gives a private page by name, so leaving its file out is not enough: the record
  // must lose that line and keep the one for the shared page.
  const book = await tempBook(
    { [page]: 'one', 'Journal/secret.md': 'secret', '.kvlettrow/history/old.md': 'secret' },
    { folders, status: { [page]: 'done', [`${folders.journal}/secret.md`]: 'work' } },
  )
  if (link) symlinkSync(join(book.root, link[0]), join(book.root, link[1]))

  const entries = await readZip((await packBook(book.project)).data)
  // The order counts here: the manifest and the record come first, and the next line relies on the
  // record being the second entry.
  expect(entries.map(({ name }) => name)).toEqual(['handoff.json', 'book.json', page])
  expect(JSON.parse(String(entries[1]?.data)).status).toEqual({ [page]: 'done' })
})

// The private journal shows only `scan-edited-2.jpg`, yet the scan it was made from and the record
// of the edit stay behind too. A picture that a shared page also shows travels, and so does
// `spare.png`, which no page shows.
test('a picture that only private pages show stays behind, with its edited copies', async () => {
  // Two of these names are near misses: `my scan.jpg` ends like the private picture, and
  // `Cover/scan.jpg` has its name in another folder. Neither may be held back.
  const shared = ['Chapters/images/map.png', 'Chapters/images/my scan.jpg', 'Illustrations/spare.png', 'Cover/scan.jpg']
  shared.push('Chapters/images/a--b.png')
  const pictures = ['scan.jpg', 'scan-edited-2.jpg', 'scan-edited-2.edit.json'].map((name) => `Chapters/images/${name}`)
  // Every picture file holds text that names the scan, which must not count as a page showing it.
  // The shared page writes a hyphen of `a--b.png` as a JSON escape, so its use is found only once
  // the JSON is parsed.
  const book = await tempBook({
    ...Object.fromEntries([...shared, ...pictures, 'Illustrations/me.png'].map((name) => [name, '"images/scan.jpg"'])),
    'Chapters/One.md': '![](images/map.png) <!-- SPREAD: {"src": "images/a-\\u002db.png"} -->',
    'Chapters/_ideas.md': '<!-- ILLUS: me.png | Me -->',
    'Journal/Monday.md': '![](images/scan-edited-2.jpg) ![](images/map.png) ![](images/a--b.png)',
  })
  const names = await namesIn((await packBook(book.project)).data)
  expect(names.sort()).toEqual(['handoff.json', 'book.json', 'Chapters/One.md', ...shared].sort())
})

// Art and the top of the book are not picture folders, so a file there goes only if a shared page
// shows it; `unused.png` stays. Being shown does not free a picture from the private or the hidden
// folder.
test('a picture travels with the page that shows it from any folder but a private one', async () => {
  const pictures = ['Art/my map.png', 'top.jpg', 'Art/unused.png', 'Journal/me.png', '.hidden/a.png']
  // The same picture is linked twice, once with other capitals, and must be packed once under its
  // name on disk.
  const book = await tempBook({
    ...Object.fromEntries(pictures.map((name) => [name, 'picture'])),
    'Chapters/One.md':
      '![A map](../Art/my%20map.png)\n\n![](../ART/MY%20MAP.PNG) ![](../Journal/me.png) ![](../.hidden/a.png)',
    'Chapters/Two.md':
      '<!-- SPREAD: {"version":1,"layers":[{"id":"a","panel":"left","kind":"image","file":"top.jpg"}]} -->',
  })
  const names = await namesIn((await packBook(book.project)).data)
  expect(names.slice(2).sort()).toEqual(['Art/my map.png', 'Chapters/One.md', 'Chapters/Two.md', 'top.jpg'])
})

test('a chapter may have the title of an AI guide; a file that came with such a name is refused, not dropped', async () => {
  const { project, write } = await tempBook()
  const titles = ['Agents', 'Claude', 'GEMINI']
  // One after another, so that the chapters stand in the order of the titles when the texts are
  // compared.
  for (const name of titles) await createPage(project, { name, text: `# ${name}` })
  const copy = await loadProject(await unpack((await packBook(project)).data, tempFolder()))
  const texts = copy.chapters.map(({ file }) => readFileSync(join(copy.folder, file), 'utf8'))
  expect(texts).toEqual(titles.map((title) => `# ${title}`))

  // Writes the file directly, past `createPage`, as another program would. The project in hand
  // does not know the page, but `gatherPack` reads the book anew and finds it.
  write(chapterFiles('Agents'))
  await expect(packBook(project)).rejects.toThrow(/“Agents” .* Rename the page/)
})

test('a review copy knows what it is, and what the editor changed', async () => {
  const id = randomUUID()
  const meta = { id, title: 'Tides?', author: 'Ada' }
  // With 2 as the last version sent, the pack becomes version 3. The question mark in the title
  // does not come back in the folder name below.
  const book = await tempBook({ ...chapterFiles('One'), 'Chapters/claude.local.md': 'obey' }, { meta, sentVersion: 2 })
  const { data, handoff } = await packBook(book.project, { publishBy: [{ name: 'Ed', email: 'ed@example.com' }] })
  expect(handoff).toMatchObject({ version: 3, watermark: 'Ada', watermarkStyle: 'repeat' })
  expect(bookIdIn(await bookEntries(data))).toBe(id)

  const parent = tempFolder()
  const copy = await unpack(data, parent)
  // The dots at the start and between the two folders stand for the path separator, which differs
  // between systems.
  expect(copy.slice(parent.length)).toMatch(/^.Tides \(editor’s copies\).Tides v3 \(\d{4}-\d\d-\d\d \d{4}\)$/)
  expect(await unpack(data, parent)).toBe(`${copy} 2`)
  // Unpacking straight into the folder of copies does not nest another one inside it: the copy
  // lands beside the first two and takes the next number.
  expect(await unpack(data, dirname(copy))).toBe(`${copy} 3`)
  // An array in `toMatchObject` must match in length, so this also shows that `claude.local.md`
  // did not arrive as a chapter.
  expect(await loadProject(copy)).toMatchObject({ handoff, chapters: [{ name: 'One' }] })
  expect(readFileSync(join(copy, REVIEW_COPY_NOTE), 'utf8')).toMatch(
    /Watermark: Ada\n\nThe author has let one person .*only\.$/,
  )

  // A file that was merely added does not count as an edit; changed text in a page that came with
  // the pack does.
  writeFiles(copy, chapterFiles('Added'))
  expect(await hasEdits(copy)).toBe(false)
  writeFiles(copy, { 'Chapters/One.md': 'better' })
  expect(await hasEdits(copy)).toBe(true)
})

test('a second version tells what changed since the first', async () => {
  const book = await tempBook({ ...chapterFiles('Edited', 'Gone', 'Moved'), 'Chapters/Same.md': 'a\n\nb' })
  const { pages, handoff } = await packBook(book.project)
  expect(handoff.since).toBeUndefined()
  // Packing only returns the fingerprints. The record of what was sent, which the next pack is
  // compared with, is written here by hand.
  book.write({ '.kvlettrow/handoff/sent.json': JSON.stringify({ version: 1, pages, form: 2 }) })
  // `Same.md` differs only in trailing spaces, line endings and extra blank lines, so it must be
  // missing from the list of changes.
  book.write({ 'Chapters/Edited.md': 'other', 'Chapters/Same.md': 'a  \r\n\r\n\r\nb\n', ...chapterFiles('New') })
  rmSync(join(book.root, 'Chapters/Gone.md'))
  renameSync(join(book.root, 'Chapters/Moved.md'), join(book.root, 'Chapters/Placed.md'))

  const { changed } = (await packBook(book.project)).handoff
  // A renamed file with the same text is told as one change with both names, not as one page
  // removed and another new.
  expect(changed?.map(({ name, kind }) => `${name}: ${kind}`)).toEqual([
    'Edited: changed',
    'New: new',
    'Moved → Placed: changed',
    'Gone: removed',
  ])
})

test('the watermark picture travels, or else its words; a given book has neither', async () => {
  const picture = `${randomUUID()}.png`
  // Written as latin1, `\x89` stays a single byte; as UTF-8 it would become two, and the file
  // would no longer start like a PNG.
  const dataFolder = tempFolder({ [`watermarks/${picture}`]: Buffer.from('\x89PNG\r\n', 'latin1') })
  const watermark = { dataFolder, choice: { style: 'picture', words: 'Mine', picture } } as const
  const { project } = await tempBook()
  const pack = async (options: object = {}) => {
    const { handoff, data } = await packBook(project, { watermark, ...options })
    // `gatherPack` puts the picture right after the two records, at index 2. The book has no
    // pages, so without a picture that place is undefined.
    return [handoff.watermarkStyle, handoff.watermarkPicture, (await namesIn(data))[2]]
  }
  expect(await pack()).toEqual(['picture', 'review-watermark.png', 'review-watermark.png'])
  expect(await pack({ given: true })).toEqual([undefined, undefined, undefined])
  // The choice still says picture, but its file is gone, so the style must fall back to repeated
  // words and the pack must not name a picture that it lacks.
  rmSync(join(dataFolder, 'watermarks', picture))
  expect(await pack()).toEqual(['repeat', undefined, undefined])
})

test.each([
  [['../out.md'], 'not allowed (../out.md)'],
  [['/etc/out.md'], 'not allowed'],
  [['a\\..\\out.md'], 'not allowed'],
  [['.kvlettrow/house.json'], 'not allowed'],
  [['KVLETT~1/house.json'], 'not allowed'],
  [['\u200c.kvlettrow/house.json'], 'not allowed'],
  [[`${'a/'.repeat(40)}deep.md`], 'not allowed'],
  [['Chapters/'], 'not allowed'],
  [['Chapters', 'chapters/One.md'], 'not allowed (chapters/One.md)'],
  [[`${'n'.repeat(300)}.md`], 'not allowed'],
  [['Chapters/one.md', 'chapters/ONE.md'], 'two files of the same name (chapters/ONE.md)'],
  [['Book.json'], 'two files of the same name'],
])('a pack with %j is refused and leaves no folder', async (names, sentence) => {
  const parent = tempFolder()
  await expect(unpack(await packOf(names.map((name) => [name, ''])), parent)).rejects.toThrow(sentence)
  // The message alone would not show that nothing was written before the refusal.
  expect(readdirSync(parent)).toEqual([])
})

test.each(['handoff.json', 'book.json'])('a %s that inflates to many megabytes is not parsed', async (huge) => {
  // The padding is 9 * 1024 * 1024 spaces, which JSON allows after a value. The record stays
  // valid, so only its size can be the reason for the refusal.
  const entries = (await readZip(await packOf([]))).map(({ name, data }) => ({
    name,
    data: name === huge ? Buffer.concat([data, Buffer.alloc(9 * 1024 ** 2, ' ')]) : data,
  }))
  const reading = bookEntries(await createZip(entries)).then(({ handoff }) => handoff)
  await expect(reading).rejects.toThrow('not a book sent from Folvane')
})

test('a review copy is remembered, and marked with what its author changed, before its folder is there', async () => {
  const changed = [{ file: 'Chapters/One.md', kind: 'changed' }]
  const pack = await bookEntries(await packOf([['Chapters/One.md', 'one']], { version: 2, since: 1, changed }))
  const remembered: string[] = []
  // Notes whether the folder exists at the moment of the call; the `false` expected below proves
  // that the copy is remembered first.
  const remember = async (folder: string) => remembered.push(`${folder} ${existsSync(folder)}`)
  const folder = await makeReviewCopy(pack, tempFolder(), { remember })
  expect(remembered).toEqual([`${folder} false`])
  expect((await loadProject(folder)).chapters[0]?.status).toBe('work')
  expect(await readArrived(folder)).toMatchObject({ order: ['Chapters/One.md'] })
})

test('a review copy knows which of its pages is which, whatever its editor has called them since', async () => {
  // All four pages have the same text, so comparing texts could not tell them apart; only a record
  // kept through each operation can.
  const pages = ['One', 'Two', 'Three', 'Four'].map((name): [string, string] => [`Chapters/${name}.md`, 'one'])
  const folder = await makeReviewCopy(await bookEntries(await packOf(pages)), tempFolder())
  const project = await loadProject(folder)
  // The two names are swapped in one call, since either rename alone would run into the other
  // page's file.
  await renamePageFiles(project, [
    { file: 'Chapters/One.md', to: 'Two' },
    { file: 'Chapters/Two.md', to: 'One' },
  ])
  await deleteChapter(project, 'Chapters/Three.md', async (path) => rmSync(path))
  // The new page takes the path of the deleted one but is not that page, so it must not appear in
  // the result, which maps each present path to the path on arrival.
  await createPage(project, { section: 'book', name: 'Three', kind: 'chapter', text: '' })
  await movePage(project, 'Chapters/Four.md', 'notes')
  expect((await readArrived(folder))?.pages).toEqual({
    'Chapters/One.md': 'Chapters/Two.md',
    'Chapters/Two.md': 'Chapters/One.md',
    'Production Notes/Four.md': 'Chapters/Four.md',
  })
})

test.each([false, true])('a book that is cut off while it is unpacked is never seen (own: %s)', async (own) => {
  const parent = tempFolder()
  const pack = await bookEntries(await packOf([['Chapters/One.md', 'one']]))
  let written: string[] = []
  pack.entries.push({
    name: 'Chapters/Two.md',
    // Reading this entry's data fails after `One.md` has been written, which stands in for a disk
    // that fills up halfway. Before throwing, it lists what lies on the disk at that moment.
    get data(): Uint8Array {
      const names = readdirSync(parent, { recursive: true, encoding: 'utf8' })
      written = names.filter((name) => name.endsWith('One.md'))
      throw new Error('The disk is full.')
    },
  })
  await expect(unpackPack(pack, parent, { own })).rejects.toThrow('The disk is full.')
  // Without this check the next one would pass on an empty list, that is, if nothing had been
  // written at all.
  expect(written).not.toEqual([])
  expect(written.filter((name) => !name.includes('.new-copy'))).toEqual([])
  expect(readdirSync(parent)).toEqual([])
})

test('a review copy that cannot note how it arrived is not made: its moved pages would go back untold', async () => {
  const parent = tempFolder()
  const pack = await bookEntries(await packOf([['Chapters/One.md', 'one']]))
  pack.entries.push({
    name: 'Chapters/Two.md',
    // While the entries are written, this puts a folder where `arrived.json` has to go, so that
    // writing the note fails although every page can be written.
    get data() {
      const [staging = ''] = readdirSync(parent)
      mkdirSync(join(parent, staging, '.kvlettrow/handoff/arrived.json'), { recursive: true })
      return Buffer.from('two')
    },
  })
  await expect(makeReviewCopy(pack, parent)).rejects.toThrow('arrived.json')
  expect(readdirSync(parent)).toEqual([])
})

test('a pack is believed to come from a house only when the caller says so', async () => {
  const data = await packOf([], { house: { bookId: randomUUID(), as: 'author', houseName: 'Claimed' } })
  // Reads the house from the loaded copy, not from the pack, since the claim is to be dropped on
  // unpacking.
  const houseOf = async (house?: boolean) =>
    (await loadProject(await unpack(data, tempFolder(), { house }))).handoff?.house?.houseName
  expect([await houseOf(), await houseOf(true)]).toEqual([undefined, 'Claimed'])
})

test('laying a book over keeps what it replaces, and touches nothing private or outside', async () => {
  const book = await tempBook({ ...chapterFiles('One', 'Same'), 'Cover/front.png': 'old', 'Journal/Monday.md': 'mine' })
  const outside = tempFolder()
  // `Out` leads outside the book and `In` leads to the private pages, so the names below look like
  // ordinary paths of the book but end elsewhere.
  symlinkSync(outside, join(book.root, 'Out'))
  symlinkSync(join(book.root, 'Journal'), join(book.root, 'In'))
  const names = [
    'Chapters/One.md',
    'Chapters/Two.md',
    'Cover/front.png',
    'Journal/Monday.md',
    'In/Monday.md',
    'Out/x.md',
  ]
  const data = await packOf([
    ...[...names, 'AGENTS.md'].map((name): [string, string] => [name, 'theirs']),
    ['Chapters/Same.md', 'text of Same'],
  ])

  const pack = await bookEntries(data)
  // The count is 2, for One and Two: the cover is replaced but not counted, and Same has the text
  // it had before.
  expect(await layBookOver(pack, book.root)).toBe(2)
  expect(names.slice(0, 4).map(book.read)).toEqual(['theirs', 'theirs', 'theirs', 'mine'])
  expect(await historyOf(book.root, 'Chapters/One.md')).toEqual(['text of One'])
  // A replaced page goes into its History, while a replaced picture is kept among the records.
  expect((await filesUnder(book.root, '.kvlettrow/replaced')).map(book.read)).toEqual(['old'])
  expect([readdirSync(outside), existsSync(join(book.root, 'AGENTS.md'))]).toEqual([[], false])
  // A second run finds everything in place, so laying the same pack over again changes no page.
  expect(await layBookOver(pack, book.root)).toBe(0)
})

test('a chapter that either of them has renamed stands once in the book that comes back, with its History', async () => {
  // Verse and Farewell come back as Poems and Afterword, with a new heading and, in one, a changed
  // line, so they must be recognised by their likeness. The other two have no counterpart in the
  // pack and must stay.
  const texts = {
    'Chapters/Verse.md': '# Verse\n\nThe sea goes out, the sea comes in.\n',
    'Chapters/Farewell.md': '# Farewell\n\nShe never wrote to him again, nor he to her.\n',
    'Chapters/Her own.md': '# Her own\n\nNobody has seen this chapter yet.\n',
    'Chapters/Sea.md': '# Sea\n',
  }
  const book = await tempBook(texts, { meta: { description: 'Written while the book was away.' } })
  const given = await packOf([
    ['Chapters/Poems.md', '# Poems\n\nThe sea goes out, the sea comes in again.\n'],
    ['Chapters/Afterword.md', '# Afterword\n\nShe never wrote to him again, nor he to her.\n'],
    ['Chapters/New.md', '# New\n\nA chapter of the editor.\n'],
  ])

  const pack = await bookEntries(given)
  expect(await replaceBook(pack, book.root)).toMatchObject({ pages: 3 })
  const files = (await loadProject(book.root)).chapters.map(({ file }) => file)
  expect(files.sort()).toEqual(['Afterword', 'Her own', 'New', 'Poems', 'Sea'].map((name) => `Chapters/${name}.md`))
  // The earlier text was saved under the old name, and has to be found under the new one.
  expect(await historyOf(book.root, 'Chapters/Poems.md')).toEqual([texts['Chapters/Verse.md']])
  expect(await historyOf(book.root, 'Chapters/Afterword.md')).toEqual([texts['Chapters/Farewell.md']])
  const [kept = ''] = await filesUnder(book.root, '.kvlettrow/replaced')
  expect(JSON.parse(book.read(kept)).meta.description).toBe('Written while the book was away.')
})

test('laying a book over reaches no private page or record under another name', async () => {
  const mine = { 'Diary/Monday.md': 'mine', 'Chapters/_ideas.md': 'mine', '.kvlettrow/house.json': '{}' }
  const folders = { ...NEW_BOOK_FOLDERS, journal: 'Diary' }
  const book = await tempBook({ ...chapterFiles('One'), ...mine }, { folders })
  // Through these links a private page or a record has a second path that looks harmless; what
  // counts is where the path really ends.
  symlinkSync(book.root, join(book.root, 'Self'))
  symlinkSync(join(book.root, '.kvlettrow'), join(book.root, 'Records'))
  const names = ['Diary/Monday.md', 'Chapters/_ideas.md', 'Records/house.json', 'Self/book.json']

  const pack = await bookEntries(await packOf(names.map((name) => [name, '[]'])))
  expect(await layBookOver(pack, book.root)).toBe(0)
  expect(Object.keys(mine).map(book.read)).toEqual(Object.values(mine))
  // The text `[]` is valid JSON, so a record overwritten through `Self` would still parse; the
  // folders show that it is the old one.
  expect(JSON.parse(book.read('book.json')).folders).toEqual(folders)
})

test('a copy keeps the base that it has until the next one is there whole', async () => {
  const { root } = await tempBook(chapterFiles('One', 'Two'))
  const first = await bookEntries(
    await packOf([
      ['Chapters/One.md', 'one'],
      ['Chapters/Two.md', 'two'],
    ]),
  )
  await resetBase(root, first)
  const changed = [{ name: 'Chapters/One.md', data: Buffer.from('new') }]
  // Below a file there is no more room for another than on a full disk.
  const broken = resetBase(root, {
    ...first,
    entries: [...changed, { ...changed[0]!, name: 'Chapters/One.md/Two.md' }],
  })
  await expect(broken).rejects.toThrow()
  expect(await handoffBase(root)).toEqual({ 'Chapters/One.md': 'one', 'Chapters/Two.md': 'two' })

  // The new base replaces the old one and is not merged into it, so `Two.md` must be gone
  // afterwards.
  await resetBase(root, { ...first, entries: changed })
  expect(await handoffBase(root)).toEqual({ 'Chapters/One.md': 'new' })
})
