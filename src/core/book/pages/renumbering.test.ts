import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../../test/support/tempBook'
import { numberChaptersAutomatically, renumberChapters, titleUntitledChapters } from './renumbering'
import { takeSnapshot } from './snapshots'

vi.mock('./snapshots', { spy: true })

/** Lets another program write while the operation is busy with its first page. */
function meanwhile(write: () => void): void {
  vi.mocked(takeSnapshot).mockImplementationOnce(async () => write())
}

test('chapters trade numbers in names and headings, and the marks stay with their pages', async () => {
  const [one, two, night] = ['Chapters/Chapter 1.md', 'Chapters/Chapter 2.md', 'Chapters/Night.md']
  const { root, project, read } = await tempBook(
    { [two]: '# Chapter 2\n\nFirst.', [one]: 'Second.', [night]: '# Chapter IX', ...chapterFiles('Interlude') },
    { order: ['Chapter 2.md', 'Chapter 1.md'], leftOut: [two] },
  )
  const { plan } = await renumberChapters(project, false)
  expect(plan).toEqual({
    changes: [
      { file: two, from: 'Chapter 2', to: 'Chapter 1', number: 1 },
      { file: one, from: 'Chapter 1', to: 'Chapter 2', number: 2 },
      { file: night, from: 'Night', to: 'Night', number: 3 },
    ],
    numbered: 3,
    unnumbered: 1,
  })
  expect(readdirSync(root).sort()).toEqual(['Chapters', 'book.json'])

  const { project: after, touched } = await renumberChapters(project, true)
  expect(touched.map(({ to }) => to)).toEqual([one, two, night])
  expect([one, two, night].map(read)).toEqual(['# Chapter 1\n\nFirst.', 'Second.', '# Chapter III'])
  expect(after.chapters.filter((page) => page.leftOut)).toMatchObject([{ file: one }])
  expect(await historyOf(root, one)).toEqual(['# Chapter 2\n\nFirst.'])
})

test('pages that stand in name order keep their places under their new names', async () => {
  const { project } = await tempBook(chapterFiles('7 Sea', 'Chapter 9', 'Dusk', 'X. Shore'))
  const { project: after } = await renumberChapters(project, true)
  expect(pageNames(after)).toEqual(['1 Sea', 'Chapter 2', 'Dusk', 'III. Shore'])
})

test('among names with leading zeros, a number that loses a digit gets one too', async () => {
  const { project } = await tempBook(chapterFiles('01 Ebb', '10 Flood', 'XI Slack'))
  const { project: after } = await renumberChapters(project, true)
  expect(pageNames(after)).toEqual(['01 Ebb', '02 Flood', 'III Slack'])
})

test('in a book that numbers its chapters, a typed number becomes the printed one', async () => {
  const { project } = await tempBook(chapterFiles('Ebb', 'Chapter 7 Flood', 'Interlude 3'), {
    order: ['Ebb.md', 'Chapter 7 Flood.md', 'Interlude 3.md'],
    unnumbered: ['Chapters/Interlude 3.md'],
    style: { chapterNumbers: 'number' },
  })
  const { plan } = await renumberChapters(project, false)
  expect(plan).toMatchObject({ changes: [{ to: 'Chapter 2 Flood', number: 2 }], numbered: 2, unnumbered: 1 })
})

test('renumbering and titling keep words that were written into a later page meanwhile', async () => {
  const numbered = await tempBook({ 'Chapters/A.md': '# Chapter 5', 'Chapters/B.md': '# Chapter 6' })
  meanwhile(() => numbered.write({ 'Chapters/B.md': '# Chapter 6\n\nNew words.' }))
  await renumberChapters(numbered.project, true)
  expect(numbered.read('Chapters/B.md')).toBe('# Chapter 2\n\nNew words.')

  const untitled = await tempBook(chapterFiles('A', 'B'))
  meanwhile(() => untitled.write({ 'Chapters/B.md': 'New words.' }))
  await titleUntitledChapters(untitled.project, true)
  expect(untitled.read('Chapters/B.md')).toBe('# B\n\nNew words.')
})

test('automatic numbering stops at a page that changed meanwhile', async () => {
  const { root, project, read, write, stored } = await tempBook({
    'Chapters/A.md': '# 1. A',
    'Chapters/B.md': '# 2. B',
  })
  meanwhile(() => write({ 'Chapters/B.md': '# 2. B\n\nNew words.' }))
  await expect(numberChaptersAutomatically(project, true)).rejects.toThrow(
    '“B” could not be changed: This page was changed',
  )
  // The first has lost its typed number, so the book must number it.
  expect([read('Chapters/A.md'), read('Chapters/B.md')]).toEqual(['# A', '# 2. B\n\nNew words.'])
  expect(stored().style).toMatchObject({ chapterNumbers: 'number' })
  expect(readdirSync(join(root, 'Chapters'))).toEqual(['A.md', 'B.md'])
})

test.each([
  ['none', { chapterNumbers: 'roman', chapterNumberLabel: false }],
  ['number', { chapterNumbers: 'number', chapterNumberLabel: true }],
])('automatic numbering of a book with numbers %s takes the typed ones out', async (chapterNumbers, style) => {
  const { project, read } = await tempBook(
    {
      'Chapters/A.md': '# I. Sea',
      'Chapters/B.md': '# II. Shore',
      'Chapters/C.md': '# Afterword',
      'Chapters/D.md': '# IV. Cut',
    },
    { style: { chapterNumbers }, leftOut: ['Chapters/D.md'] },
  )
  const { project: after } = await numberChaptersAutomatically(project, true)
  expect([read('Chapters/A.md'), read('Chapters/D.md')]).toEqual(['# Sea', '# IV. Cut'])
  expect(after.style).toMatchObject(style)
  expect(after.chapters.filter((page) => page.unnumbered)).toMatchObject([{ name: 'C' }])
})

test('only chapters of a Markdown book that have a name and no title get one', async () => {
  const others = {
    'Chapters/Titled.md': '# Other',
    'Chapters/Underlined.md': 'Other\n=====\n\nOne',
    'Chapters/Spread.md': '<!-- SPREAD: {"layers":[]} -->\n\nOne',
  }
  const files = { ...chapterFiles('01 The Sea', 'untitled 3', 'Cut', 'Plain'), ...others }
  const { project, read } = await tempBook(files, { leftOut: ['Chapters/Cut.md'], plain: ['Plain.md'] })
  expect((await titleUntitledChapters({ ...project, format: 'classic' }, false)).pages).toEqual([])
  expect((await titleUntitledChapters(project, true)).pages).toEqual([
    { file: 'Chapters/01 The Sea.md', name: '01 The Sea' },
  ])
  expect(read('Chapters/01 The Sea.md')).toBe('# The Sea\n\ntext of 01 The Sea')
})
