import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { EMPTY_SPREAD, spreadComment, spreadParagraphs } from '../../shared/spread/design'
import { setSpreadPaper } from '../../shared/spread/edits'
import { parsePageText, replaceEditorText, serializePageText } from './formats/pageText'
import { schemaFor } from './model/schema'
import {
  defaultSpreadOf,
  type SpreadBookInfo,
  spreadDesignBlock,
  spreadStateOf,
  writeSpreadIntoPage,
} from './pageSpread'

const BOOK: SpreadBookInfo = {
  chapters: 'Chapters',
  children: true,
  kind: 'chapter',
  font: 'serif',
  size: 12,
  first: 'left',
}
const PICTURE = '![](../images/a%20b.png)'
const BREAK = '<!-- PAGEBREAK -->'
const SINGLE = '<!-- single pages -->'

const page = (...blocks: string[]) => parsePageText(blocks.join('\n\n'), 'markdown', schemaFor('markdown'))

test.each<[string, string[], Partial<SpreadBookInfo>, string]>([
  ['150 words', [PICTURE, 'word '.repeat(150)], {}, 'default'],
  ['151 words', [PICTURE, 'word '.repeat(151)], {}, 'none'],
  ['a chapter of words alone', ['One'], {}, 'none'],
  ['a plain page of words alone', ['One'], { kind: 'plain' }, 'default'],
  ['another kind of book', [PICTURE], { children: false }, 'none'],
  ['a heading', ['# One', PICTURE], {}, 'none'],
  ['61 paragraphs', [PICTURE, ...Array(61).fill('One')], {}, 'none'],
  ['two pictures on one page', [PICTURE, PICTURE], {}, 'none'],
  ['a picture amid words', [PICTURE, `One ${PICTURE}`], {}, 'none'],
  ['a damaged spread', ['<!-- SPREAD: { -->', PICTURE], {}, 'default'],
  ['the mark', [SINGLE, PICTURE], {}, 'single'],
  ['the mark and a spread', [SINGLE, spreadComment(EMPTY_SPREAD)], { children: false }, 'own'],
])('the state of a page with %s', (_, blocks, book, state) => {
  expect(spreadStateOf(page(...blocks), { ...BOOK, ...book })).toBe(state)
})

test.each([
  [[PICTURE, 'A', 'B', 'C'], 'left', ['left images/a b.png', 'left 1,2 0.74', 'right 3 0.4']],
  [[PICTURE, 'A', 'B', 'C'], 'right', ['right images/a b.png', 'right 1,2 0.74', 'left 3 0.4']],
  [['A', BREAK, PICTURE, 'B', BREAK, 'C'], 'left', ['right images/a b.png', 'left 1 0.4', 'right 2,3 0.74']],
] as const)('the default spread of %j, read from the %s', (blocks, first, boxes) => {
  const layers = defaultSpreadOf(page(...blocks), { ...BOOK, first })?.design.layers
  expect(
    layers?.map((box) => `${box.panel} ${box.kind === 'image' ? box.file : `${spreadParagraphs(box)} ${box.y}`}`),
  ).toEqual(boxes)
})

test.each([
  ['markdown', [SINGLE, PICTURE, 'One', BREAK, '![](https://example.com/a.png)', 'Two'], /PAGEBREAK|single|a%20b/],
  ['markdown', [PICTURE], /a%20b/],
  ['classic', ['One', BREAK, 'Two'], /PAGEBREAK/],
] as const)('the first write into %s %j is read back, and one Undo takes it back', (format, blocks, gone) => {
  const editor = editorWith('', format)
  replaceEditorText(editor, blocks.join('\n\n'), format)
  const text = () => serializePageText(editor.state.doc, format)
  const before = text()
  const design = setSpreadPaper(EMPTY_SPREAD, '#abcdef')
  expect(writeSpreadIntoPage(editor, design, BOOK)).toBe(true)
  expect(text()).not.toMatch(gone)
  expect(text().match(/One|Two|example/g)).toEqual(before.match(/One|Two|example/g))
  expect(spreadDesignBlock(parsePageText(text(), format, editor.schema))?.design).toEqual(design)
  editor.commands.undo()
  expect(text()).toBe(before)
})
