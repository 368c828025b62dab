import { expect, test } from 'vitest'
import { cleanPicture, cleanProfile, EMPTY_PROFILE, hasProfile, initialsOf, isEmail } from './profile'

test('a profile is put on single lines, and keeps only what is known', () => {
  const given = {
    name: ' Ada\0\n Quill ',
    email: ' Ada@Example.ORG ',
    company: 'x'.repeat(200),
    role: 'king',
    editColor: 'constructor',
  }
  expect(cleanProfile(given)).toStrictEqual({
    name: 'Ada Quill',
    email: 'ada@example.org',
    company: 'x'.repeat(120),
    role: '',
  })
  expect(cleanProfile({ email: 'ada', role: 'editor', editColor: 'teal' })).toEqual({
    ...EMPTY_PROFILE,
    role: 'editor',
    editColor: 'teal',
  })
})

test('any one thing is worth storing', () => {
  expect(hasProfile(cleanProfile(null))).toBe(false)
  expect(hasProfile(cleanProfile({ editColor: 'rose' }))).toBe(true)
})

test.each(['a@b', '@b.c', 'a@.c', 'a@b.', 'a b@c.d', 'a@b@c.d', `${'a'.repeat(251)}@b.c`])(
  '%j is no address',
  (text) => {
    expect(isEmail(text)).toBe(false)
  },
)

const id = '0f8fad5b-d9cb-469f-a165-70867728950e'

test.each([
  [
    { kind: 'photo', id, more: 1 },
    { kind: 'photo', id },
  ],
  [{ kind: 'photo', id: '../../settings' }, undefined],
  [
    { kind: 'icon', icon: 'cat', color: 'pink' },
    { kind: 'icon', icon: 'cat', color: 'ink' },
  ],
  [{ kind: 'icon', icon: 'owl', color: 'sea' }, undefined],
])('the picture %j', (given, kept) => {
  expect(cleanPicture(given)).toEqual(kept)
})

test.each([
  ['marian de la Vale', 'x@y.example', 'MV'],
  ['𠮷田', '', '𠮷'],
  ['', 'hello@saltmarsh.example', 'H'],
  ['', '', ''],
])('the initials of %j and %j', (name, email, initials) => {
  expect(initialsOf({ name, email })).toBe(initials)
})
