/*
 * Pins down where a diff draws its borders, with each part written as a sign and its text. Fixed
 * pairs show which of several possible changes is chosen, such as a whole sentence or phrase. Long
 * passages reach the limits past which a text is rewritten or parted before it is compared, and
 * random strings check that nothing is lost.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { onlyInserts, wordDiff } from './wordDiff'

const SIGNS = { same: '=', del: '-', ins: '+' }
const shown = (a: string, b: string) => wordDiff(a, b).map(({ type, text }) => SIGNS[type] + text)

// Between "a" and "b" the space is the same as in "x y", yet it changes with them, because a space
// is kept only beside a kept word. A paragraph break is compared like a word, so it can stay
// between two changes.
test.each([
  ['The cat sat.', 'The dog sat.', ['=The ', '-cat', '+dog', '= sat.']],
  ['a b c', 'x y c', ['-a b', '+x y', '= c']],
  ['The old grey sea', 'The very old sea', ['=The ', '+very ', '=old', '- grey', '= sea']],
  ['a\n\nb', 'x\n\ny', ['-a', '+x', '=\n\n', '-b', '+y']],
  ['I don’t 😀', 'I won’t 😁', ['=I ', '-don’t 😀', '+won’t 😁']],
  ['a,', ',a', ['-a', '=,', '+a']],
  ['I sat. I ran.', 'I ran.', ['-I sat. ', '=I ran.']],
  ['The wind, the rain, the cold', 'The wind, the cold', ['=The wind', '-, the rain', '=, the cold']],
  ['I had the wind, the rain', 'I had the rain', ['=I had ', '-the wind, ', '=the rain']],
  ['I sat and hid and ran', 'I sat and ran', ['=I sat ', '-and hid ', '=and ran']],
  ['I sat in the wind in the rain', 'I sat in the rain', ['=I sat ', '-in the wind ', '=in the rain']],
  ['The wind, the cold', 'The wind, the rain, the cold', ['=The wind, the ', '+rain, the ', '=cold']],
  ['Oh. If I sat. I ran.', 'Oh. I ran.', ['=Oh. ', '-If I sat. ', '=I ran.']],
  ['Oh! He ran.', 'Oh! He sat. He ran.', ['=Oh! ', '+He sat. ', '=He ran.']],
  ['I sat there. He ran.', 'I sat. He ran. It hurt.', ['=I sat', '- there', '=. He ran.', '+ It hurt.']],
  [
    'It was hot and dry. A cat slept. I ran.',
    'It was hot. I ran.',
    ['=It was hot', '- and dry', '=.', '- A cat slept.', '= I ran.'],
  ],
  [
    'I sat.” “He ran.”',
    'I sat there.” “Oh, Mr. Po.” “He ran.”',
    ['=I sat', '+ there', '=.”', '+ “Oh, Mr. Po.”', '= “He ran.”'],
  ],
  [
    'He paid ten. It was too much. I ran.',
    'He paid six. I ran.',
    ['=He paid ', '-ten', '+six', '=.', '- It was too much.', '= I ran.'],
  ],
  ['I sat with Mr. Po. He ran.', 'I sat. He ran.', ['=I sat', '- with Mr. Po', '=. He ran.']],
  ['', '', []],
])('diffs %j and %j', (a, b, parts) => expect(shown(a, b)).toEqual(parts))

test('a passage that keeps under half of its words, or is very long, is one rewrite', () => {
  // Four of ten words stay, less than half, so there is one cut and one insertion. With "f" kept
  // too, five are enough.
  expect(shown('a b c d e f g h i j', 'A b c d e F G H I J')).toHaveLength(2)
  expect(shown('a b c d e f g h i j', 'A b c d e f G H I J')).toContain('= b c d e f ')
  for (const [count, parts] of [
    [350, 5],
    [750, 2],
  ] as const) {
    // 750 words make 1503 tokens with what is around them. So long a passage is parted at words
    // that stand once in both, and here there are none.
    const long = 'word '.repeat(count)
    expect(shown(`a ${long}b`, `x ${long}y`)).toHaveLength(parts)
  }
})

test('of a very long passage, only the words that differ are changed', () => {
  // Each "w" word stands only once, which gives places to part the passage. Three replaced words
  // make three cuts and three insertions.
  const words = Array.from({ length: 2000 }, (_, n) => (n % 3 === 0 ? `w${n}` : 'the'))
  const now = words.with(3, 'x').with(1000, 'y').with(1990, 'z')
  expect(shown(words.join(' '), now.join(' ')).filter((part) => !part.startsWith('='))).toHaveLength(6)
})

test('a diff holds both texts whole', () => {
  // The last unit is half of a surrogate pair, which must come through even where it stands alone.
  const text = fc.string({ unit: fc.constantFrom('a', 'b', ' ', '\n', '’', '.', '😀', '\ud83d'), maxLength: 40 })
  fc.assert(
    fc.property(text, text, (a, b) => {
      const without = (type: string) => wordDiff(a, b).flatMap((part) => (part.type === type ? [] : part.text))
      expect([without('ins').join(''), without('del').join('')]).toEqual([a, b])
    }),
  )
})

test('only added words count as an insertion', () => {
  // A wider space is no added word, and equal texts have no change at all, which must not pass for
  // one.
  expect(['a new b', 'a  b', 'a new', 'a b'].map((text) => onlyInserts('a b', text))).toEqual([
    true,
    false,
    false,
    false,
  ])
})

test('a word with vowel points changes whole, so that no point is parted from its letter', () => {
  expect(wordDiff('סֵפֶר טוֹב', 'סְפָר טוֹב').map(({ text }) => text)).toEqual(['סֵפֶר', 'סְפָר', ' טוֹב'])
})
