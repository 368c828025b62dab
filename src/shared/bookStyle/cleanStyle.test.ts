import fc from 'fast-check'
import { expect, test } from 'vitest'
import { DEFAULT_BOOK_STYLE } from './bookStyle'
import { cleanStyle } from './cleanStyle'
import { cleanFontSize } from './styleValues'

test.each([[undefined], [null], [['spaced']], ['spaced']])('%j gives the default style, key for key', (value) => {
  expect(JSON.stringify(cleanStyle(value))).toBe(JSON.stringify(DEFAULT_BOOK_STYLE))
})

test.each<[string, unknown, unknown]>([
  ['lineSpacing', 3, 2.5],
  ['lineSpacing', 1.005, 1.01],
  ['lineSpacing', '1.5', 1.5],
  ['lineSpacing', true, 1.35],
  ['lineSpacing', '', 1.35],
  ['chapterDrop', -1, 0],
  ['chapterDrop', null, 1.4],
  ['justify', 0, true],
  ['headingAlign', 'Left', 'center'],
  ['headingFont', " 'Noto Serif 日本語', serif ", "'Noto Serif 日本語', serif"],
  ['headingFont', 'Lora; color: red', ''],
  ['headingWeight', 300, 300],
  ['theme', 'own-Ab_1', 'own-Ab_1'],
  ['theme', 'own theme', ''],
  ['dropCap', 2, 2],
  ['ornamentText', `\t${'𝄞'.repeat(30)}`, '𝄞'.repeat(24)],
  ['ornamentImage', 'Illustrations/a leaf.PNG', 'Illustrations/a leaf.PNG'],
  ['slot', { at: 0, n: 5, theme: 'fiction', more: 1 }, { theme: 'fiction', n: 5, at: 0 }],
])('%s of %j is %j', (field, given, kept) => {
  expect(cleanStyle({ [field]: given })).toStrictEqual({ ...DEFAULT_BOOK_STYLE, [field]: kept })
})

test.each<[string, unknown[]]>([
  ['headingWeight', [400, 700, 650, 1000, '300']],
  ['dropCap', ['2', 1, 4]],
  ['contentsBylines', [false, 1]],
  ['sceneBreakText', ['\t\n', 7]],
  ['sceneBreakImage', ['/a.png', 'a//b.png', '../a.png', '.mrva/a.png', 'C:/a.png', 'a\\b.png', 'a.bmp']],
  [
    'slot',
    [
      { theme: 'fiction', n: 6, at: 0 },
      { theme: 'fiction', n: 1.5, at: 0 },
      { theme: 'fiction', n: 1 },
    ],
  ],
  ['styles', [{ Quote: { size: 1 } }, { quote: { size: '1', caps: 'titlecase', font: '  ' } }, []]],
])('a wrong %s leaves no key', (field, values) => {
  for (const value of values) expect(cleanStyle({ [field]: value })).toStrictEqual(DEFAULT_BOOK_STYLE)
})

test('overrides are clamped and put in the order of the roles', () => {
  const styles = { title: { after: 10, size: 0.2, font: 'heading' }, paragraph: { before: -1, bold: false } }
  expect(JSON.stringify(cleanStyle({ styles }).styles)).toBe(
    '{"paragraph":{"bold":false,"before":0},"title":{"font":"heading","size":0.5,"after":6}}',
  )
})

test('a cleaned style comes through saving and cleaning unchanged', () => {
  const fields = [...Object.keys(DEFAULT_BOOK_STYLE), 'ornamentText', 'ornamentImage', 'dropCap', 'styles', 'slot']
  const value = fc.oneof(fc.jsonValue(), fc.double({ min: 0, max: 5 }), fc.string({ maxLength: 40, size: 'max' }))
  fc.assert(
    fc.property(fc.dictionary(fc.constantFrom(...fields), value), (given) => {
      const saved = JSON.stringify(cleanStyle(given))
      expect(JSON.stringify(cleanStyle(JSON.parse(saved)))).toBe(saved)
    }),
  )
})

test('a type size is points with at most one decimal', () => {
  expect(['11pt', '10.5pt', '11 pt', '10.55pt', '100pt', 11].map(cleanFontSize)).toEqual([
    '11pt',
    '10.5pt',
    '',
    '',
    '',
    '',
  ])
})
