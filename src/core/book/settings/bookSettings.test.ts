import { expect, test } from 'vitest'
import { tempBook } from '../../../../test/support/tempBook'
import { NEW_BOOK_FOLDERS } from '../../../shared/book/folders'
import {
  bookId,
  knownBookId,
  setAuthorName,
  setBookMeta,
  setChallenge,
  setPageSetup,
  setSeries,
  setShelf,
} from './bookSettings'
import { mergeBookJsonFrom, settlePrivateFolder } from './receivedBookJson'

test('the id is made once, and it and unknown fields outlive a change of the Book Details', async () => {
  const { root, project, stored } = await tempBook({}, { meta: { translator: 'Ann', own: 1 } })
  expect(await knownBookId(root)).toBeUndefined()
  const [id, again] = await Promise.all([bookId(root), bookId(root)])
  const after = await setBookMeta(root, { ...project.meta, id: 'other', translator: '', author: 'Lee' })
  expect([again, after.bookId]).toEqual([id, id])
  expect(stored().meta).toMatchObject({ author: 'Lee', own: 1 })
  expect(stored().meta).not.toHaveProperty('translator')
})

test('a page setup falls back on the book’s size and margins, but not on its font', async () => {
  const pageSetup = { size: 'a4', margins: { top: 1, right: 1, bottom: 1, left: 1 }, fontFamily: 'Lora' }
  const { root } = await tempBook({}, { pageSetup, style: { justify: false } })
  const after = await setPageSetup(root, { size: 'huge', margins: { top: 5, left: 'wide' }, binding: 'hardcover' })
  expect(after.pageSetup).toEqual({
    size: 'a4',
    margins: { ...pageSetup.margins, top: 3 },
    fontFamily: '',
    fontSize: '',
  })
  expect(after.style.justify).toBe(false)
  expect((await setPageSetup(root, {}, { hyphenate: true })).style).toMatchObject({ justify: true, hyphenate: true })
})

test('a challenge keeps its baseline as long as it keeps its first day', async () => {
  const { project } = await tempBook()
  const baseline = async (start: string, words: number) =>
    (await setChallenge(project, { start }, words)).challenge?.baseline
  expect([
    await baseline('2026-01-01', 10),
    await baseline('2026-01-01', 20),
    await baseline('2026-02-01', 30),
  ]).toEqual([10, 10, 30])
  await expect(baseline('soon', 0)).rejects.toThrow('That is not a challenge')
  expect((await setChallenge(project, null, 0)).challenge).toBeUndefined()
})

test('a shelf keeps its time, and a series its number only with a name', async () => {
  const { root, stored } = await tempBook()
  await setShelf(root, 'proof', 1)
  await setShelf(root, 'proof', 2)
  await setSeries(root, ' ', '3')
  expect(stored()).toMatchObject({ shelf: { is: 'proof', at: 1 }, meta: { seriesName: '', seriesNumber: '' } })
  await setShelf(root, 'draft')
  expect(stored().shelf).toBeUndefined()
})

test('the author’s name is changed only from the expected one, and nothing else with it', async () => {
  const { root, stored } = await tempBook({}, { own: 1, meta: { author: 'Ann  Lee' } })
  const before = stored()
  await expect(setAuthorName(root, 'Bo', 'Cy')).rejects.toThrow(
    'Its author is “Ann Lee” now, not “Bo”: nothing was changed.',
  )
  await setAuthorName(root, 'Ann Lee', ' Ann\nLi ')
  expect(stored()).toEqual({ ...before, meta: { author: 'Ann Li' } })
})

test.each([
  [{ journal: 'Chapters/Private' }, 'Journal'],
  [{ journal: 'production notes', cover: 'JOURNAL/Cover' }, 'Private Pages'],
  [{ chapters: '' }, 'Journal'],
  [{ journal: 'Chapters 2' }, 'Chapters 2'],
])('with the folders %j the private pages lie in %s', async (given, journal) => {
  const folders = { ...NEW_BOOK_FOLDERS, ...given }
  const { root, stored } = await tempBook({}, { folders })
  expect(await settlePrivateFolder(root)).toBe(journal !== folders.journal)
  expect(stored().folders).toEqual({ ...folders, journal })
})

test('a returned copy brings its order and details, but not its folders, shelf or id', async () => {
  const mine = { sentVersion: 3, shelf: { is: 'proof', at: 1 }, meta: { id: 'mine', title: 'Old' }, leftOut: ['a.md'] }
  const { root, stored } = await tempBook({}, mine)
  const theirs = {
    folders: { chapters: 'Journal' },
    order: ['b.md'],
    sentVersion: 2,
    challenge: { start: '2026-01-01' },
    meta: { id: 'theirs', title: 'New' },
  }
  await mergeBookJsonFrom(root, JSON.stringify(theirs))
  await mergeBookJsonFrom(root, '{')
  expect(stored()).toMatchObject({
    folders: NEW_BOOK_FOLDERS,
    order: ['b.md'],
    sentVersion: 3,
    shelf: mine.shelf,
    meta: { id: 'mine', title: 'New' },
  })
  expect([stored().challenge, stored().leftOut]).toEqual([undefined, undefined])
})
