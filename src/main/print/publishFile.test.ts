import { readdirSync, readFileSync, symlinkSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { spyOnSync } from '../../../test/support/spyOnSync'
import { tempFolder } from '../../../test/support/tempFolder'
import { latestPublished } from '../../core/book/published'
import { writePublishFile } from './publishFile'

const write = (book: string, text: string, name = 'Tides') => writePublishFile(book, name, '.pdf', Buffer.from(text))

test('a taken name gets the next number, also when two files are written at once', async () => {
  const book = tempFolder({ 'Publish/Tides.pdf': 'first' })
  const files = await Promise.all([write(book, 'a'), write(book, 'b')])
  expect(files.map((file) => basename(file)).sort()).toEqual(['Tides (2).pdf', 'Tides (3).pdf'])
  expect([join(book, 'Publish/Tides.pdf'), ...files].map((file) => readFileSync(file, 'utf8'))).toEqual([
    'first',
    'a',
    'b',
  ])
})

test('a name of more bytes than a file system takes is cut', async () => {
  expect(await write(tempFolder(), 'a', '潮'.repeat(100))).toMatch(/潮\.pdf$/)
})

test('an unfinished file is never the newest output, and is removed when it fails', async () => {
  const book = tempFolder({ 'Publish/Old.pdf': '' })
  let newest: string | undefined
  const sync = await spyOnSync()
  sync.mockImplementation(async () => {
    newest = await latestPublished(book)
    throw new Error('The disk is full.')
  })
  utimesSync(join(book, 'Publish/Old.pdf'), 1, 1)
  await expect(write(book, 'a')).rejects.toThrow('The disk is full.')
  expect([newest, readdirSync(join(book, 'Publish'))]).toEqual([join(book, 'Publish/Old.pdf'), ['Old.pdf']])
})

test('nothing is written through a link that leaves the book, or into a book that is gone', async () => {
  const [book, elsewhere] = [tempFolder(), tempFolder()]
  symlinkSync(elsewhere, join(book, 'Publish'))
  await expect(write(book, 'a')).rejects.toThrow('outside the book folder')
  await expect(write(join(elsewhere, 'Moved'), 'a')).rejects.toThrow()
  expect(readdirSync(elsewhere)).toEqual([])
})
