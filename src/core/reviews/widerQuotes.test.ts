/*
 * Runs edits that quote a few words of a page through `cleanReview` and `withWiderQuotes`, and
 * checks what the page becomes once they are accepted, or the widened quotes themselves. The page
 * is first written to a temporary book, because quotes are widened against the text of its file.
 * The tests on verse, on marks around a cut and on cuts made alone compare the resulting text; the
 * last one compares `find` and `replace` literally. `OBJECT` stands in a page's text for a line
 * break, a footnote's mark or a picture.
 */
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { cleanReview, type SuggestedEdit } from '../../shared/reviews/review'
import type { Change } from '../../shared/reviews/text/lines'
import { OBJECT } from '../../shared/reviews/text/locate'
import { loadProject } from '../book/loadProject'
import { withWiderQuotes } from './widerQuotes'

const VERSE = 'Salt on rope,\nsalt on hand,\nsalt on bread.'

// A line that is cut takes one line break with it, and also a comma that the quote has left out:
// `salt on hand` goes just as `salt on hand,` does. In the last row `on hand,` is part of a line,
// so both breaks stay, and `salt` loses the space that stood behind it.
test.each([
  [['salt on hand,'], 'Salt on rope,\nsalt on bread.'],
  [['Salt on rope,'], 'salt on hand,\nsalt on bread.'],
  [['salt on bread.'], 'Salt on rope,\nsalt on hand,'],
  [['salt on hand,', 'salt on bread.'], 'Salt on rope,'],
  [['Salt on rope,', 'salt on hand,'], 'salt on bread.'],
  [['salt on hand'], 'Salt on rope,\nsalt on bread.'],
  [['Salt on rope', 'salt on bread'], 'salt on hand,'],
  [['on hand,'], 'Salt on rope,\nsalt\nsalt on bread.'],
])('where the lines %j of a verse are cut, no empty one is left', async (cuts, left) => {
  // The backslash before a newline makes it a hard line break in Markdown. A bare newline would be
  // read as a space, and the verse would be one line.
  const { root } = await tempBook({ 'Chapters/One.md': VERSE.replaceAll('\n', '\\\n') })
  const edits = cuts.map((find) => ({ page: 'One', find, replace: '' }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  const page = VERSE.replaceAll('\n', OBJECT)
  // With a string, `replace` changes the first match and does nothing if there is none. So a quote
  // that is not on the page, or that overlaps one already accepted, leaves its words behind and
  // fails the comparison.
  const accepted = review.edits.reduce((text, { find, replace }) => text.replace(find, replace), page)
  expect(accepted.replaceAll(OBJECT, '\n')).toBe(left)
})

/** The page with the edits accepted. */
function accepted(page: string, edits: readonly SuggestedEdit[]): string {
  // The page is one block at position 0, so `at.from` and `at.to` are offsets into the string
  // itself. An edit that is not placed is dropped here, and its words then show up in the result.
  const placed = placeEdits([{ pos: 0, text: page }], edits).filter((placement) => placement.status === 'placed')
  // Goes from the last edit to the first, so that the offsets of the earlier ones still hold. This
  // needs the edits in the order of the page, which is how `marked` collects them.
  return placed.reduceRight((text, { at, replace }) => text.slice(0, at.from) + replace + text.slice(at.to), page)
}

/** The page, and what an AI app's changes of it become: each cuts or replaces what is in brackets. */
async function marked(passage: string) {
  // The page keeps what stands before the bar: `He spoke [too |very ][loudly ]that night.` gives
  // `He spoke too loudly that night.`
  const page = passage.replace(/\[(.*?)(?:\|.*?)?\]/g, '$1')
  const { root } = await tempBook({ 'Chapters/One.md': page })
  // Without a bar the second group is undefined, so `replace` is empty and the edit is a cut.
  // Spaces within the brackets belong to the quote, which lets rows differ in the space that an
  // app has taken.
  const edits = [...passage.matchAll(/\[(.*?)(?:\|(.*?))?\]/g)].map(([, find, replace = '']) => ({
    page: 'One',
    find,
    replace,
  }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  return { page, edits: review.edits }
}

// Where a whole phrase or sentence goes, one mark is left of the two that would meet. `He sat;
// [because it rained].` keeps the full stop, but `It rained; [however], he went out.` the
// semicolon. Before a closing quote a comma outlasts a full stop (`“No,”`), but not an exclamation
// mark (`“No!”`). A cut of part of a phrase, as in `late [as ever],`, leaves both commas, and the
// dot of `5 p.m.` stays before a question mark. A small letter that comes to begin a sentence is
// not made a capital.
test.each([
  ['He came, [late as ever], and sat.', 'He came, and sat.'],
  ['He came, late [as ever], and sat.', 'He came, late, and sat.'],
  ['He sat, [because it rained].', 'He sat.'],
  ['He sat; [because it rained].', 'He sat.'],
  ['He came. [He was ill]. Nobody spoke.', 'He came. Nobody spoke.'],
  ['He came. [Was he ill]? Nobody spoke.', 'He came. Nobody spoke.'],
  ['He came. [He was ill.] …And then he went.', 'He came. …And then he went.'],
  ['He sat – [it was late].', 'He sat.'],
  ['It rained; [however], he went out.', 'It rained; he went out.'],
  ['It rained.[ However], he went out.', 'It rained. he went out.'],
  ['“[Well], I never,” she said.', '“I never,” she said.'],
  ['"[Go home.] I am tired."', '"I am tired."'],
  ['“No. [I can’t],” she said.', '“No,” she said.'],
  ['“No! [I can’t],” she said.', '“No!” she said.'],
  ['“No. [I can’t.]” She sat.', '“No.” She sat.'],
  ['(alone, [for a while])', '(alone)'],
  ['He waited[ quietly] … and went.', 'He waited … and went.'],
  ['He waited [quietly ]… and went.', 'He waited … and went.'],
  ['Il partit, [enfin] !', 'Il partit !'],
  ['“No,” he said, [smiling,] “not yet.”', '“No,” he said, “not yet.”'],
  ['Did he leave at 5 p.m. [today]? She sat.', 'Did he leave at 5 p.m.? She sat.'],
  ['“Well... [maybe],” he said.', '“Well...,” he said.'],
  ['It was late. [Now,] [at last,] he sat down.', 'It was late. he sat down.'],
  ['He came, [tired], [cold], [hungry].', 'He came.'],
  ['He came. [Nobody spoke], [and it rained]. He sat.', 'He came. He sat.'],
  ['He came, [late as ever.] He sat.', 'He came. He sat.'],
  ['“Late?” [he asked]. “Why?”', '“Late?” “Why?”'],
  ['“But,” [he said], “why?”', '“But,” “why?”'],
  ['“It rained,” [he said]; and he slept.', '“It rained,” and he slept.'],
  ['“I see, [Tom,]” she said.', '“I see,” she said.'],
  ['“I see, [Tom],” [said Ann], and laughed.', '“I see,” and laughed.'],
  ['He left. [Well]—she stayed.', 'He left. she stayed.'],
  ['The lake--[what was left]--lay still.', 'The lake--lay still.'],
  ['a lantern, [if it rains]', 'a lantern'],
  ['He spoke [too |very ][loudly ]that night.', 'He spoke very that night.'],
  ['He spoke [too |very ][loudly] that night.', 'He spoke very that night.'],
  ['He left [at 5 p.m.], tired.', 'He left, tired.'],
  ['He rose – [she sat.] He left.', 'He rose. He left.'],
  ['“But I thought—” [He broke off.] “Never mind.”', '“But I thought—” “Never mind.”'],
  ['“He said, ‘Go!’ ” [Tom laughed.] “So I went.”', '“He said, ‘Go!’ ” “So I went.”'],
  ['‘Where are you?’[, she asked]. Nobody came.', '‘Where are you?’ Nobody came.'],
  ['‘Where are you?’, [she asked]. Nobody came.', '‘Where are you?’ Nobody came.'],
  ['„Ja“[, sagte er, ]„und du auch.“', '„Ja“ „und du auch.“'],
  ['The old house[—it had been empty—]was cold.', 'The old house—was cold.'],
  ['“Yes[, my dear], [of course],” she said.', '“Yes,” she said.'],
  ['“Yes[, Tom,]” she said.', '“Yes,” she said.'],
  ['He was[, after all,][ in his way,] a kind man.', 'He was a kind man.'],
  ['He looked at her [for a while] [with interest], and then he slept.', 'He looked at her, and then he slept.'],
  ['He hesitated: [what could he say?] Then he left.', 'He hesitated: Then he left.'],
])('where an AI app cuts or replaces what is in brackets, “%s” becomes “%s”', async (passage, left) => {
  const { page, edits } = await marked(passage)
  expect(accepted(page, edits)).toBe(left)
})

test.each([
  ['It was [cold], [damp], and dark.', 'It was damp, and dark.', 'It was cold, and dark.'],
  ['He came, [late]. [He sat], and slept.', 'He came. He sat, and slept.', 'He came, late, and slept.'],
  ['He came. [He sat], [and he slept]. She left.', 'He came, and he slept. She left.', 'He came. He sat. She left.'],
  ['He came. [He sat.] [He slept.]', 'He came. He slept.', 'He came. He sat.'],
  ['“Yes, [I know.] [I read it.]” He sat.', '“Yes. I read it.” He sat.', '“Yes, I know.” He sat.'],
  ['[On Monday], [after lunch], we sailed.', 'after lunch, we sailed.', 'On Monday, we sailed.'],
  [
    'Its charm[, its gloom], [its age], its horror',
    'Its charm, its age, its horror',
    'Its charm, its gloom, its horror',
  ],
  ['He saw [Tom][, rising,] at the door.', 'He saw, rising, at the door.', 'He saw Tom at the door.'],
])('of the two cuts in “%s”, each can be made alone', async (passage, ...left) => {
  const { page, edits } = await marked(passage)
  // Each edit starts from the untouched page, so the results follow the order of the brackets.
  expect(edits.map((edit) => accepted(page, [edit]))).toEqual(left)
})

const [NIGHT, LEFT] = ['Ann ran home that night.', 'He left.']
/**
 * `LEFT` fills its paragraph, so there are no words around it to take in, and this edit is
 * expected back as it was sent.
 */
const BEHIND = { find: LEFT, replace: `${LEFT}\n${NIGHT}` }
const cut = (find: string) => ({ find, replace: '' })
// A quote grows on both sides until it has twelve words and stands on the page once, or until its
// paragraph ends. `It rained. Ann ran home that night. Nobody saw her.` has ten words, so it is
// quoted in full. Another edit's words are a border: beside the cut of `NIGHT`, the quote of
// `spoke.` ends with the footnote's mark, and the cut begins at the space behind that mark.
test.each<[string, string, Change[], Change[]]>([
  ['a cut takes the mark of a footnote along', `${NIGHT}[^1]`, [cut(NIGHT)], [cut(`${NIGHT}${OBJECT}`)]],
  [
    'a sentence that is cut takes its mark along',
    `It rained. ${NIGHT}[^1] Nobody saw her.`,
    [cut(NIGHT)],
    [{ find: `It rained. ${NIGHT}${OBJECT} Nobody saw her.`, replace: 'It rained. Nobody saw her.' }],
  ],
  [
    'a sentence takes its mark along from behind another mark',
    `It rained.[^1] ${NIGHT}[^1] Nobody saw her.`,
    [cut(NIGHT), BEHIND],
    [
      {
        find: `It rained.${OBJECT} ${NIGHT}${OBJECT} Nobody saw her.`,
        replace: `It rained.${OBJECT} Nobody saw her.`,
      },
      BEHIND,
    ],
  ],
  [
    'a sentence leaves the mark of one that is changed, too',
    `Nobody spoke.[^1] ${NIGHT}[^1]`,
    [{ find: 'spoke.', replace: 'sang.' }, cut(NIGHT)],
    [
      { find: `Nobody spoke.${OBJECT}`, replace: `Nobody sang.${OBJECT}` },
      { find: ` ${NIGHT}${OBJECT}`, replace: '' },
    ],
  ],
  [
    'a sentence of which a part is cut keeps its mark',
    `It rained. ${NIGHT}[^1] Nobody saw her.`,
    [cut('that night.')],
    [
      {
        find: `It rained. ${NIGHT}${OBJECT} Nobody saw her.`,
        replace: `It rained. Ann ran home.${OBJECT} Nobody saw her.`,
      },
    ],
  ],
  [
    'a new sentence comes behind the mark',
    `It rained. ${NIGHT}[^1] Nobody saw her.`,
    [{ find: NIGHT, replace: `${NIGHT} She was cold.` }],
    [
      {
        find: `It rained. ${NIGHT}${OBJECT} Nobody saw her.`,
        replace: `It rained. ${NIGHT}${OBJECT} She was cold. Nobody saw her.`,
      },
    ],
  ],
  ['a cut leaves a picture', `${NIGHT}![](x.png)`, [cut(NIGHT)], [{ find: `${NIGHT}${OBJECT}`, replace: OBJECT }]],
  ['a move takes a picture along', `${NIGHT}![](x.png)`, [cut(NIGHT), BEHIND], [cut(`${NIGHT}${OBJECT}`), BEHIND]],
  [
    'a cut in two parts takes the mark between them along',
    'Ann ran home[^1] that night.',
    [cut('Ann ran home'), cut('that night.')],
    [cut(`Ann ran home${OBJECT}`), cut(' that night.')],
  ],
  [
    'a new paragraph takes nothing',
    `${NIGHT}[^1]`,
    [{ find: NIGHT, replace: `${NIGHT}\nIt rained.` }],
    [{ find: `${NIGHT}${OBJECT}`, replace: `${NIGHT}${OBJECT}\n\nIt rained.` }],
  ],
])('of what a paragraph holds beside its words, %s', async (_, line, changes, expected) => {
  // `LEFT` needs a paragraph of its own for `BEHIND` to quote, and the last line gives `[^1]` its
  // note.
  const { root } = await tempBook({ 'Chapters/One.md': `${line}\n\n${LEFT}\n\n[^1]: It was cold.` })
  const edits = changes.map((change) => ({ page: 'One', ...change }))
  const review = await withWiderQuotes(await loadProject(root), cleanReview({ format: 1, edits }))
  expect(review.edits.map(({ find, replace }) => ({ find, replace }))).toEqual(expected)
})
