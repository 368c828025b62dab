import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { makeCopiesJob, makeKindleProof } from './jobs'

test('the Kindle proof takes the author’s own ornament from the book’s folder', async () => {
  const style = { headingOrnament: true, ornament: 'own', ornamentImage: 'Illustrations/my leaf.png' }
  const { root } = await renderApp({ files: { 'Chapters/One.md': '# One\n\nAlpha\n' }, keys: { style } })
  const { pkg } = await makeKindleProof(root())
  expect(pkg.css).toContain('url("book-asset://book/Illustrations/my%20leaf.png')
})

test('printed copies carry no ISBN', async () => {
  const files = { 'Chapters/Copyright.md': 'All rights reserved.\n\nISBN {{isbn}} (paperback)\n' }
  const { root } = await renderApp({ files, keys: { meta: { isbn: '978-1-86197-876-9' } } })
  const { html } = await makeCopiesJob(root(), root().project!)
  expect(html).toContain('All rights reserved.')
  expect(html).not.toContain('ISBN')
})
