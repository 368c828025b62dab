import { join } from 'node:path'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { writeUnreadablePage } from '../../../test/support/tempFolder'
import { makeCopiesJob, makeKindleJob, makeKindleProof, makePrintJob } from './jobs'

test('the Kindle proof takes the author’s own ornament from the book’s folder', async () => {
  const style = { headingOrnament: true, ornament: 'own', ornamentImage: 'Illustrations/my leaf.png' }
  const { root } = await renderApp({ files: { 'Chapters/One.md': '# One\n\nAlpha\n' }, keys: { style } })
  const { pkg } = await makeKindleProof(root())
  expect(pkg.css).toContain('url("book-asset://book/Illustrations/my%20leaf.png')
})

test('a page that is left out is called as in the sidebar', async () => {
  const files = { 'Chapters/Chapter 2.md': '', 'Chapters/Chapter 1.md': 'Alpha\n' }
  const keys = { order: ['Chapter 2.md', 'Chapter 1.md'], style: { chapterNumbers: 'number' } }
  const { root } = await renderApp({ files, keys })
  const { warnings } = await makePrintJob(root(), root().project!)
  expect(warnings).toEqual(['“Chapter 1” is empty and was left out.'])
})

test('printed copies carry no ISBN', async () => {
  const files = { 'Chapters/Copyright.md': 'All rights reserved.\n\nISBN {{isbn}} (paperback)\n' }
  const { root } = await renderApp({ files, keys: { meta: { isbn: '978-1-86197-876-9' } } })
  const { job } = await makeCopiesJob(root(), root().project!)
  expect(job.html).toContain('All rights reserved.')
  expect(job.html).not.toContain('ISBN')
})

const PAGES = { 'Chapters/One.md': '# One\n\nAlpha\n', 'Chapters/One (conflicted copy).md': '# One\n\nAlph\n' }

test('a page that another program put into the book is named in proofs and published files until it has its place', async () => {
  const { root } = await renderApp({ files: PAGES, keys: { order: ['One.md'] } })
  const named = expect.stringContaining('put “One (conflicted copy)” into the book’s folder')
  expect((await makePrintJob(root(), root().project!)).job.bookWarnings).toEqual([named])
  expect((await makeKindleProof(root())).bookWarnings).toEqual([named])
  expect((await makeKindleJob(root(), root().project!)).warnings).toEqual([named])

  const [one, copy] = Object.keys(PAGES) as [string, string]
  await root().bookSession.reorder([copy, one])
  expect((await makeKindleJob(root(), root().project!)).warnings).toEqual([])
})

test.each([
  ['First edition, {{year}}', '2', 'says “First edition”, but the edition number in Book Details is 2.'],
  ['1st edition 1998\n\nSecond edition {{year}}', 'Third', 'says “1st edition”'],
  ['1st edition 1998\n\nSecond edition {{year}}', '2nd', undefined],
  ['First edition, {{year}}', '', undefined],
  ['A new edition', '2', undefined],
])('a copyright page with %j in edition %j', async (text, edition, said) => {
  const keys = { meta: { edition }, frontMatter: { 'Copyright.md': 'copyright' } }
  const { root } = await renderApp({ files: { 'Chapters/Copyright.md': text }, keys })
  const { bookWarnings } = (await makePrintJob(root(), root().project!)).job
  expect(bookWarnings).toEqual(said ? [expect.stringContaining(said)] : [])
})

test.runIf(process.platform === 'linux')('no book is published without a page that it lists', async () => {
  const { root, book } = await renderApp({ files: PAGES })
  writeUnreadablePage(join(book.root, 'Chapters'))
  await root().bookSession.refresh()
  const named = 'PAGES MISSING: “Caf\ufffd” is in the list'
  expect((await makePrintJob(root(), root().project!)).job.missingPages).toEqual(['Caf\ufffd'])
  expect((await makeKindleProof(root())).problem).toContain(named)
  await expect(makeKindleJob(root(), root().project!)).rejects.toThrow(named)
})
