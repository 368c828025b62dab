import { fireEvent } from '@testing-library/dom'
import { GapCursor } from '@tiptap/pm/gapcursor'
import { Fragment, Slice } from '@tiptap/pm/model'
import { expect, test, vi } from 'vitest'
import { GOOGLE_DOCS, LIBRE_OFFICE, WORD } from '../../../test/support/clipboards'
import { editorWith } from '../../../test/support/editorWith'
import { parsePageText, replaceEditorText, serializePageText } from './formats/pageText'

const paste = new Event('paste') as ClipboardEvent
const LINE_BELOW = "<div style='mso-element:para-border-div;border:none;border-bottom:dotted windowtext 3.0pt'>"

test.each([
  ['classic', '<table><caption>A</caption><tr>\n<th>B</th>\n<td>C<p>D</p></td></tr></table>', 'A\nB\nC\nD\n'],
  [
    'classic',
    '<p>A</p><p style="text-align: center"><i>B<br>\nC</i></p><p>D<br><br>E<br></p>',
    'A\n:c: *B*\n:c: *C*\nD\n\nE\n',
  ],
  ['classic', '<ol start="4"><li>A<ul><li>B</li></ul></li><li><p>C</p></li></ol>', '4. A\n  - B\n5. C\n'],
  ['markdown', '<p>a *b* _c_ ==d== <del>e</del></p>', 'a \\*b\\* \\_c\\_ ==d== ~~e~~\n'],
  ['markdown', '<p>A</p><p style="text-align: left">B</p>', 'A\n\nB\n'],
  ['markdown', '<p>A</p><p><o:p>&nbsp;</o:p></p><p>B</p><br><p>C</p>', 'A\n\n<p></p>\n\nB\n\n<p></p>\n\nC\n'],
  ['classic', '<p>A</p><p><o:p>&nbsp;</o:p></p><p>B</p><br><p>C</p>', 'A\n\nB\n\nC\n'],
  ['markdown', `${LINE_BELOW}<p style='border:none'>A</p></div><p>B</p>`, 'A\n\n---\n\nB\n'],
  ['classic', `${LINE_BELOW}<p style='border:none'>A</p></div><p>B</p>`, 'A\n:c: * * *\nB\n'],
  ['markdown', '<p align="center">A</p><p align="justify">B</p>', '<p style="text-align: center">A</p>\n\nB\n'],
  [
    'markdown',
    '<div align="center"><p>A</p><table><tr><td><p>B</p></td></tr></table></div><div style="text-align: right"><p>C</p></div>',
    '<p style="text-align: center">A</p>\n\n<table><tbody><tr><td><p>B</p></td></tr></tbody></table>\n\n<p style="text-align: right">C</p>\n',
  ],
  ['markdown', '<h2><b>A</b> <i><b>b</b></i></h2><h2>C <b>d</b></h2><p>E</p>', '## A *b*\n\n## C **d**\n\nE\n'],
  [
    'markdown',
    '<table><col width="900"><tr><td colwidth="900">A</td></tr></table><p>B</p>',
    '<table><tbody><tr><td><p>A</p></td></tr></tbody></table>\n\nB\n',
  ],
  [
    'markdown',
    '<ul><li>A</ul><ul><ul><li>B</ul></ul><ol><ol><ol><li>C</ol></ol></ol><ul><ul><li>D</ul></ul><ul><li>E</ul><ol><li>F</ol><p>G</p>',
    '- A\n  - B\n    1. C\n  - D\n- E\n\n1. F\n\nG\n',
  ],
  ['classic', 'A<br>B', 'A\nB\n'],
  ['classic', '<pre>A\nB</pre>', 'A\nB\n'],
  ['classic', `<p style="line-height: 200%; margin-left: 1in"><span style='font-family: "A B"'>C</span></p>`, 'C\n'],
  ['markdown', '<span style="color: #000">A</span> <span style="color: white; font-weight: 700">B</span>', 'A **B**\n'],
  [
    'markdown',
    '<style>p { text-align: justify } .thought { font-style: italic }</style><p style="text-align: center">A</p><p><span class="thought">B</span></p>',
    '<p style="text-align: center">A</p>\n\n*B*\n',
  ],
  [
    'markdown',
    '<a href="https://a.b" style="color: blue"><u>A</u></a> <span style="color: #555">B</span>',
    '[A](https://a.b) B\n',
  ],
  ['markdown', '<span style="color: red">A</span>', '<span style="color: red">A</span>\n'],
  [
    'markdown',
    '<p data-pm-slice="1 1 []"><span style="color: black; font-size: 9pt">A</span> <img src="b.png"></p>',
    '<span style="color: black; font-size: 9pt">A</span> ![](b.png)\n',
  ],
] as const)('pasted into a %s page, %j is saved as %j and shows as it will when opened again', (format, html, text) => {
  const editor = editorWith('', format)
  editor.view.pasteHTML(html, paste)
  expect(serializePageText(editor.state.doc, format)).toBe(text)
  expect(parsePageText(text, format, editor.schema).toJSON()).toEqual(editor.getJSON())
})

test('the line ends of a word processor end paragraphs, and no null reaches the file', () => {
  const editor = editorWith('')
  editor.view.pasteText('A\vB\fC\0D', paste)
  expect(editor.getHTML()).toBe('<p>A</p><p>B</p><p>CD</p>')
})

test.each([
  [
    'Word',
    WORD,
    'It was *10³* miles.\n\n- Salt\n  - Fine\n- Oil\n\n3. Stir\n4. Wait\n\nThe end[1].\n\n[1] Or so it seemed.\n',
  ],
  ['LibreOffice', LIBRE_OFFICE, 'The 1st had **H₂O** and 10⁻³ more.\n\n- Salt\n\nThe end¹.\n\n¹ Or so it seemed.\n'],
  ['Google Docs', GOOGLE_DOCS, 'It was **10**³ miles.\n\n1. Stir\n\nThe end.\n'],
])('of a paste from %s only the text comes, and its lost picture is told', (_, html, text) => {
  const onNotice = vi.fn()
  const editor = editorWith('', 'markdown', { onNotice })
  editor.view.pasteHTML(html, paste)
  expect(serializePageText(editor.state.doc, 'markdown')).toBe(text)
  expect(onNotice).toHaveBeenCalledOnce()
})

test.each(['<h2>A</h2>', '<div data-pm-slice="1 1 []" data-note>A</div>', '<ul><li><p>A</p></li></ul>'])(
  'words out of %s leave the paragraph into which they are pasted as it is',
  (html) => {
    const editor = editorWith('<p>B</p>')
    editor.commands.setTextSelection(1)
    editor.view.pasteHTML(html, paste)
    expect(serializePageText(editor.state.doc, 'markdown')).toBe('AB\n')
  },
)

test('a note that is cut from above a code block can be pasted back there', () => {
  const editor = editorWith('<div data-note>secret</div><pre>code</pre>')
  const { view } = editor
  editor.commands.setNodeSelection(0)
  const { dom } = view.serializeForClipboard(view.state.selection.content())
  editor.commands.deleteSelection()
  editor.commands.setTextSelection(1)
  view.pasteHTML(dom.innerHTML, paste)
  expect(serializePageText(view.state.doc, 'markdown')).toBe('<!-- NOTE: secret -->\n\n```\ncode\n```\n')
})

test.each([
  ['## Next', 'Line\n\n## Next'],
  ['> Next', 'Line\n\n> Next'],
  ['- Next\n- Last', 'Line\n\n- Next\n- Last'],
  ['> A\n>\n> Next', '> A\n>\n> Line\n>\n> Next'],
  ['- A\n- Next', '- A\n- Line\n- Next'],
])(
  'a whole paragraph that is cut and pasted at the start of “Next” in %j stands above it, and leaves it as it is',
  (below, pasted) => {
    const editor = editorWith('')
    replaceEditorText(editor, `First\n\nLine\n\n${below}`, 'markdown')
    const { view } = editor
    const { dom } = view.serializeForClipboard(new Slice(Fragment.from(view.state.doc.child(1)), 1, 0))
    view.dispatch(view.state.tr.delete(7, 13))
    view.state.doc.descendants((node, pos) => void (node.text === 'Next' && editor.commands.setTextSelection(pos)))
    view.pasteHTML(dom.innerHTML, paste)
    expect(serializePageText(view.state.doc, 'markdown')).toBe(`First\n\n${pasted}\n`)
  },
)

test.each([
  ['## Next', 'One\n\nTwo\n\n## Next'],
  ['> Next', 'One\n\nTwo\n\n> Next'],
  ['- A\n- Next', '- A\n- One\n- Two\n- Next'],
  ['Next', 'One\n\nTwoNext'],
])('two paragraphs that were selected up to the last word are pasted at the start of “Next” in %j', (below, pasted) => {
  const editor = editorWith('')
  replaceEditorText(editor, below, 'markdown')
  const { view } = editor
  view.state.doc.descendants((node, pos) => void (node.text === 'Next' && editor.commands.setTextSelection(pos)))
  view.pasteHTML('<p data-pm-slice="1 1 []">One</p><p>Two</p>', paste)
  expect(serializePageText(view.state.doc, 'markdown')).toBe(`${pasted}\n`)
})

test.each([
  ['markdown', '<ul><li>A</li><li>B</li></ul>', 'A\nB', '- A\n- B\n\nNext\n'],
  ['classic', '<ul><li>A</li><li>B</li></ul>', 'A\nB', '- A\n- B\nNext\n'],
  ['markdown', '<p>A</p><h2>B</h2>', 'A\nB', 'A\n\n## B\n\nNext\n'],
  ['markdown', '<p>A</p><p>B</p>', 'A\nB\n', 'A\n\nB\n\nNext\n'],
  ['markdown', '<p>A</p>', 'A\r\n', 'A\n\nNext\n'],
  ['markdown', '<p>A</p>', 'A', 'ANext\n'],
] as const)(
  'above a paragraph of a %s page, at whose start they are pasted, whole lines of %j stay so',
  (format, html, text, pasted) => {
    const editor = editorWith('<p>Next</p>', format)
    editor.commands.setTextSelection(1)
    const getData = (type: string) => ({ 'text/plain': text, 'text/html': html })[type] ?? ''
    fireEvent.paste(editor.view.dom, { clipboardData: { files: [], getData } })
    expect(serializePageText(editor.state.doc, format)).toBe(pasted)
  },
)

test('a line that is pasted at the start of a note goes into it', () => {
  const editor = editorWith('<div data-note>secret</div>')
  editor.commands.setTextSelection(1)
  fireEvent.paste(editor.view.dom, {
    clipboardData: { files: [], getData: (type: string) => (type === 'text/plain' ? 'A\n' : '') },
  })
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('<!-- NOTE: A\nsecret -->\n')
})

test('paragraphs that are dragged into a note stay outside of it, and leave it whole', () => {
  const editor = editorWith('<p>One</p><p>Two</p><div data-note>secret</div>')
  const { view, state } = editor
  editor.commands.setTextSelection({ from: 2, to: 7 })
  view.dragging = { slice: view.state.selection.content(), move: true }
  view.posAtCoords = () => ({ pos: state.doc.content.size - 4, inside: -1, affinity: 1 })
  fireEvent.drop(view.dom, { dataTransfer: { getData: () => '' } })
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('Owo\n\n<!-- NOTE: secret -->\n\nne\n\nT\n')
})

test('a whole line can be pasted above the rule that a page begins with', () => {
  const editor = editorWith('<hr><p>Next</p>')
  const { view } = editor
  view.dispatch(view.state.tr.setSelection(new GapCursor(view.state.doc.resolve(0))))
  view.pasteHTML('<p data-pm-slice="1 0 []">Line</p>', paste)
  expect(editor.getText()).toMatch(/^Line/)
})

test('paragraphs that are dragged to the start of a heading stand above it', () => {
  const editor = editorWith('<p>One</p><p>Two</p><p>Three</p><h2>Next</h2><p>Last</p>')
  const { view, state } = editor
  editor.commands.setTextSelection({ from: 1, to: 9 })
  view.dragging = { slice: view.state.selection.content(), move: true }
  view.posAtCoords = () => ({ pos: state.doc.content.size - 11, inside: -1, affinity: 1 })
  fireEvent.drop(view.dom, { dataTransfer: { getData: () => '' } })
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('<p></p>\n\nThree\n\nOne\n\nTwo\n\n## Next\n\nLast\n')
})

test('a picture that is dragged into a note while words are selected moves, and the words stay', () => {
  const editor = editorWith('<p>Kept</p><p><img src="a.png"></p><div data-note>secret</div>')
  const { view, state } = editor
  editor.commands.setTextSelection({ from: 1, to: 5 })
  view.posAtCoords = () => ({ pos: state.doc.content.size - 4, inside: -1, affinity: 1 })
  const dataTransfer = { files: [], getData: () => '', setData() {}, clearData() {} }
  fireEvent.dragStart(view.dom.querySelector('img[draggable]')!, { dataTransfer })
  fireEvent.drop(view.dom, { dataTransfer })
  expect(serializePageText(editor.state.doc, 'markdown')).toBe(
    'Kept\n\n<p></p>\n\n<!-- NOTE: secret -->\n\n![](a.png)\n',
  )
})

test('below a spreadsheet’s table the caret keeps its empty line, and cells keep only what was chosen for them', () => {
  const editor = editorWith('<p></p><p>Below</p>')
  editor.commands.setTextSelection(1)
  editor.view.pasteHTML('<table><tr><td align="left">A</td><td style="text-align: right">2</td></tr></table>', paste)
  editor.commands.insertContent('Next')
  const html = editor.getHTML()
  expect(html.match(/text-align: \w+/g)).toEqual(['text-align: right'])
  expect(html).toMatch(/<\/table><p>Next<\/p><p>Below<\/p>$/)
})

test('a pasted cell cannot span millions of columns', () => {
  const editor = editorWith('')
  editor.view.pasteHTML(
    '<table><tr><td colspan="999999999">A</td></tr></table><table><tr><td colspan="2">B</td></tr></table>',
    paste,
  )
  expect(editor.getHTML().match(/colspan="\d+"/g)).toEqual(['colspan="1"', 'colspan="2"'])
})

test('lines that are pasted right behind a link are not linked', () => {
  const editor = editorWith('<p>See <a href="https://a.b">A</a></p>')
  editor.commands.setTextSelection(6)
  editor.view.pasteText('.\nB', paste)
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('See [A](https://a.b).\n\nB\n')
})
