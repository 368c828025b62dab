/*
 * Opens reviews from an AI app that quotes a page as its Markdown file has it, and checks that the
 * edits come out in the words of the page. `opened` makes a new book for each call, passes the
 * edits to `openEditorReview`, and reads the letter that this has written. Changes that cannot be
 * made on the page are counted in `byHand`, and the letter must then not claim that each is on its
 * page.
 */
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { cleanReview } from '../../shared/reviews/review'
import { OBJECT } from '../../shared/reviews/text/locate'
import { openEditorReview } from './openReview'

/**
 * The rows below quote these lines literally, so the two change together. The doubled backslashes
 * are single ones in the file: `\- No.` is an item whose own words begin with a hyphen, and the
 * one behind `Salt,` makes a hard line break, while `The crew` and `slept.` are joined by a space.
 */
const FERRY = `# The Ferry

The *Swallow* was late.[^1] He paid.

Water is H<sub>2</sub>O, he said. See [the chart](https://example.com).

“Row,” he said.

The crew
slept.

1. Untie the rope.

- A lamp
- \\- No.

> Tom &amp; Ada

Salt,\\
and more sand.

[^1]: Which is odd.
`

async function opened(...edits: object[]) {
  const { project, read } = await tempBook({ 'Chapters/Ferry.md': FERRY, 'Chapters/Two.md': '# Two\n\nMud.' })
  // The page comes first, so that an edit with a page of its own overrides it.
  const review = cleanReview({ format: 1, editor: 'Codex', edits: edits.map((edit) => ({ page: 'Ferry', ...edit })) })
  const { letterFile, ...rest } = await openEditorReview(project, review, { fromAiApp: true })
  return { ...rest, letter: read(letterFile) }
}

// A list's marks are dropped where they fit the list: `2. Row.` behind a numbered item becomes
// `Row.`, but `1. May` behind a bullet keeps its number as words.
test.each([
  ['Ferry', 'H<sub>2</sub>O, he said', 'H<sub>2</sub>O, *she* said', 'H2O, he said', 'H2O, *she* said'],
  ['Ferry', '[the chart](https://example.com)', '[a chart](https://example.com)', 'the chart', 'a chart'],
  ['Ferry', 'late.[^1] He', 'early.[^1] He', `late.${OBJECT} He`, `early.${OBJECT} He`],
  ['Ferry', '> Tom &amp; Ada', '> Tom &amp; Nell', 'Tom & Ada', 'Tom & Nell'],
  ['Ferry', '1. Untie the rope.', '1. Cut the rope.', 'Untie the rope.', 'Cut the rope.'],
  ['Ferry', 'Untie the rope.', 'Untie the rope.\n2. Row.', 'Untie the rope.', 'Untie the rope.\nRow.'],
  ['Ferry', 'A lamp', '- A rope\n\n- A lamp', 'A lamp', 'A rope\n\nA lamp'],
  ['Ferry', 'A lamp', 'A lamp\n1. May', 'A lamp', 'A lamp\n1. May'],
  ['Ferry', '- No.', '- No.\n- Yes.', '- No.', '- No.\n- Yes.'],
  ['Ferry', 'He paid.', 'He paid.\n- No.\n1. May.', 'He paid.', 'He paid.\n- No.\n1. May.'],
  ['Ferry', 'Salt,\\\n', 'Rain,\\\n', 'Salt,', 'Rain,'],
  ['Ferry', 'Salt,\nand more', 'Rain,\nand *more*', `Salt,${OBJECT}and more`, `Rain,${OBJECT}and *more*`],
  ['Ferry', 'crew\nslept', 'crew\nnever slept', 'crew slept', 'crew never slept'],
  ['Ferry', '"Row," he', '"Row on," he', '“Row,” he', '“Row on,” he'],
  ['Ferry', 'and more san', 'and more lan', 'and more sand.', 'and more land.'],
  ['The Ferry', 'He paid', 'She paid', 'He paid', 'She paid'],
  ['./Chapters/Ferry.md', 'He paid', 'She paid', 'He paid', 'She paid'],
])('an AI app that works in the folder may quote the file of “%s”: %j', async (page, find, replace, ...words) => {
  const { edits, letter } = await opened({ page, find, replace })
  const [edit] = edits
  expect(edit?.file).toBe('Chapters/Ferry.md')
  // More of the paragraph may be quoted.
  expect([edit?.find, edit?.replace]).toEqual(words.map((part) => expect.stringContaining(part)))
  expect(edit?.find).not.toMatch(/[<>[\]&]\w|https/)
  expect(letter).toContain('Each is on its page')
})

test.each([
  ['in a footnote', 'Which is odd', 0],
  ['that are not on the page', 'Rain fell', 1],
  ['to some with marks', 'He paid', 0, 'He paid.\n\n---\n\nDawn', 'He paid. ¶ --- ¶ Dawn'],
  ['to some with a new footnote', 'late.[^1] He', 0, 'late.[^1] He[^2]', 'late.\\[^1\\] He\\[^2\\]'],
  ['of verse that is not on the page', `Salt,${OBJECT}or`, 1, `Rain,${OBJECT}or`, 'Rain, or'],
  ['to more lines of verse', 'Salt,\nand', 0, 'Salt,\nrain,\nand', 'Salt, ¶ rain, ¶ and'],
])('the letter does not say of a change of words %s that it is on its page', async (_, find, left, ...words) => {
  // `said` is what the letter quotes; it differs from `replace` where breaks become `¶` or
  // brackets are escaped.
  const [replace = 'New words', said = replace] = words
  const { edits, byHand, letter } = await opened({ find, replace })
  expect([edits.length, byHand.length]).toEqual([left, 1])
  expect(letter).not.toContain('Each is on its page')
  expect(letter).toMatch(/On “Ferry”, change “/)
  expect(letter).toContain(` to: “${said}”`)
})

test('of a paragraph that an AI app moves, neither end is on its page if one has marks', async () => {
  const moved = 'Water is H2O, he said. See the chart.'
  const { edits, byHand } = await opened(
    { find: moved, replace: '' },
    { find: 'He paid.', replace: `He paid.\n\n${moved}\n\n---` },
  )
  // The `---` keeps the new place off the page. The cut must go with it, or the paragraph would be
  // lost.
  expect([edits, byHand.length]).toEqual([[], 2])
})
