/*
 * Checks that the marks of AI work follow the parts that a house copy holds, through overlapping
 * and later changes.
 */
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { readHouseCopy } from '../book/readProject'
import { markAiWork, updateHouseCopy, writeHouseCopy } from './copyRecord'

const id = '0a1b2c3d-0000-4000-8000-000000000001'

test('AI’s work is marked on held parts only, and no mark is lost to another change', async () => {
  const root = tempFolder()
  expect(await markAiWork(root, ['text'])).toBeUndefined()
  const versions = { text: 1, look: 1, cover: 1, details: 1 }
  await writeHouseCopy(root, { bookId: id, title: 'Low Water', held: { text: id, details: id }, versions })

  // `cover` is not held, so its mark is dropped. The queue lets the second call read what the
  // first wrote; otherwise one mark could be lost.
  await Promise.all([markAiWork(root, ['details', 'cover']), markAiWork(root, ['text'])])
  expect((await readHouseCopy(root))?.ai).toEqual(['text', 'details'])
  await updateHouseCopy(root, (copy) => ({ ...copy, held: { details: id } }))
  expect((await readHouseCopy(root))?.ai).toEqual(['details'])
})
