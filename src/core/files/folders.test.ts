import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { isFolder, makeFolders } from './folders'

test('a folder is made with its parents, and if that fails the reason is told', async () => {
  const root = tempFolder()
  for (const _ of ['new', 'there']) await makeFolders(join(root, 'a/b'))
  expect(await isFolder(join(root, 'a/b'))).toBe(true)

  // Of this, too, Node says "not found", and a test cannot have a disk that is read-only.
  symlinkSync(join(root, 'nowhere'), join(root, 'link'))
  await expect(makeFolders(join(root, 'link'))).rejects.toMatchObject({ code: 'EEXIST' })
})
