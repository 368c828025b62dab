import { expect, test } from 'vitest'
import { DEFAULT_BOOK_STYLE } from './bookStyle'
import { cleanLooks, cleanOwnThemes, cleanSlots } from './savedLooks'

const many = <T>(count: number, make: (n: number) => T) => Array.from({ length: count }, (_, n) => make(n))
const plain = { fontFamily: '', fontSize: '', style: DEFAULT_BOOK_STYLE }

test('a saved look needs a name and an id of its own, and a bad one uses up a place', () => {
  const looks = cleanLooks([
    { id: 'a', name: ' My\n look ', fontSize: 12 },
    { id: 'a', name: 'Twin' },
    { id: 'b', name: ' ' },
    ...many(45, (n) => ({ id: `look${n}`, name: 'Look' })),
  ])
  expect(looks[0]).toEqual({ id: 'a', name: 'My look', ...plain })
  expect(looks).toHaveLength(38)
})

test('own themes are the first twenty good ones', () => {
  const bad = [
    { id: 'fiction', label: 'Mine' },
    { id: 'own-', label: 'Mine' },
    { id: 'own-0', label: '' },
  ]
  const good = many(25, (n) => ({ id: `own-${n}`, label: 'Poems' }))
  expect(cleanOwnThemes([...bad, good[0], ...good])).toEqual(good.slice(0, 20))
  expect(cleanOwnThemes(bad)).toBeUndefined()
})

test('a theme keeps five slots with the empty ones in their places, or is left out', () => {
  const slot = { name: '', ...plain, at: 0 }
  expect(cleanSlots({ fiction: [{ name: 'No style' }, ...many(6, () => ({ style: {} }))], memoir: [null] })).toEqual({
    fiction: [null, slot, slot, slot, slot],
  })
  expect(cleanSlots({ 'no id': [{ style: {} }] })).toBeUndefined()
})
