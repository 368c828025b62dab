/*
 * Builds small fonts in memory and checks two steps on them: readFont describes a font's bytes or
 * gives a falsy result, and chooseFaces picks the files to keep from such descriptions. The second
 * step's cases run through readFont too, so a fault in reading can also fail them.
 */
import { expect, test } from 'vitest'
import { fontBytes } from '../../../test/support/fontZips'
import { chooseFaces, readFont } from './fontFiles'

const PLAIN = { family: 'Tide', style: 'normal', weight: 400, format: 'truetype', restricted: false }

// Each row holds the options for the built font and only those fields that should then differ from
// PLAIN.
test.each<[Parameters<typeof fontBytes>[1], object]>([
  [
    { signature: 'OTTO', weight: 700 },
    { format: 'opentype', weight: 700 },
  ],
  [{ signature: 'true', fsSelection: 1 }, { style: 'italic' }],
  [{ subfamily: 'Bold OBLIQUE' }, { style: 'italic' }],
  [
    { weight: 250, weightMax: 800 },
    { weight: 250, weightMax: 800 },
  ],
  [{ fsType: 0x102 }, { restricted: true }],
  [{ fsType: 8 }, {}],
  [{ names: [[3, 1031, 1, 'Gezeit']] }, {}],
  [{ names: [[1, 0, 16, ' Marée\0 ']] }, { family: 'Marée' }],
])('a font with %j differs by %j', (options, differences) => {
  expect(readFont(fontBytes('Tide', options))).toEqual({ ...PLAIN, ...differences })
})

test('a web font, a font without a name and one cut short anywhere are not read', () => {
  const whole = fontBytes('Tide', { weightMax: 900 })
  // Cuts at every length from 0 to one byte short, so the whole font is not among them.
  const cut = Array.from(whole, (_, length) => whole.subarray(0, length))
  expect([fontBytes('Tide', { signature: 'wOF2' }), fontBytes(' '), ...cut].filter(readFont)).toEqual([])
})

test.each([
  ['static regular and bold', ['v:A:100-900', 's/1:B:400', 's/2:A:300', '+s/3:A:400', '+s/4:A:700', 's/5:A:400']],
  ['else the variable faces', ['+v:A:100-900', 's/1:A:300']],
  ['else every weight', ['+1:A:300', '+2:A:500']],
  ['of the family with most files', ['s/1:A:400', '+s/2:Bee:400', '+s/3:Bee:700']],
  ['of the shorter name in a tie', ['s/1:A Wide:400', '+s/2:A:400', 's/3:B:400']],
])('it keeps %s', (_, names) => {
  const files = names.map((name) => {
    // '+s/4:A:700' gives family A and weight 700 without a maximum; '100-900' gives both ends.
    const [, family, weights] = name.split(':')
    const [weight, weightMax] = weights!.split('-').map(Number)
    return { name, ...readFont(fontBytes(family!, { weight, weightMax }))! }
  })
  expect(chooseFaces(files).map(({ name }) => name)).toEqual(names.filter((name) => name.startsWith('+')))
})
