/*
 * Checks the comments that carry instructions in a page's text. Illustrations and notes are read
 * and written back in one normal form, and page breaks are read for their side. The cases fix
 * which fields count as options, what is dropped, and how names and captions are kept from
 * breaking the comment.
 */
import { expect, test } from 'vitest'
import { formatIllustration, parseIllustration } from './illustrations'
import { formatNote, parseNote } from './notes'
import { pageBreakSide } from './pageBreaks'

// Options are the unbroken run of option-like fields at the end. In `w=50 | B` the width is
// therefore caption, and `w=1000`, with a digit too many, turns the `full` before it into caption
// as well. A width of 5 is raised to 10.
test.each([
  ['full', { file: 'full' }],
  ['a | B | c | W=150 | Full', { caption: 'B | c', width: 100, full: true }],
  ['a | w=5 | w=50 | frame=lifted', { width: 10, shadow: true }],
  ['a | border | frame=plain', { frame: 'hairline' }],
  ['a | frame=matted | frame=hairline | border', { frame: 'matted' }],
  ['a | w=50 | B', { caption: 'w=50 | B' }],
  ['a | full | w=1000', { caption: 'full | w=1000' }],
])('the illustration %j', (fields, read) => {
  expect(parseIllustration(`<!--illus: ${fields} -->`)).toEqual({ file: 'a', caption: '', full: false, ...read })
})

test('an illustration is written on one line, with nothing that would end a field or the comment', () => {
  // Taking `-->` out of `d---->>` once leaves `d-->`, so it is taken out again until `d` remains.
  // The empty line goes, and 49.5 is rounded to 50.
  const picture = { file: 'a.png', caption: 'B | c \n\n d---->>', full: true, width: 49.5, shadow: true }
  expect(formatIllustration({ ...picture, frame: 'matted' })).toBe(
    '<!-- ILLUS: a.png | B / c // d | w=50 | frame=matted | shadow | full -->',
  )
  // A width under 10 is left out, not raised as it is in reading.
  expect(formatIllustration({ file: 'a', caption: '', full: false, width: 5, frame: 'plain' })).toBe(
    '<!-- ILLUS: a -->',
  )
})

test.each(['Border', 'Shadow', 'Full', 'w=50', 'frame=up'])('the caption %j stays a caption', (caption) => {
  // The width puts a real option behind the caption. Without the joiner the caption would belong
  // to the same run of options and be lost in reading.
  const picture = { file: 'a', caption, full: false, width: 40 }
  expect(formatIllustration(picture)).toContain(`${caption}\u2060 |`)
  expect(parseIllustration(formatIllustration(picture))).toEqual(picture)
})

test.each([
  ['<!--NOTE:a-->', '<!-- NOTE: a -->'],
  ['<!-- NOTE (Ada, #aabbcc): a\nb -->', '<!-- NOTE (Ada): a\nb -->'],
  ['<!-- NOTE (author, , editor): a -->', '<!-- NOTE (editor): a -->'],
  ['<!-- note: a -->', undefined],
  ['<!-- NOTE(Ada): a -->', undefined],
])('the note %j is written again as %j', (comment, written) => {
  const note = parseNote(comment)
  expect(note && formatNote(note)).toBe(written)
})

test('a name cannot break the head of a note', () => {
  expect(formatNote({ by: 'Lee, A. (Jr) -->', role: 'author', color: '', text: 'a' })).toBe(
    '<!-- NOTE (Lee A. Jr - ->): a -->',
  )
})

// The last case names a side, yet gives `next`, because the keyword has a letter too many.
test.each([
  ['<!-- PAGEBREAK : Recto -->', 'recto'],
  ['<!--pagebreak:verso-->', 'verso'],
  ['<!-- PAGEBREAKS recto -->', 'next'],
])('%s leads to the %s page', (comment, side) => {
  expect(pageBreakSide(comment)).toBe(side)
})
