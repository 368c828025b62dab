/*
 * Splits and reassembles real temporary book folders, and checks which files and keys of book.json
 * cross in either direction. splitPart reads a folder, gatherBook joins the four parts in memory,
 * and assembleBook writes the result, whose listing is then compared. Some parts are altered or
 * made by hand in between, to show that names are judged again on the way in and not only when a
 * book is split.
 */
import { readdirSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { HOUSE_PARTS } from '../../shared/house/vocabulary'
import { assembleBook, gatherBook, type Part, readPart, splitPart, zipPart } from './partFiles'

/**
 * Entries carry the part's prefix and come first; pictures are keys of json.files and have none.
 * So one list can hold “text/Chapters/One.md” beside “Chapters/images/a.PNG”.
 */
const namesIn = ({ entries, json }: Part) => [...entries.map(({ name }) => name), ...Object.keys(json.files ?? {})]
const allParts = (root: string) => Promise.all(HOUSE_PARTS.map((part) => splitPart(root, part)))

test('the text takes the pages and their pictures, each stored once, and nothing private or linked', async () => {
  const { root } = await tempBook({
    'Chapters/One.md': 'one',
    'Chapters/images/a.PNG': 'same',
    'Illustrations/b.png': 'same',
    'Chapters/_ideas.md': 'private',
    'Chapters/_ideas.md~': 'private',
    'Chapters/AGENTS.md': 'guide',
    'Chapters/One.md.1-00000000.kvl-tmp': 'left by a crash',
    'Journal/Diary.md': 'private',
    'Cover/front.jpg': 'front',
  })
  symlinkSync(join(root, 'Journal/Diary.md'), join(root, 'Chapters/Linked.md'))
  // readdir follows a link that stands for a part's whole folder, so the check of each file's real
  // path has to keep Away.md out.
  symlinkSync(tempFolder({ 'Away.md': 'outside' }), join(root, 'Production Notes'))
  const text = await splitPart(root, 'text')
  expect(namesIn(text)).toEqual(['text/Chapters/One.md', 'Chapters/images/a.PNG', 'Illustrations/b.png'])
  // Both pictures hold the same bytes, and the ending is lowered before it joins the hash, so .PNG
  // and .png give one stored name.
  expect([...text.pictures.keys()]).toEqual([expect.stringMatching(/^[0-9a-f]{64}\.png$/)])
  expect(namesIn(await splitPart(root, 'cover'))).toEqual(['front.jpg'])
})

test('a picture that a page shows from a folder of no part goes to the house and comes back', async () => {
  const { root } = await tempBook({ 'Chapters/One.md': '![](../Art/map.png)', 'Art/map.png': 'map', 'Art/b.png': '' })
  const parts = await allParts(root)
  expect(namesIn(parts[0]!)).toEqual(['text/Chapters/One.md', 'Art/map.png'])
  const copy = join(tempFolder(), 'Copy')
  await assembleBook(copy, await gatherBook('id', parts, async () => Buffer.from('map')))
  expect(readdirSync(join(copy, 'Art'))).toEqual(['map.png'])
})

test.each([
  ['Marks/seal.png', true],
  ['Marks/tax.txt', false],
  ['Journal/me.png', false],
  ['Cover/seal.png', false],
])('a publisher’s mark at %s travels with the text: %s', async (publisherMark, travels) => {
  const { root } = await tempBook({ [publisherMark]: 'mark' }, { meta: { publisherMark } })
  expect(namesIn(await splitPart(root, 'text'))).toEqual(travels ? [publisherMark] : [])
})

test('a part file writes nothing outside its part, and nothing through a link', async () => {
  const { root, read } = await tempBook({ 'Chapters/One.md': 'one', 'Journal/Diary.md': 'private' })
  const [text, ...rest] = await allParts(root)
  symlinkSync(join(root, 'Journal/Diary.md'), join(root, 'Chapters/Linked.md'))
  const strays = ['../Out.md', 'Chapters/../../Out.md', '.kvlettrow/house.json', 'Journal/Diary.md', 'Cover/a.txt']
  // Linked.md passes the check by name and is stopped only at writing, when its real path turns
  // out to be the private diary. Two.md is the one good entry, and must still arrive.
  const entries = [...strays, 'Chapters/Linked.md', 'Chapters/Two.md'].map((name) => ({
    name: `text/${name}`,
    data: Buffer.from('theirs'),
  }))
  // The first has a path outside the book, the second a stored name of the wrong form. Both must
  // be dropped before the fetch, as the rejecting callback would make gatherBook fail.
  const files = { '../out.png': `${'0'.repeat(64)}.png`, 'Chapters/a.png': '../../other-book' }
  const hostile: Part = { part: 'text', json: { ...text!.json, files }, entries }
  await assembleBook(root, await gatherBook('id', [hostile, ...rest], () => Promise.reject(new Error('fetched'))))

  expect(readdirSync(dirname(root))).toEqual(['Book'])
  expect(readdirSync(root).sort()).toEqual(['.kvlettrow', 'Chapters', 'Journal', 'book.json'])
  // This version lacks One.md, so the page is cleared away, but only after a snapshot of it was
  // taken.
  expect(readdirSync(join(root, '.kvlettrow'))).toEqual(['snapshots'])
  expect([read('Journal/Diary.md'), read('Chapters/Two.md')]).toEqual(['private', 'theirs'])
})

test('a version that takes a file for a folder is skipped there, and the next one still goes in', async () => {
  const { root, read } = await tempBook({ 'Chapters/One.md': 'one' })
  const [text, ...rest] = await allParts(root)
  const strays = ['Chapters/One.md/Two.md', 'book.json'].map((name) => ({
    name: `text/${name}`,
    data: Buffer.from(''),
  }))
  // Listing this notes folder meets a file and fails with ENOTDIR, which has to count as an empty
  // folder.
  const book = { folders: { ...NEW_BOOK_FOLDERS, notes: 'book.json' } }
  const hostile: Part = { part: 'text', json: { book }, entries: [...text!.entries, ...strays] }
  for (const version of [hostile, text!]) {
    await assembleBook(root, await gatherBook('id', [version, ...rest], Promise.reject))
    expect([read('Chapters/One.md'), namesIn(await splitPart(root, 'text'))]).toEqual(['one', ['text/Chapters/One.md']])
  }
})

test('each key of book.json comes from its own part only', async () => {
  const part = (part: Part['part'], json: object): Part => ({ part, json: { kind: part, ...json }, entries: [] })
  const parts = [
    part('text', { book: { folders: NEW_BOOK_FOLDERS, style: 'text’s', shelf: 'text’s', meta: { isbn: '1' } } }),
    part('look', { book: { style: 'look’s', order: ['look’s'] } }),
    part('cover', { meta: { cover: 'cover’s', title: 'cover’s' } }),
    part('details', { meta: { id: 'theirs', title: 'Ebb', printCover: 'details’' } }),
  ]
  // The text's style is dropped for the look's, shelf does not travel, and the id is the caller's.
  // printCover is taken from the cover alone, so the details' value leaves no key.
  expect((await gatherBook('mine', parts, Promise.reject)).json).toEqual({
    folders: NEW_BOOK_FOLDERS,
    style: 'look’s',
    meta: { id: 'mine', title: 'Ebb', cover: 'cover’s' },
  })
  // The details are missing too, but the parts are looked up in the order of HOUSE_PARTS, so the
  // cover is named.
  await expect(gatherBook('mine', parts.slice(0, 2), Promise.reject)).rejects.toThrow('The cover of this book is not')
  await expect(readPart('text', await zipPart(parts[2]!))).rejects.toThrow(
    'The text on the server says it is the cover.',
  )
})

// An empty chapters is allowed, so in the middle rows the notes folder alone causes the refusal.
// An empty notes is refused and not replaced by the default, as ?? lets an empty string through.
test.each([
  [{}, 'has not been opened in Folvane yet'],
  ...['../up', '/root', 'C:notes', '.hidden', 'a//b', 'a\\b', ''].map((notes) => [{ chapters: '', notes }, 'outside']),
  [{ chapters: 'Chapters', parts: ['a/b'] }, 'outside'],
] as [object, string][])('the folders %j are refused', async (folders, sentence) => {
  await expect(splitPart(tempFolder({ 'book.json': JSON.stringify({ folders }) }), 'text')).rejects.toThrow(sentence)
})
