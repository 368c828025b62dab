/*
 * Checks, on a real file, that a wrapped reader gives back its kept value until the page changes.
 */
import { statSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempBook } from '../../../../test/support/tempBook'
import { readPageText } from './pageStore'
import { untilChanged } from './untilChanged'

test('a page is read once, and again after another program has changed it in place, size and time as before', async () => {
  const [file, read] = ['Chapters/A.md', vi.fn(readPageText)]
  const { root, write } = await tempBook({ [file]: 'Low water.' })
  const textOf = untilChanged(read)
  const texts = [await textOf(root, file), await textOf(root, file)]
  const { atime, mtime } = statSync(join(root, file))
  write({ [file]: 'Low, later' })
  // Both texts are ten characters long, so with the times put back, size and modification time
  // alone would not show the change.
  utimesSync(join(root, file), atime, mtime)
  expect([...texts, await textOf(root, file)]).toEqual(['Low water.', 'Low water.', 'Low, later'])
  expect(read).toHaveBeenCalledTimes(2)
})
