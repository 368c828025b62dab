import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { assetHandler } from './assetScheme'

function books(): string {
  const folder = tempFolder({ 'Salt/Illustrations/map one.png': '', 'Salt/.kvlettrow/id': '', 'Salt 2/secret.png': '' })
  symlinkSync(join(folder, 'Salt 2/secret.png'), join(folder, 'Salt/linked.png'))
  symlinkSync(join(folder, 'Salt 2'), join(folder, 'Salt/Linked'))
  symlinkSync(join(folder, 'Salt'), join(folder, 'Shortcut'))
  return folder
}

test.each(['Salt', 'Shortcut'])('serves a file of the book opened as %s', async (name) => {
  const folder = books()
  const serve = assetHandler(() => join(folder, name))
  expect(await serve('book-asset://book//Illustrations/map%20one.png?3')).toEqual({
    file: join(folder, 'Salt/Illustrations/map one.png'),
  })
})

test.each([
  ['', 403],
  ['.kvlettrow/id', 403],
  ['%2Ekvlettrow%2Fid', 403],
  ['..%2FSalt%202%2Fsecret.png', 403],
  ['linked.png', 403],
  ['Linked/secret.png', 403],
  ['a%00.png', 403],
  ['100%.png', 400],
])('answers %j with %d', async (path, status) => {
  const book = join(books(), 'Salt')
  expect(await assetHandler(() => book)(`book-asset://book/${path}`)).toEqual({ status })
})

test('serves whichever book is open at the moment', async () => {
  let book: string | undefined
  const serve = assetHandler(() => book)
  expect(await serve('book-asset://book/secret.png')).toEqual({ status: 404 })
  book = join(books(), 'Salt 2')
  expect(await serve('book-asset://book/secret.png')).toEqual({ file: join(book, 'secret.png') })
  book = join(book, 'gone')
  expect(await serve('book-asset://book/secret.png')).toEqual({ status: 404 })
})
