/*
 * Runs the translation tools and prompts through a test connector on book folders on disk, and
 * checks both the answers and the files left behind. Each test starts from `spanish`, which makes
 * a small book, has make_translation copy it into Spanish, and returns short ways to call the
 * tools on that copy. Several tests then change the original or the copy behind the connector's
 * back, with plain file calls or the app's own functions, to see that the author's words survive
 * and that the status stays right.
 */
import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { connectorOn, grant, testConnector } from '../../test/support/connector'
import { coverOf } from '../../test/support/covers'
import { tempBook } from '../../test/support/tempBook'
import { loadProject } from '../core/book/loadProject'
import { followTranslation } from '../core/book/pages/followRecords'
import { readChapterFile, saveChapterFile } from '../core/book/pages/pageStore'
import { renamePageFiles } from '../core/book/pages/renamePages'
import { setBookMeta } from '../core/book/settings/bookSettings'
import { followOriginalPages } from '../core/book/translationLink'
import { listCopies, loadDesign, saveDesign } from '../core/cover/coverFile'
import { readLedger } from '../core/reviews/aiLedger'
import { LANGUAGES } from '../shared/book/languages'
import { textLayer } from '../shared/cover/layers'
import { coverWords } from '../shared/cover/words'

const STORM = '# The Storm\n\n> It *rained*.\n\n<!-- mine -->\n'
const LINES = [
  { n: 1, text: 'La tormenta' },
  { n: 3, text: '*Llovió*.' },
]

/**
 * `storm` may be a Buffer, so that a test can put bytes of another encoding on disk.
 */
async function spanish(storm: string | Buffer = STORM) {
  // “1984” reads the same in Spanish, which gives one test a detail that is finished without being
  // changed.
  const meta = { title: 'Rain', subtitle: 'A novel', tagline: '1984', description: 'Wet.' }
  const files = {
    'Chapters/01 The Storm.md': storm,
    'Chapters/02 Paris.md': '# Paris\n',
    'Production Notes/Names.md': 'Ada',
  }
  const { root: Rain } = await tempBook(files, { meta })
  // Saved before make_translation runs, so that the copy starts with the same word on its cover.
  await saveDesign(await loadProject(Rain), coverOf([textLayer('custom', 'front', { id: 'label', text: 'A Novel' })]))
  const connector = await testConnector({ books: [Rain], translate: true, translateAi: true, translateMake: true })
  const make = async (language: string) =>
    JSON.parse(await connector.call('make_translation', { book: Rain, language }))
  // “español” is the language's own name for itself, so each test also passes through that way of
  // naming a language.
  const book: string = (await make('español')).folder
  // `args` is spread last, so a test can name another book than the copy.
  const call = (tool: string, args = {}) => connector.call(tool, { book, ...args })
  const status = async () => JSON.parse(await call('translation_status'))
  return { ...connector, Rain, book, make, call, status, storm: join(book, 'Chapters/01 The Storm.md') }
}

test('a page is written whole or not at all, and only once', async () => {
  const { call, status, storm } = await spanish()
  const page = '01 the storm'
  expect(JSON.parse(await call('read_translation_page', { page })).lines).toEqual([
    { n: 1, text: 'The Storm' },
    { n: 3, text: 'It *rained*.' },
  ])
  await expect(call('write_translation_page', { page, lines: LINES.slice(1) })).rejects.toThrow(
    /^Nothing was written to “01 The Storm”\. .*\nLine 1 is missing\.$/,
  )
  expect(readFileSync(storm, 'utf8')).toBe(STORM)
  await call('write_translation_page', { page, lines: LINES })
  expect(readFileSync(storm, 'utf8')).toBe('# La tormenta\n\n> *Llovió*.\n\n<!-- mine -->\n')
  expect(await status()).toMatchObject({ left: 1, pages: [{ state: 'done' }, { state: 'to translate' }] })
  // The same call fails the second time, because the page's words no longer match those of the
  // original.
  await expect(call('write_translation_page', { page, lines: LINES })).rejects.toThrow('not in the original’s words')
})

// The same word in three encodings. The page must be read as “Café” each time, and still be
// recognised as the original's words.
test.each([
  ['a byte order mark', Buffer.from('\ufeff# Café\n')],
  ['UTF-16', Buffer.from('\ufeff# Café\n', 'utf16le')],
  ['Windows-1252', Buffer.from('# Café\n', 'latin1')],
])('a page that another program saved with %s is translated like any other', async (_, bytes) => {
  const { call, storm } = await spanish(bytes)
  const page = '01 The Storm'
  expect(JSON.parse(await call('read_translation_page', { page })).lines).toEqual([{ n: 1, text: 'Café' }])
  await call('write_translation_page', { page, lines: [{ n: 1, text: 'Cafetería' }] })
  // Reading as utf8 keeps a byte order mark in the string, so this equality also shows that the
  // page was written as UTF-8 without one.
  expect(readFileSync(storm, 'utf8')).toBe('# Cafetería\n')
})

test('the ledger counts the written words as the book’s total does', async () => {
  const { call, book } = await spanish()
  // Split at its spaces the text has five pieces: La, tormenta, the dash, Llovió and the
  // exclamation mark. The ledger counts the three that are words.
  await call('write_translation_page', { page: '01 The Storm', lines: [LINES[0], { n: 3, text: '— *Llovió* !' }] })
  expect(await readLedger(book)).toMatchObject([{ kind: 'draft', words: 3 }])
})

test('what the author has typed since the page was read is not written over', async () => {
  const { call, storm } = await spanish()
  // The change is on disk before the call starts, so the refusal comes from the first look at the
  // page and not from the comparison at the moment of writing.
  writeFileSync(storm, STORM.replace('It', 'Mi'))
  await expect(call('write_translation_page', { page: '01 The Storm', lines: LINES })).rejects.toThrow('worked on it')
  expect(readFileSync(storm, 'utf8')).toContain('Mi *rained*')
})

test('a page stays to translate when its original is edited or moved away meanwhile', async () => {
  const { call, status, storm, Rain, book, dataFolder } = await spanish()
  // The copy no longer matches the original as it now is. It still counts as untranslated through
  // the digests kept from the time of copying.
  writeFileSync(join(Rain, 'Chapters/01 The Storm.md'), STORM.replace('It', 'Again it'))
  expect(await status()).toMatchObject({ left: 2 })
  // The grant now names only the copy, so after the rename below the original is neither on the
  // shelf nor at its old path.
  await grant({ books: [book], translateAi: true }, dataFolder)
  renameSync(Rain, `${Rain} 2`)
  expect(await status()).toMatchObject({ left: 2 })
  await call('write_translation_page', { page: '01 The Storm', lines: LINES })
  expect(readFileSync(storm, 'utf8')).toContain('La tormenta')
  expect(await status()).toMatchObject({ left: 1 })
})

// The translated “Paris” is word for word the original, so it is done only because its digest was
// noted as unchanged. A digest does not depend on the path, so the rename cannot undo it.
test('a page renamed in the original stays done, or to translate', async () => {
  const { call, status, Rain, book } = await spanish()
  await call('write_translation_page', { page: '02 Paris', lines: [{ n: 1, text: 'Paris' }] })
  const files = ['Chapters/01 The Storm.md', 'Chapters/02 Paris.md']
  const requests = files.map((file, at) => ({ file, to: `New ${at}` }))
  const renamed = await renamePageFiles(await loadProject(Rain), requests)
  // `renamed.files` is in the order of the requests, which is why the index pairs each old path
  // with its new one.
  await followOriginalPages(
    book,
    Rain,
    files.map((from, at) => ({ from, to: renamed.files[at]! })),
  )
  writeFileSync(join(Rain, renamed.files[0]!), STORM.replace('It', 'Again it'))
  expect(await status()).toMatchObject({ pages: [{ state: 'to translate' }, { state: 'done' }] })
})

test('what is the same in both languages is not offered again, so the work ends', async () => {
  const { call, status, book } = await spanish()
  await call('write_translation_page', { page: '02 Paris', lines: [{ n: 1, text: 'Paris' }] })
  await call('suggest_book_details', { fields: { tagline: '1984' }, cover: [{ id: 'label', text: 'A Novel' }] })
  await call('name_translation_pages', { names: [{ page: '02 Paris', name: 'París' }] })
  const now = await status()
  expect(now).toMatchObject({ left: 1, pages: [{}, { page: '02 París', state: 'done' }] })
  // The tagline has gone from the details though its words are the same. An empty list of cover
  // words is left out of the JSON, so it reads back as undefined.
  expect([Object.keys(now.details), now.coverWords]).toEqual([['title', 'subtitle', 'description'], undefined])
  // Words that were left as they are do not count as written by the AI app, so no ledger was
  // started.
  expect(readdirSync(join(book, '.kvlettrow'))).not.toContain('assistant-ledger.json')
})

test('details and cover words go straight in, except over the author’s own', async () => {
  const { call, status, book } = await spanish()
  // The copy's description is now the author's own, so the one sent below must wait while the
  // title goes in.
  await setBookMeta(book, { ...(await loadProject(book)).meta, description: 'Mojado, a mi manera.' })
  const answer = await call('suggest_book_details', {
    fields: { title: 'Lluvia', description: 'Húmedo.' },
    cover: [{ id: 'label', text: 'Novela' }],
  })
  expect(answer).toMatch(
    /^Put into the translation: Title \(translated\), 1 of the cover’s .*\nSent .* These are not put in/,
  )
  const now = await loadProject(book)
  expect(now.meta).toMatchObject({ title: 'Lluvia', subtitle: 'A novel', description: 'Mojado, a mi manera.' })
  expect(coverWords((await loadDesign(now))!)).toEqual([{ id: 'label', text: 'Novela' }])
  expect(await listCopies(book)).toHaveLength(1)
  // The description is no longer listed, although the suggestion for it was not put in.
  expect((await status()).details).toEqual({ subtitle: 'A novel', tagline: '1984' })
})

test('a biography that is too long to store waits for the author', async () => {
  const { call, book, Rain } = await spanish()
  // The original and the copy get the same text, so the biography still counts as the original's
  // words and its length alone keeps the new one out. The new one has 150 times 9, or 1350,
  // characters.
  for (const root of [Rain, book]) await setBookMeta(root, { authorBio: 'She writes.' }, ['authorBio'])
  const answer = await call('suggest_book_details', { fields: { authorBio: 'Escribe. '.repeat(150) } })
  expect(answer).toMatch(/^Sent to Folvane: About the author/)
  expect((await loadProject(book)).meta.authorBio).toBe('She writes.')
})

// In “0100 horas” the 01 is followed by another digit, so it is part of the name and stays. In the
// last case the slashes and the leading tilde go, so the file cannot land in another folder.
test.each([
  ['La tormenta.md', '01 La tormenta'],
  ['01: La_tormenta', '01 La tormenta'],
  ['0100 horas', '01 0100 horas'],
  ['~../La/tormenta', '01 ..Latormenta'],
])('a page named %j keeps its number and its folder', async (name, renamed) => {
  const { call, book } = await spanish()
  await call('name_translation_pages', { names: [{ page: '01 The Storm', name }] })
  expect(readdirSync(join(book, 'Chapters'))).toContain(`${renamed}.md`)
})

test('a save under a name that the connector has taken away follows the page, and is still guarded', async () => {
  const { book } = await spanish()
  const [from, to] = ['Chapters/01 The Storm.md', 'Chapters/01 La tormenta.md']
  await readChapterFile(book, from)
  // As another process leaves it, of whose renames this one remembers nothing.
  renameSync(join(book, from), join(book, to))
  await followTranslation(book, [{ from, to }])

  // Both saves use the old name. The second shows that the page is still followed after the first
  // has gone to the new file, and the old file must not come back.
  for (const text of ['Mine.', 'Mine too.']) expect(await saveChapterFile(book, from, text)).toMatchObject({ ok: true })
  expect([existsSync(join(book, from)), readFileSync(join(book, to), 'utf8')]).toEqual([false, 'Mine too.'])
  writeFileSync(join(book, to), 'Theirs.')
  expect(await saveChapterFile(book, from, 'Late.')).toMatchObject({ changedElsewhere: true })
})

test('one bad name renames nothing', async () => {
  const { call, status } = await spanish()
  // The first name is good, the second is one character over the limit of 80, and the third
  // belongs to a production note. Both problems must come in one answer, and the good name must
  // not be used.
  const names = [
    { page: '01 The Storm', name: 'La tormenta' },
    { page: '02 Paris', name: 'x'.repeat(81) },
    { page: 'Names', name: 'Nombres' },
  ]
  await expect(call('name_translation_pages', { names })).rejects.toThrow(
    /too long \(81 .*\n“Names” is not a page to name/,
  )
  expect((await status()).pageNames).toHaveLength(2)
})

test('a translation that exists is given again, and the seventh new one in an hour is refused', async () => {
  const { make, book } = await spanish()
  // The Spanish copy and these five make six. Spanish and Hebrew must stay outside this slice of
  // the list, or the count would be wrong and Hebrew would be found instead of refused.
  for (const { code } of LANGUAGES.slice(2, 7)) await make(code)
  expect(await make('es-MX')).toMatchObject({ made: false, folder: book })
  await expect(make('Hebrew')).rejects.toThrow('Folvane has made 6 new translations')
})

test('two connectors that are asked for one translation at once make one folder', async () => {
  const { Rain, dataFolder } = await spanish()
  const make = () => connectorOn(dataFolder).call('make_translation', { book: Rain, language: 'fr' })
  const [one, other] = (await Promise.all([make(), make()])).map((answer) => JSON.parse(answer))
  // Either call may win, so the test asks only that one made the folder and the other was given
  // it.
  expect(other).toMatchObject({ folder: one.folder, made: !one.made })
})

test('the prompts name the right book, and only the work that was asked for', async () => {
  const { prompt, book, Rain } = await spanish()
  expect(await prompt('translate_hebrew')).toContain(`make_translation with book: “${Rain}” and language: “he”`)
  const rules = await prompt('translate_book', { book, pages: '02 paris', note: 'Usted.' })
  expect(rules).toContain(`name the book as book: “${book}” (its folder`)
  // Naming a page leaves out the step for details and cover, so the pages are step 2 here and step
  // 3 in the next check.
  expect(rules).toMatch(/production note “Names”.*\n2\. For each page[\s\S]*¿ and ¡.*\n- From the author: Usted\./)
  expect(await prompt('translate_book', { book })).toContain('\n3. Then, for each page')
  await expect(prompt('translate_book', { book: Rain })).rejects.toThrow('“Rain” is not a translation.')
})
