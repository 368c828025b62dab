/*
 * Runs the book-wide scan and clean-up with `draftWork` on temporary books on disk. The scan is
 * judged by its totals and samples. The clean-up is judged by its outcome and by the pages read
 * back afterwards, because the outcome names files but not their text. Each test builds its own
 * book, so none depends on another.
 */
import { expect, test } from 'vitest'
import { historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import { loadProject } from '../book/loadProject'
import { cleanBook, scanBook } from './cleanBook'
import { draftWork } from './draftWork'

/**
 * Both later headings test the file names: leading dots, underscores and spaces are dropped, so
 * "..." leaves nothing and becomes `Untitled`, while "_Three" becomes `Three`.
 */
const THREE = '# One\n\n"A."\n\n# ...\n\nB.\n\n# _Three\n\nC.\n'

test('the scan adds up over the pages, and spares those that are no chapters', async () => {
  const breaks = '# T\n\nA.\n\n* * *\n\nB.\n\n~ ~ ~\n\nC.\n\n# # #\n\nD.\n\n• • •\n\nE.'
  const files = { 'Chapters/a.md': breaks, 'Chapters/b.md': breaks, 'Chapters/t.md': '# Tides\n\n======' }
  const { pages, rules } = await scanBook(
    draftWork,
    (await tempBook(files, { frontMatter: { 't.md': 'title' } })).project,
  )
  // Four breaks on each of two chapters make 8. The title page counts among the 3 pages read, but
  // its row of signs is not reported.
  expect([pages, rules.sceneBreaks?.count, rules.sceneBreaks?.pages, rules.ornaments]).toEqual([3, 8, 2, undefined])
  // Samples stop at six for the whole book, so `a` gives all four of its own and `b` only two.
  expect(rules.sceneBreaks?.samples.map(({ page }) => page)).toEqual([...'aaaabb'])
})

test('a page of three chapters becomes three pages in its place, and its original goes to History', async () => {
  const book = await tempBook({ 'Chapters/a.md': THREE, 'Chapters/b.md': '# Clean\n' })
  const { project, ...outcome } = await cleanBook(draftWork, book.project, ['quotes', 'split'])
  expect(outcome).toEqual({
    changed: ['Chapters/a.md'],
    created: ['Chapters/Untitled.md', 'Chapters/Three.md'],
    counts: { quotes: 2, split: 2 },
  })
  expect(project.chapters.map(({ file }) => book.read(file))).toEqual([
    '# One\n\n“A.”\n',
    '# ...\n\nB.\n',
    '# _Three\n\nC.\n',
    '# Clean\n',
  ])
  // A page whose text stays the same is not rewritten, so `b` has no earlier copy.
  expect([await historyOf(book.root, 'Chapters/a.md'), await historyOf(book.root, 'Chapters/b.md')]).toEqual([
    [THREE],
    [],
  ])
})

test('a classic page is split although its blank lines go', async () => {
  const book = await tempBook({ 'Chapters/a.md': 'a.\n\nb.\n\nc.\n\nd.\n\nChapter 2\n\ne.\n' }, { format: 'classic' })
  const { project } = await cleanBook(draftWork, book.project, ['blankLines', 'split'])
  expect(pageNames(project)).toHaveLength(2)
  expect(project.chapters.map(({ file }) => book.read(file))).toEqual(['a.\nb.\nc.\nd.\n', '# Chapter 2\ne.\n'])
})

test('a page that cannot be rewritten stops the work under its name, and keeps every word once', async () => {
  const book = await tempBook({ 'Chapters/a.md': THREE, 'Chapters/b.md': '"B."' })
  // The new pages are made before `a` is rewritten, so this failure comes when they already exist
  // and must be taken back.
  book.write({ '.kvlettrow/snapshots': 'a file where History should be' })
  await expect(cleanBook(draftWork, book.project, ['quotes', 'split'])).rejects.toThrow('“a” could not be changed: ')
  // `b` keeps its straight quotes because the error ends the loop before its turn.
  expect([book.read('Chapters/a.md'), book.read('Chapters/b.md')]).toEqual([THREE, '"B."'])
  expect(pageNames(await loadProject(book.root))).toEqual(['a', 'b'])
})

test('the first words of a spread do not become a title, which would take them off its pages', async () => {
  const files = {
    'Chapters/a.md': '<!-- SPREAD: {"layers":[]} -->\n\nOne "red" fish\n\n7\n\nTwo\n',
    'Chapters/b.md': 'Goodnight "moon"\n\n![](../moon.png)\n',
    'Chapters/c.md': 'For Grown-Ups\n\nThe moon is far away.\n',
  }
  const { project, read } = await tempBook(files, { meta: { bookType: 'children' } })
  const scan = await scanBook(draftWork, project)
  // The lone 7 in `a` is not offered as a page number: removing it would shift the paragraphs that
  // the spread's boxes count.
  expect([scan.rules.titles?.samples, scan.rules.pageNumbers]).toEqual([
    [{ page: 'c', text: 'For Grown-Ups' }],
    undefined,
  ])
  await cleanBook(draftWork, project, ['pageNumbers', 'titles', 'quotes'])
  expect(Object.keys(files).map(read)).toEqual([
    files['Chapters/a.md'].replace('"red"', '“red”'),
    'Goodnight “moon”\n\n![](../moon.png)\n',
    '# For Grown-Ups\n\nThe moon is far away.\n',
  ])
})
