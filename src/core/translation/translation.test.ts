/*
 * Runs translations through their whole life on real folders: making the copy, sending it to a
 * reviewer with its original, taking back her marks, and renaming or deleting pages. Each test
 * starts from the small book that `rain` builds and translates it, often loading the result from
 * disk again, so that what was stored is checked and not only what was returned. The folder of the
 * sealing key is state that the tests share. It is set anew before each one, and a test plays
 * another computer by changing it.
 */
import { existsSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { loadProject } from '../book/loadProject'
import { createPage, deleteChapter } from '../book/pages/pageOperations'
import { renamePageFile } from '../book/pages/renamePages'
import { checkedForReview, readLink, recordChecked, setChecked, setTranslationKeyDirs } from '../book/translationLink'
import { readOriginalPage } from '../book/translationOriginal'
import { packBook } from '../exchange/packBook'
import { originalGoing } from '../exchange/packedOriginal'
import { bookEntries } from '../exchange/readPack'
import { unpackPack } from '../exchange/unpackBook'
import { makeTranslation } from './makeTranslation'

// Keeps the real functions but lets a test replace one, which the test of a failed making needs
// for `writeFile`.
vi.mock('node:fs/promises', { spy: true })

/**
 * A copy keeps the file names of its pages, so these paths serve for the original and the
 * translation.
 */
const STORM = 'Chapters/01 The Storm.md'
const COPYRIGHT = 'Chapters/00 Copyright.md'
/**
 * Fixed, so that a piece of it can be searched for in the copy's book.json.
 */
const ID = '11111111-1111-4111-8111-111111111111'
const read = (...path: string[]) => readFileSync(join(...path), 'utf8')

let keyDir: string
// A test below leaves the key folder pointing elsewhere, so it has to be set again for each test.
beforeEach(() => {
  keyDir = tempFolder()
  setTranslationKeyDirs(keyDir)
})

/**
 * Holds one case of each kind: a private journal, notes, two exported covers, one of them numbered
 * "(2)", and a picture that is no finished cover. The title has characters that the folder's name
 * leaves out.
 */
async function rain(format = 'markdown', storm = 'It rained.\n') {
  const files = {
    [STORM]: storm,
    [COPYRIGHT]: '© {{author}}\n\nBy {{publisher}}\n',
    'Journal/Secret.md': 'Mine.\n',
    'Production Notes/Names.md': 'Ada\n',
    'Cover/Rain_2026-05-01_0930am.jpg': 'made',
    'Cover/Rain_pb_2026-05-01_0930am (2).pdf': 'made',
    'Cover/sky.jpg': 'a source',
  }
  const meta = { id: ID, title: 'Rain: Why?', isbn: '9780306406157' }
  const book = await tempBook(files, { format, meta, sentVersion: 3, frontMatter: { '00 Copyright.md': 'copyright' } })
  return loadProject(book.root)
}

const translated = async (language = 'es') => loadProject(await makeTranslation(await rain(), language))

test('a translation is a new book without the original’s identity, private pages and finished covers', async () => {
  const original = await rain()
  // Takes the folder name "Rain Why (Español)", so that the next copy has to add a 2.
  await makeTranslation(original, 'es')
  const copy = await loadProject(await makeTranslation(original, 'es-MX'))
  expect(basename(copy.folder)).toBe('Rain Why (Español) 2')
  expect(copy).toMatchObject({
    meta: { language: 'es', originalTitle: 'Rain: Why?', originalLanguage: 'en' },
    translation: { title: 'Rain: Why?', language: 'en' },
    notes: [{ name: 'Names' }],
    journal: [],
  })
  // "1111-4111" is the middle of the original's id, which the copy must not share.
  expect(read(copy.folder, 'book.json')).not.toMatch(/isbn|sentVersion|1111-4111/)
  expect(readdirSync(join(copy.folder, 'Cover'))).toEqual(['sky.jpg'])
  expect(read(copy.folder, COPYRIGHT)).toBe('© {{author}}\n\n{{translation}}\n\n{{original}}\n\nBy {{publisher}}\n')
  expect(read(original.folder, COPYRIGHT)).not.toContain('translation')
  // The mask removes the file type from the mode. What remains lets only the owner read and write
  // the key.
  expect(statSync(join(keyDir, 'translation-key')).mode & 0o777).toBe(0o600)
  await expect(makeTranslation(copy, 'fr')).rejects.toThrow('already a translation, of “Rain: Why?”')
  await expect(makeTranslation(original, 'EN-gb')).rejects.toThrow('already in that language')
})

test.each([
  ['classic', ':r: Ada\n:epigraph: :r: Rain\n:c: Mid :r: way\n', 'Ada\n:epigraph: Rain\n:c: Mid :r: way\n'],
  [
    'markdown',
    '<p style="text-align: right">Ada</p>\n<p style="color: red; text-align:right;">Rain</p>\n',
    '<p>Ada</p>\n<p style="color: red">Rain</p>\n',
  ],
])(
  'in Hebrew a %s page loses its right alignment, and the book gets a font with its letters',
  async (format, was, now) => {
    const original = await rain(format, was)
    const hebrew = await loadProject(await makeTranslation(original, 'he'))
    expect(read(hebrew.folder, STORM)).toBe(now)
    expect(hebrew.pageSetup.fontFamily).toContain('Frank Ruhl Libre')
    // German is read in the same direction as English, so the page must come through exactly as it
    // was.
    expect(read(await makeTranslation(original, 'de'), STORM)).toBe(was)
  },
)

test('a making that fails leaves no folder', async () => {
  const original = await rain()
  const { writeFile } = await import('node:fs/promises')
  // Only the link's file fails. Other writes succeed without writing anything while this stands
  // in, and "translation-copied.json" does not match the ending.
  vi.mocked(writeFile).mockImplementation(async (path) => {
    if (String(path).endsWith('translation.json')) throw new Error('The disk is full.')
  })
  await expect(makeTranslation(original, 'es')).rejects.toThrow('The disk is full.')
  // Without this, the tests that follow would write no files through this function.
  vi.mocked(writeFile).mockRestore()
  expect(existsSync(join(dirname(original.folder), 'Rain Why (Español)'))).toBe(false)
})

test('the original goes to a reviewer, and her marks come back', async () => {
  const copy = await translated()
  // Now the two books differ on this page, so "It rained." further down can only come from the
  // original that was sent along.
  writeFileSync(join(copy.folder, STORM), 'Llovió.\n')
  expect(await originalGoing(copy)).toMatchObject({ goes: true, pages: 2 })
  const received = await loadProject(await unpackPack(await bookEntries((await packBook(copy)).data), tempFolder()))
  expect(received.translation?.withOriginal).toBe(true)
  expect(await readOriginalPage(received, STORM)).toMatchObject({ found: true, text: 'It rained.\n' })
  // Only the pages and book.json of the original travel, not its journal, notes or cover.
  expect(readdirSync(join(received.folder, '.kvlettrow/original')).sort()).toEqual(['Chapters', 'book.json'])

  await setChecked(received, STORM, true, '')
  // The second mark is for a page that the copy does not have, so only one of the two is recorded.
  const marks = [...(await checkedForReview(received)), { page: 'Chapters/Added.md', at: 1 }]
  expect(await recordChecked(copy.folder, marks, 'Bea')).toBe(1)
  expect((await readLink(copy.folder))?.checked).toEqual({ [STORM]: { by: 'Bea', at: marks[0]!.at } })
})

test('a page that takes the name of a deleted one is not checked yet', async () => {
  const copy = await translated()
  // Deletes at once, in place of moving the file to a trash.
  const trash = async (path: string) => rmSync(path)
  for (const page of [STORM, COPYRIGHT]) await setChecked(copy, page, true, 'Eva')
  for (const page of [STORM, COPYRIGHT]) await deleteChapter(copy, page, trash)
  const { file } = await createPage(copy, { section: 'book', name: '01 The Storm', text: 'New.' })
  expect((await loadProject(copy.folder)).translation?.checked).toEqual([COPYRIGHT])
  await renamePageFile(copy, file, '00 Copyright')
  expect((await loadProject(copy.folder)).translation?.checked).toBeUndefined()
})

test('a link that this computer did not seal can show its original, but never send it', async () => {
  const copy = await translated()
  // The key that sealed the link is now in a further folder, not the main one, and still counts as
  // this computer's.
  setTranslationKeyDirs(tempFolder(), [keyDir])
  expect(await originalGoing(copy)).toMatchObject({ goes: true })
  // With that folder gone too, the seal is no longer recognized: the original can be read here,
  // but a pack leaves it out and arrives without a link.
  setTranslationKeyDirs(tempFolder())
  expect(await originalGoing(copy)).toMatchObject({ goes: false, why: 'elsewhere' })
  expect(await readOriginalPage(copy, STORM)).toMatchObject({ found: true })
  const received = await loadProject(await unpackPack(await bookEntries((await packBook(copy)).data), tempFolder()))
  expect(received.translation).toBeUndefined()
})

test('a link that was pointed at another book shows nothing of it', async () => {
  const copy = await translated()
  const link = (await readLink(copy.folder))!
  // The seal is still that of the old link. The other folder is a real book with a page of the
  // same name, so a missing file cannot be why nothing is found.
  const forged = { ...link, of: { ...link.of, id: '', folder: (await rain()).folder } }
  writeFileSync(join(copy.folder, '.kvlettrow/translation.json'), JSON.stringify(forged))
  expect(await readOriginalPage(copy, STORM)).toMatchObject({ found: false })
})

test('an added page and a moved original are each named', async () => {
  const copy = await translated()
  // Every plain object inherits a property of this name, so a careless lookup among the link's
  // pages would find something. It has to count as an added page.
  expect(await readOriginalPage(copy, 'constructor')).toMatchObject({
    why: expect.stringMatching(/^This page was added/),
  })
  const { folder } = (await readLink(copy.folder))!.of
  // The link still names the old place, so the message can say where to put the folder back.
  renameSync(folder, `${folder} moved`)
  expect(await originalGoing(copy)).toMatchObject({ says: expect.stringMatching(/Put it back there to send it\.$/) })
})
