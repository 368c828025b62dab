/*
 * Checks that printer records are read all or nothing, and that only known trim sizes are offered.
 * One valid backend row serves as the base: it is cleaned once, cleaned again from its own result,
 * and then spoiled one field at a time.
 */
import { expect, test } from 'vitest'
import { BUILT_IN_POD, cleanPodSpec, sizesOf } from './podSpec'

/**
 * Untidy but valid: doubled spaces, a line break in the name, and numbers given as text.
 */
const ROW = {
  id: ' press  2027 ',
  printer: 'reed-press',
  name: 'Reed\nPress',
  bleed: '0.2',
  safety: 0.4,
  gutter: 0,
  min_pages: '32',
  max_pages: 600,
  packages: { trade6x9: 'A.1', folio13x19: 'B-2' },
  spine_ppi: 400,
  spine_extra: 0,
  delivery_weeks_min: 2,
  delivery_weeks_max: 3,
  min_app_version: '',
}

test('a row of the backend is read, and so is the record that it became', () => {
  const spec = cleanPodSpec(ROW)
  expect(spec).toEqual({
    id: 'press 2027',
    printer: 'reed-press',
    name: 'Reed Press',
    bleed: 0.2,
    safety: 0.4,
    gutter: 0,
    minPages: 32,
    maxPages: 600,
    packages: ROW.packages,
    spinePpi: 400,
    spineExtra: 0,
    deliveryWeeksMin: 2,
    deliveryWeeksMax: 3,
    minAppVersion: null,
  })
  // The result has camelCase keys, so this pass goes through the fallback from column names to
  // property names.
  expect(cleanPodSpec(spec)).toEqual(spec)
  expect(cleanPodSpec(BUILT_IN_POD)).toEqual(BUILT_IN_POD)
})

// A bad column is not rescued by its camelCase twin, and 601 fails only against the row's own
// maximum of 600.
test.each([
  { name: ' ' },
  { printer: 'Lulu' },
  { bleed: 0.51 },
  { bleed: ' ' },
  { gutter: null },
  { min_pages: 32.5 },
  { min_pages: 601 },
  { min_pages: 'many', minPages: 32 },
  { delivery_weeks_max: null },
  { delivery_weeks_min: 4 },
  { min_app_version: 'v1.2.3' },
  { packages: {} },
  { packages: ['A.1'] },
  { packages: { Trade: 'A' } },
  { packages: { trade6x9: 'A'.repeat(61) } },
  { packages: Object.fromEntries(Array.from({ length: 21 }, (_, n) => [`size${n}`, 'A'])) },
])('one bad field spoils the whole record: %j', (fault) => {
  expect(cleanPodSpec({ ...ROW, ...fault })).toBeNull()
})

test('only sizes that can be laid out are offered', () => {
  expect(sizesOf({ ...BUILT_IN_POD, packages: ROW.packages })).toEqual(['trade6x9'])
})
