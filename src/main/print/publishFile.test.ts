import { readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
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

test('a file that fails half-way is removed', async () => {
  const book = tempFolder()
  const handle = await open(book)
  const sync = vi.spyOn(Object.getPrototypeOf(handle), 'sync').mockRejectedValue(new Error('The disk is full.'))
  onTestFinished(() => sync.mockRestore())
  await handle.close()
  await expect(write(book, 'a')).rejects.toThrow('The disk is full.')
  expect(readdirSync(join(book, 'Publish'))).toEqual([])
})

test('nothing is written through a link that leaves the book, or into a book that is gone', async () => {
  const [book, elsewhere] = [tempFolder(), tempFolder()]
  symlinkSync(elsewhere, join(book, 'Publish'))
  await expect(write(book, 'a')).rejects.toThrow('outside the book folder')
  await expect(write(join(elsewhere, 'Moved'), 'a')).rejects.toThrow()
  expect(readdirSync(elsewhere)).toEqual([])
})
