/*
 * Exercises the two checks of an inner path: the lexical one on the string alone, with the
 * platform passed in, then the one that resolves links. The latter runs on real folders and links,
 * since its answer depends on what exists on the disk.
 */
import { symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { isInnerPath, realPathInside } from './insideFolder'

test.each(['../a.md', 'a/../../b.md', '/etc/passwd', '.kvlettrow/a', 'a//b', '', 'a\0', 7])('%j is refused', (path) => {
  expect(isInnerPath(path, 'linux')).toBe(false)
})

test.each(['Chapters/a\\..\\..\\b.md', 'C:/a.md', 'a.md:stream'])('%j is refused on Windows only', (path) => {
  expect([isInnerPath(path, 'win32'), isInnerPath(path, 'linux')]).toEqual([false, true])
})

test('a link may lead anywhere inside the folder, but not out of it', async () => {
  const top = tempFolder({ 'Book/Chapters/a.md': '', 'Book 2/secret.md': '' })
  const book = join(top, 'Book')
  symlinkSync(book, join(top, 'alias'))
  symlinkSync(join(book, 'Chapters'), join(book, 'in'))
  // "Book 2" begins with "Book", so comparing the paths as plain strings would let this link
  // through.
  symlinkSync(join(top, 'Book 2'), join(book, 'out'))
  // The target is missing but the link is not: `lstat` finds it, so the result is undefined and
  // not a path that looks new.
  symlinkSync(join(top, 'not yet.md'), join(book, 'dangling.md'))

  // Neither `new` nor `b.md` exists, so `leadsTo` climbs to `in`, resolves that link and appends
  // the rest.
  expect(await realPathInside(join(top, 'alias'), 'in/new/b.md')).toBe(join(book, 'Chapters/new/b.md'))
  for (const path of ['out/secret.md', 'out/new/b.md', 'dangling.md']) {
    expect(await realPathInside(book, path), path).toBeUndefined()
  }
})

test('a name is found in whichever Unicode form the disk has it, and no link hides behind the other', async () => {
  const inForm = (form: string) => (path: string) => path.normalize(form)
  const [nfc, nfd] = [inForm('NFC'), inForm('NFD')]
  const book = tempFolder({ [nfd('Été/Capture d’écran.png')]: '', [nfc('Été.png')]: '' })
  // Where the disk tells the forms apart, the NFC name finds nothing; without the second look in
  // NFD this link would pass for a new file.
  symlinkSync('/etc/hostname', join(book, nfd('Été/café.png')))
  symlinkSync('/nowhere', join(book, nfd('Été/b.png')))

  expect(await realPathInside(book, nfc('Été/Capture d’écran.png'))).toBe(join(book, nfd('Été/Capture d’écran.png')))
  expect(await realPathInside(book, nfd('Été.png'))).toBe(join(book, nfc('Été.png')))
  expect(await realPathInside(book, nfc('Été/new.png'))).toBe(join(book, nfd('Été/new.png')))
  for (const link of ['Été/café.png', 'Été/b.png']) expect(await realPathInside(book, nfc(link)), link).toBeUndefined()
})
