/*
 * Runs the book search on real temporary folders, once for which folders it enters and once for
 * its limit on visits.
 */
import { symlinkSync } from 'node:fs'
import { join, relative } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { setJournalsRoot } from '../book/journalsFolder'
import { findBooks } from './findBooks'

const tree = (...books: string[]) => tempFolder(Object.fromEntries(books.map((book) => [`${book}/book.json`, '{}'])))

test('finds books four levels down, once each, and enters nothing that it should not', async () => {
  const found = ['One', 'Writing/Novels/Series/Four']
  const root = tree(
    ...found,
    'One/Inside',
    'Writing/Novels/Series/Old/Five',
    'Music/Song',
    '.hidden/Book',
    'Tool.app/Book',
    'Tides (editor’s copies)/v1',
    "Salt (editor's copies)/v1",
    'Journals/Diary',
  )
  // A link is no directory to `readdir`'s entries, so the book behind it stays out.
  symlinkSync(tree('Linked'), join(root, 'Link'))
  setJournalsRoot(join(root, 'Journals'))
  onTestFinished(() => setJournalsRoot())

  // A missing start is passed over, and `One`, reached twice, is kept once.
  const books = await findBooks([join(root, 'Gone'), `${root}/`, join(root, 'One')])
  expect(books.map((book) => relative(root, book)).sort()).toEqual(found)
})

test('one count of visited folders serves the whole search', async () => {
  // The visits are `first`, `A` and `second`, so the limit of 3 stops before `B`.
  const [first, second] = [tree('A'), tree('B')]
  expect(await findBooks([first, second], { most: 3 })).toEqual([join(first, 'A')])
})
