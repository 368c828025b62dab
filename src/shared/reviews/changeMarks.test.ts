/*
 * Checks the marks for a page against one earlier text, then what is left of them once the
 * viewer's own changes are cut out. Both tables write a page as one string with `|` between its
 * paragraphs.
 */
import { expect, test } from 'vitest'
import { changeMarks, withoutMine } from './changeMarks'
import { blocksOf } from './text/locate'

// Positions count paragraph boundaries too: in `a|new` the second text starts at 4, so its `block`
// mark runs from 3 to 8.
test.each<[string, string, object[]]>([
  ['a|b', 'a|| b ', []],
  [
    'The \ufffc cat sat',
    ' The \ufffc dog sat',
    [
      { kind: 'del', at: 8, text: 'cat' },
      { kind: 'ins', from: 8, to: 11 },
    ],
  ],
  [
    'a b',
    'a  b',
    [
      { kind: 'del', at: 2, text: ' ' },
      { kind: 'ins', from: 2, to: 4 },
    ],
  ],
  ['One two. Three four.', 'One two.|Three four.', [{ kind: 'para', at: 9 }]],
  [
    'One two. Three four.',
    'One two.|So Three four.',
    [
      { kind: 'para', at: 9 },
      { kind: 'ins', from: 11, to: 13 },
    ],
  ],
  ['One two.|Three four.', 'One two. Three four.', [{ kind: 'unpara', at: 9 }]],
  [
    'a|b|c|d',
    'a|c',
    [
      { kind: 'gone', at: 3, text: 'b' },
      { kind: 'gone', at: 99, text: 'd' },
    ],
  ],
  ['a', 'a|new', [{ kind: 'block', from: 3, to: 8 }]],
])('marks %j against %j', (earlier, now, marks) => {
  // 99 lies past these short texts, so only a paragraph cut from the end lands there: `d` does,
  // while `b` goes before `c`, at 3.
  expect(changeMarks(blocksOf(now.split('|')), earlier.split('|'), 99)).toEqual(marks)
})

test.each<[string, string, string, object[]]>([
  ['One two.', 'One two three.', 'One two three four.', [{ kind: 'ins', from: 8, to: 14 }]],
  [
    'a d',
    'a b c d',
    'a b x c d',
    [
      { kind: 'ins', from: 3, to: 5 },
      { kind: 'ins', from: 7, to: 9 },
    ],
  ],
  ['a b c d', 'a c d', 'a d', [{ kind: 'del', at: 3, text: 'b ' }]],
  ['a', 'a|new', 'a|mine|new', [{ kind: 'block', from: 9, to: 14 }]],
  ['One. Two.|b', 'One. Two.|b', 'One.|Two.', []],
])('from %j over %j to %j, only the first step is the author’s', (earlier, arrived, now, marks) => {
  // Both comparisons must share these blocks, since `withoutMine` matches marks by position.
  const blocks = blocksOf(now.split('|'))
  const against = (text: string) => changeMarks(blocks, text.split('|'), 99)
  expect(withoutMine(against(earlier), against(arrived))).toEqual(marks)
})
