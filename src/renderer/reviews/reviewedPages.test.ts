/*
 * Checks that a page name from a review finds a file by its exact name first, and by the looser
 * comparison only after that.
 */
import { expect, test } from 'vitest'
import type { ProjectRecord } from '../../shared/book/project'
import { fileOfPageName } from './reviewedPages'

test.each([
  ['the_low  ebb', 'The Low Ebb'],
  // As another system may write it.
  ['Cafe\u0301', 'Caf\u00e9'],
])('a review’s page %j is the book’s %j, unless another has the very name', (name, own) => {
  const page = (name: string) => ({ file: `${name}.md`, name, kind: 'chapter' as const })
  const bookOf = (...names: string[]) =>
    ({ chapters: names.map(page), notes: [], journal: [], extras: [] }) as unknown as ProjectRecord
  expect(fileOfPageName(name, bookOf('Other', own))).toBe(`${own}.md`)
  // The looser match stands first, so order alone would pick the wrong file.
  expect(fileOfPageName(name, bookOf(own, name))).toBe(`${name}.md`)
})
