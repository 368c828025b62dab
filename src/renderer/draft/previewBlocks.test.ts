/*
 * Checks how draft lines become preview blocks, first one line at a time in Markdown, then as
 * groups of lines and in both formats.
 */
import { expect, test } from 'vitest'
import { draftPreviewBlocks, previewWarning } from './previewBlocks'

// Each row holds a line, the kind expected and the text left once its marks are gone. Escaped
// signs, lone asterisks and underscores inside words must survive.
test.each([
  ['## **The Bell**', 'heading', 'The Bell'],
  [':c: :b: In the middle', 'center', 'In the middle'],
  [':r: Yours, Vic', 'right', 'Yours, Vic'],
  ['<p style="text-align: right"><em>Vic</em></p>', 'right', 'Vic'],
  ['> A _quiet_ word', 'quote', 'A quiet word'],
  ['One *two*, snake_case_name and 2 * 3 * 4.', 'para', 'One two, snake_case_name and 2 * 3 * 4.'],
  ['The *Iliad*—_all_—is un*believ*able.', 'para', 'The Iliad—all—is unbelievable.'],
  ['It was late<em>, she thought</em>. 5 \\* 3 \\<b>', 'para', 'It was late, she thought. 5 * 3 <b>'],
  ['Cold.&#32;', 'para', 'Cold.'],
  ['<p></p>', 'gap', ''],
  ['See [the map](map.html): ![A map](<a map.png>)', 'para', 'See the map: [picture]'],
])('%s reads as a %s', (line, kind, text) => {
  expect(draftPreviewBlocks([line], 'markdown')).toEqual([{ kind, text }])
})

// A backslash or a br tag at the end breaks the line; the plain line end after "And" becomes a
// space.
test('the lines of a poem stay apart', () => {
  const [verse] = draftPreviewBlocks(['O the wind\\', 'And the rain<br>And', 'the road.'], 'markdown')
  expect(verse).toMatchObject({ kind: 'verse', text: 'O the wind\nAnd the rain\nAnd the road.' })
})

// In Markdown "> two" follows a line already gathered, so it joins that paragraph instead of
// starting a quote. In the classic format only "One" is a paragraph without a tab.
test('the same lines are paragraphs and gaps in the classic format, and run together in Markdown', () => {
  const lines = ['One', '> two', '', '\tThree', '']
  const [classic, markdown] = [draftPreviewBlocks(lines, 'classic'), draftPreviewBlocks(lines, 'markdown')]
  expect(classic.map(({ kind }) => kind)).toEqual(['para', 'quote', 'gap', 'para', 'gap'])
  expect(previewWarning(classic)).toMatch(/^1 paragraph starts with no indent.* 2 empty lines print as gaps/)
  expect(markdown.map(({ text }) => text)).toEqual(['One > two', 'Three'])
  expect(previewWarning(markdown)).toMatch(/^1 paragraph has an indent typed in/)
})
