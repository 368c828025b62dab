/*
 * Checks that a book's order, parts and marks survive when book.json writes accented names in one
 * Unicode form and the disk lists them in the other. The first test compares the loaded project
 * with the disk's names, then changes marks under those names. The second puts both forms in one
 * folder, where they are two separate pages.
 */
import { expect, test } from 'vitest'
import { chapterFiles, pageNames, tempBook } from '../../../test/support/tempBook'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { loadProject } from './loadProject'
import { setPageLeftOut, setPageStatus } from './settings/pageMarks'

test.each([
  ['NFC', 'NFD'],
  ['NFD', 'NFC'],
])('a book whose names were stored as %s and came back as %s keeps its order and its marks', async (stored, disk) => {
  // Normalizing the JSON text converts object keys too, so the file paths in `files` change form
  // along with the values.
  const inForm = <T>(form: string, value: T): T => JSON.parse(JSON.stringify(value).normalize(form))
  const files = { 'Récits/Été/Août.md': 'Words.', 'Récits/Fée.md': 'Words.', 'Récits/A.md': 'Words.' }
  const keys = {
    folders: { ...NEW_BOOK_FOLDERS, chapters: 'Récits', parts: ['Été'] },
    order: ['Été/Août.md', 'Fée.md', 'A.md'],
    parts: ['Été/Août.md'],
    leftOut: ['Récits/Fée.md'],
  }
  const { project, stored: bookJson } = await tempBook(inForm(disk, files), inForm(stored, keys))
  const [august, fairy] = inForm(disk, ['Récits/Été/Août.md', 'Récits/Fée.md']) as [string, string]
  expect(project.chapters).toMatchObject([
    { file: august, kind: 'part' },
    { file: fairy, leftOut: true },
    { file: inForm(disk, 'Récits/A.md') },
  ])
  // The match is made in memory only; book.json still has the stored form here.
  expect(bookJson()).toMatchObject(inForm(stored, keys))

  await setPageLeftOut(project, fairy, false)
  const { chapters } = await setPageStatus(project, august, 'done')
  expect(chapters[0]).toMatchObject({ file: august, kind: 'part', status: 'done' })
  expect(chapters[1]).not.toHaveProperty('leftOut')
})

test('where both forms are on the disk, each page has its own marks', async () => {
  const [one, two] = ['Fée'.normalize('NFC'), 'Fée'.normalize('NFD')]
  const { root } = await tempBook(chapterFiles(one, two), {
    order: [`${two}.md`, `${one}.md`],
    leftOut: [`Chapters/${two}.md`],
  })
  const project = await loadProject(root)
  expect(pageNames(project)).toEqual([two, one])
  // An exact name wins over one that is merely equal after normalizing, so the mark stays on
  // `two`.
  expect(project.chapters.map((page) => page.leftOut)).toEqual([true, undefined])
})
