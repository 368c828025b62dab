/*
 * Runs the page mark setters on a temporary book that each test builds anew, and compares the
 * project records they return. Two tables drive most of it: one sets each mark and takes it away,
 * the other tries each setter on a page that cannot carry its mark. The last two tests cover a
 * change of kind that also moves the page, and several statuses set in one call.
 */
import { expect, test } from 'vitest'
import { chapterFiles, pageNames, tempBook } from '../../../../test/support/tempBook'
import { bookPage } from '../../../shared/book/project'
import {
  setPageKind,
  setPageLeftOut,
  setPageNumbered,
  setPageSide,
  setPageSpaced,
  setPageStart,
  setPageStatus,
  setPageStatuses,
} from './pageMarks'

const [A, PART, TITLE] = ['Chapters/A.md', 'Chapters/Part.md', 'Chapters/0 Title.md']
const book = () =>
  tempBook(chapterFiles('0 Title', 'A', 'B', 'Part'), { frontMatter: { '0 Title.md': 'title' }, parts: ['Part.md'] })

// The last value in a row is often just an unknown one, such as 'top' for a side or 'yes' for
// leaving out, because anything not recognised must clear the mark. A start of 1.236 is stored as
// 1.24, while 12.5 is not accepted and so clears it.
test.each([
  [setPageStart, PART, 1.236, { start: 1.24 }, 12.5],
  [setPageSide, A, 'left', { side: 'left' }, 'top'],
  [setPageSpaced, A, true, { spaced: true }, false],
  [setPageStatus, A, 'done', { status: 'done' }, null],
  [setPageLeftOut, TITLE, true, { leftOut: true }, 'yes'],
  [setPageNumbered, A, false, { unnumbered: true }, 0],
  [setPageKind, A, 'plain', { kind: 'plain' }, 'title'],
])('%o sets its mark and takes it away', async (set, file, on, mark, off) => {
  const { project } = await book()
  // Set twice, so that a setter which merely toggled its mark would fail.
  await set(project, file, on)
  expect(bookPage(await set(project, file, on), file)).toEqual({ ...bookPage(project, file), ...mark })
  expect(await set(project, file, off)).toEqual(project)
})

test.each([
  [setPageKind, TITLE, 'Only chapters, section headings, plain pages and the prologue can be changed this way.'],
  [setPageStart, A, 'Only a dedication, an epigraph or a section page has a start of its own.'],
  [setPageSide, PART, 'The title page and a section heading have their page; the others choose theirs.'],
  [setPageSpaced, PART, 'Only a chapter or a prologue sets its own paragraphs.'],
  [setPageLeftOut, 'Journal/J.md', 'Only a page of the book can be left out of it.'],
  [setPageNumbered, PART, 'Only a chapter takes a number.'],
  [setPageStatus, 'Cover/a.md', 'Not a book file: Cover/a.md'],
])('%o refuses %s', async (set, file, sentence) => {
  await expect(set((await book()).project, file, true)).rejects.toThrow(sentence)
})

test('the prologue follows the front matter, also where no order is stored, and there is only one', async () => {
  const { project } = await book()
  // Takes B out of the numbering first: the record expected below has no `unnumbered`, so becoming
  // the prologue must clear it.
  await setPageNumbered(project, 'Chapters/B.md', false)
  const after = await setPageKind(project, 'Chapters/B.md', 'prologue')
  expect(pageNames(after)).toEqual(['0 Title', 'B', 'A', 'Part'])
  expect(after.chapters[1]).toEqual({ file: 'Chapters/B.md', name: 'B', kind: 'prologue' })
  await expect(setPageKind(project, A, 'prologue')).rejects.toThrow('This book has a prologue already.')
})

test('the statuses of several pages are set at once, and a page that is gone gets none', async () => {
  const { project, stored } = await book()
  await setPageStatus(project, PART, 'work')
  await setPageStatuses(project, { [A]: 'review', [PART]: null, 'Chapters/Gone.md': 'done', 'Cover/a.md': 'done' })
  expect(stored().status).toEqual({ [A]: 'review' })
})
