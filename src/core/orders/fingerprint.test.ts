/*
 * Takes a book's fingerprint, changes some files or keys of book.json, and takes it again from the
 * reloaded project. Each row says whether the two must differ: what is printed counts, while a
 * page's status, unrelated files and the designer's own figures do not.
 */
import { expect, test } from 'vitest'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { loadProject } from '../book/loadProject'
import { bookFingerprint } from './fingerprint'

const FILES = {
  ...chapterFiles('One', 'Two'),
  'Illustrations/maps/harbour.PNG': 'a',
  'Cover/cover-design.json': '{"paper":"white","layers":[{"file":"Cover/front-photo.jpg","panel":"front"}]}',
  'Cover/front-photo.jpg': 'a',
}

// Pictures are stamped by size and time, not read, so their new contents differ in length: “a” is
// 1 byte, “larger” is 6.
test.each([
  ['a page', true, { 'Chapters/Two.md': 'other words' }, {}],
  ['a picture', true, { 'Illustrations/maps/harbour.PNG': 'larger' }, {}],
  ['the cover', true, { 'Cover/cover-design.json': '{}' }, {}],
  [
    'what the designer works out',
    false,
    {
      'Cover/cover-design.json':
        '{"pages":120,"paper":"white","layers":[{"file":"Cover/front-photo.jpg","panel":"front","fitted":20}]}',
    },
    {},
  ],
  [
    'the order of the design’s keys',
    false,
    { 'Cover/cover-design.json': '{"layers":[{"panel":"front","file":"Cover/front-photo.jpg"}],"paper":"white"}' },
    {},
  ],
  ['the photo on the cover', true, { 'Cover/front-photo.jpg': 'larger' }, {}],
  ['the order of the pages', true, {}, { order: ['Two.md', 'One.md'] }],
  ['leaving a page out', true, {}, { leftOut: ['Chapters/Two.md'] }],
  ['a page’s status', false, {}, { status: { 'Chapters/Two.md': 'done' } }],
  ['other files', false, { 'Journal/Day.md': 'x', 'Cover/export.jpg': 'x', 'Publish/book.pdf': 'x' }, {}],
])('%s changes the fingerprint: %s', async (_, changes, files, keys) => {
  const book = await tempBook(FILES)
  const before = await bookFingerprint(book.project)
  // Only the row's files are written again, since rewriting an unchanged picture would give it a
  // new time and so a new stamp.
  book.write({ ...files, 'book.json': JSON.stringify({ ...book.stored(), ...keys }) })
  expect((await bookFingerprint(await loadProject(book.root))) !== before).toBe(changes)
})
