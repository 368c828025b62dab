import { expect, test } from 'vitest'
import { trashRefusal } from './trashRefusal'

const UNIX = { places: ['/Users/me', '/Users/me/Documents/', ''], books: ['/Users/me/Book', '/Users/me/Saga/Two'] }
const WINDOWS = { places: ['C:\\Users\\me', 'C:\\Users\\me\\Documents'], books: ['D:\\Writing\\Saga\\Two'] }

test.each([
  ['mac', '/Users/me/Book/', null],
  ['mac', '/Users/me/Sag', null],
  ['mac', '/Users/me/Documents', 'holds more than one book'],
  ['mac', '/users/me/documents', 'holds more than one book'],
  ['linux', '/Users/me/documents', null],
  ['linux', '/Users/me/Saga', 'holds more than one book'],
  ['linux', '/Users', 'holds the folders your books are kept in'],
  ['linux', '/Volumes/Book', 'too near the top'],
  ['linux', '/', 'not a book folder'],
  ['linux', '/Users/me/Book/../..', 'not a book folder'],
  ['linux', 'Users/me/Book', 'not a book folder'],
  ['windows', 'C:\\Users\\me\\Book', null],
  ['windows', 'c:/users/me/documents/', 'holds more than one book'],
  ['windows', 'D:\\Writing\\Saga', 'holds more than one book'],
  ['windows', 'C:\\Users', 'holds the folders your books are kept in'],
  ['windows', 'D:\\Book', 'too near the top'],
] as const)('on %s, %s: %s', (platform, folder, says) => {
  const refusal = trashRefusal(folder, platform === 'windows' ? WINDOWS : UNIX, platform)
  expect(refusal).toEqual(says && expect.stringContaining(says))
})
