import { readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { chapterFiles, pageNames, tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { shelfBook } from './shelfBook'

test('a book is read from the shelf without being opened, and only one that was set up', async () => {
  const { root } = await tempBook(chapterFiles('One'))
  const neverOpened = tempFolder(chapterFiles('One'))
  const { host } = await testHost({ settings: { shelf: [root, neverOpened] } })

  expect(pageNames(await shelfBook(host.settings, root))).toEqual(['One'])
  expect(host.book.get()).toBeUndefined()
  await expect(shelfBook(host.settings, `${root}/`)).rejects.toThrow('That book is not on your shelf.')
  await expect(shelfBook(host.settings, neverOpened)).rejects.toThrow('Open this book once first')
  expect(readdirSync(neverOpened)).toEqual(['Chapters'])
})
