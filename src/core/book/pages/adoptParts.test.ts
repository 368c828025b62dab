/*
 * Tests how a book with one folder per part is turned into a single book, and how that offer is
 * declined. Each test builds a book on disk and passes the loaded project to `adoptPartFolders`.
 * The returned project then shows the order and kinds of the pages, while reading the files shows
 * new headings, rewritten picture links and moved pictures.
 */
import { expect, test } from 'vitest'
import { tempBook } from '../../../../test/support/tempBook'
import { NEW_BOOK_FOLDERS } from '../../../shared/book/folders'
import { declinePartFolders } from '../settings/bookSettings'
import { adoptPartFolders } from './adoptParts'

const PARTS = {
  '00_Front_Matter/Dedication.md': 'For you.',
  '00_Front_Matter/Preface.md': 'Before.',
  '01_Beginnings/A.md': 'A',
  '02_Endings/B.md': 'B',
  '02_Endings/Endings.md': '# Endings',
}

test('a book whose pages lie only in part folders becomes one book', async () => {
  const { project, read } = await tempBook({ ...PARTS, 'book.json': '{}' })
  expect(project.partFoldersFound).toEqual([
    { folder: '00_Front_Matter', title: 'Front Matter', pages: 2, front: true },
    { folder: '01_Beginnings', title: 'Beginnings', pages: 1, front: false },
    { folder: '02_Endings', title: 'Endings', pages: 2, front: false },
  ])
  const after = await adoptPartFolders(project)
  // Endings.md comes before B.md although it sorts after it, because it serves as the heading of
  // its part. Beginnings had no such page, so one is made. The front folder gets no heading:
  // Dedication takes its kind from its file name, and Preface becomes an unnumbered chapter.
  expect(after.chapters.map(({ file, kind, unnumbered }) => [file, kind, unnumbered])).toEqual([
    ['00_Front_Matter/Dedication.md', 'dedication', undefined],
    ['00_Front_Matter/Preface.md', 'chapter', true],
    ['01_Beginnings/Beginnings.md', 'part', undefined],
    ['01_Beginnings/A.md', 'chapter', undefined],
    ['02_Endings/Endings.md', 'part', undefined],
    ['02_Endings/B.md', 'chapter', undefined],
  ])
  expect([read('01_Beginnings/Beginnings.md'), after.extras, after.partFoldersFound]).toEqual([
    '# Beginnings\n',
    [],
    undefined,
  ])
})

test('folders that were declined are not offered or adopted', async () => {
  const declined = await declinePartFolders((await tempBook({ ...PARTS, 'book.json': '{}' })).project)
  expect(declined.partFoldersFound).toBeUndefined()
  // With no offer left, the project that comes back equals the one passed in.
  expect(await adoptPartFolders(declined)).toEqual(declined)
})

test('a chapters folder that was one of the parts keeps its order and its kinds, and each part its pictures', async () => {
  const { project, read } = await tempBook(
    {
      '1 One/A.md':
        '![](images/sea.png) ![](images/my%20map.png "Map") <img src="images/my map.png"> ![](images/same.png)',
      '1 One/Z.md': '',
      '1 One/images/sea.png': 'sea',
      '1 One/images/my map.png': 'map of part one',
      '1 One/images/same.png': 'same',
      '2 Two/B.md': '![](images/sea.png) ![](images/two.png) ![](images/my%20map.png)',
      '2 Two/images/sea.png': 'sea of part two',
      '2 Two/images/two.png': 'two',
      '2 Two/images/my map-2.png': 'map of part two',
      'images/my map.png': 'another map',
      'images/same.png': 'same',
    },
    {
      folders: { ...NEW_BOOK_FOLDERS, chapters: '1 One' },
      order: ['Z.md', 'A.md'],
      parts: ['Z.md'],
      leftOut: ['1 One/A.md'],
    },
  )
  // Z.md is already a part heading, so the first folder gets no second one; only "2 Two" gets a
  // new page.
  expect((await adoptPartFolders(project)).chapters).toMatchObject([
    { file: '1 One/Z.md', kind: 'part' },
    { file: '1 One/A.md', leftOut: true },
    { file: '2 Two/Two.md', kind: 'part' },
    { file: '2 Two/B.md' },
  ])
  // A different "my map.png" already lies in the shared folder, so this one becomes "my map-2.png"
  // in both the encoded link and the plain one. "same.png" has equal content there and keeps its
  // name.
  expect(read('1 One/A.md')).toBe(
    '![](images/sea.png) ![](images/my%20map-2.png "Map") <img src="images/my map-2.png"> ![](images/same.png)',
  )
  // Part two has no "my map.png" of its own. Its link follows part one's map to the new name, not
  // part two's unlinked "my map-2.png".
  expect(read('2 Two/B.md')).toBe('![](images/sea-2.png) ![](images/two.png) ![](images/my%20map-2.png)')
  expect(['sea', 'sea-2', 'two', 'my map', 'my map-2'].map((name) => read(`images/${name}.png`))).toEqual([
    'sea',
    'sea of part two',
    'two',
    'another map',
    'map of part one',
  ])
})
