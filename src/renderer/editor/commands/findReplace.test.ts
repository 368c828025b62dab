import { fireEvent } from '@testing-library/dom'
import { TextSelection } from '@tiptap/pm/state'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { findMatches, findState } from './findReplace'

test.each([
  ['<p>Anna and Ann</p>', 'an', false, 'Xna Xd Xn'],
  ['<p>Anna and Ann</p>', 'an', true, 'Anna Xd Ann'],
  ['<p>ananan</p>', 'anan', false, 'Xan'],
  ['<p>İzmir had a cat.</p>', 'cat', false, 'İzmir had a X.'],
  ['<p>ΟΔΟΣ</p>', 'οδος', false, 'X'],
  ['<p>In İstanbul, istanbul</p>', 'İSTANBUL', false, 'In X, X'],
  ['<p>die Straßen, STRASSEN</p>', 'straßen', false, 'die X, X'],
  ['<p>Gruß und Gras</p>', 'gras', false, 'Gruß und X'],
  ['<p>Spaß</p>', 'spas', false, 'Spaß'],
  ['<p>a cafe\u0301 or café</p>', 'café', true, 'a X or X'],
  ['<p>a cafe\u0301</p>', 'cafe', false, 'a cafe\u0301'],
  ['<p><span data-field="title"></span> c<b>a</b>t<br>cat</p>', 'cat', false, ' XX'],
  ['<p>c</p><p>at</p>', 'cat', false, 'cat'],
  ['<p>I don’t. “Don’t,” he said.</p>', "don't", false, 'I X. “X,” he said.'],
  ['<p>I don’t. "Don’t," he said.</p>', "“Don't", true, 'I don’t. X," he said.'],
])('replacing all in %s: “%s”, match case %s', (html, term, matchCase, expected) => {
  const editor = editorWith(html)
  editor.commands.setFindTerm(term, matchCase)
  editor.commands.replaceAll('X')
  expect(editor.state.doc.textContent).toBe(expected)
})

test('the current match begins at the caret and wraps round in both directions', () => {
  const editor = editorWith('<p>cat cat cat</p>')
  editor.commands.setTextSelection(3)
  editor.commands.setFindTerm('cat')
  const starts = [editor.state.selection.from]
  for (const move of ['findNext', 'findNext', 'findPrevious'] as const) {
    editor.commands[move]()
    starts.push(editor.state.selection.from)
  }
  expect(starts).toEqual([5, 9, 1, 9])
})

test('a term that is not found leaves the caret where it was, not at a match of its first letters', () => {
  const editor = editorWith('<p>A cat</p><p>End</p>')
  editor.commands.setTextSelection(11)
  for (const term of ['c', 'ca', 'cab']) editor.commands.setFindTerm(term)
  editor.commands.insertContent('.')
  expect(editor.getText()).toBe('A cat\n\nEnd.')
})

test('a replacement keeps the marks, and is not found again when it contains the term', () => {
  const editor = editorWith('<p><em>cat</em> and cat</p>')
  editor.commands.setFindTerm('cat')
  editor.commands.replaceCurrent('bobcats')
  editor.commands.replaceCurrent('')
  expect(editor.getHTML()).toBe('<p><em>bobcats</em> and </p>')
})

test('a quote in the place of another opens or closes as that did', () => {
  const editor = editorWith('<p>“Go,” said Al. “‘Don’t,’ he said.”</p>', 'markdown', { curlyQuotes: () => true })
  editor.commands.setFindTerm('"')
  editor.commands.replaceAll("'")
  expect(editor.getText()).toBe('‘Go,’ said Al. ‘‘Don’t,’ he said.’')
})

test.each([
  [true, "“Ann’s,” said ‘Ann’ Ann's 7'"],
  [false, "“Ann's,” said 'Ann' Ann's 7'"],
])('the quotes of a new word are curled as if typed there: %s', (curls, text) => {
  const editor = editorWith('<p>“Bo,” said Al <code>Bo</code> 6&#39;</p>', 'markdown', { curlyQuotes: () => curls })
  for (const [term, replacement] of [
    ['Bo', "Ann's"],
    ['Al', "'Ann'"],
    ["6'", "7'"],
  ] as const) {
    editor.commands.setFindTerm(term)
    editor.commands.replaceAll(replacement)
  }
  expect(editor.getText()).toBe(text)
})

test.each([
  ['replaceAll', 'dog dog.'],
  ['replaceCurrent', 'dog cat.'],
] as const)(
  '%s is one step to undo, apart from the typing just before it, and leaves no match selected',
  (command, text) => {
    const editor = editorWith('<p>cat</p>')
    editor.commands.insertContentAt(4, ' cat.')
    editor.commands.setFindTerm('cat')
    editor.commands[command]('dog')
    expect(editor.getText()).toBe(text)
    editor.commands.undo()
    editor.commands.insertContent('!')
    expect(editor.getText()).toBe('cat! cat.')
  },
)

test.each([
  ['replaceAll', 'cat, cat', 'lion, lion'],
  ['replaceCurrent', 'a cat', 'a lion'],
] as const)('after the last %s the author goes on where she was, not over the new word', (command, text, replaced) => {
  const editor = editorWith(`<p>${text}</p><p>End</p>`)
  editor.commands.setFindTerm('cat')
  editor.commands.setTextSelection(text.length + 6)
  editor.commands.findNext()
  editor.commands[command]('lion')
  editor.commands.insertContent('.')
  expect(editor.getText()).toBe(`${replaced}\n\nEnd.`)
})

test('after any edits, the matches are those of a fresh search', () => {
  const editor = editorWith('')
  const edits = {
    a: () => editor.commands.insertContent('a'),
    b: () => editor.commands.insertContent('b'),
    remove: () => editor.commands.deleteSelection(),
    split: () => fireEvent.keyDown(editor.view.dom, { key: 'Enter' }),
    quote: () => editor.commands.toggleBlockquote(),
    heading: () => editor.commands.toggleHeading({ level: 2 }),
    undo: () => editor.commands.undo(),
  }
  const edit = fc.tuple(fc.constantFrom(...(Object.keys(edits) as (keyof typeof edits)[])), fc.nat(30), fc.nat(4))
  fc.assert(
    fc.property(fc.array(edit), (sequence) => {
      editor.commands.setContent('<p>abab ab</p><p>a</p><blockquote><p>bab</p></blockquote><p>ab</p>')
      editor.commands.setFindTerm('ab')
      for (const [name, from, length] of sequence) {
        const { doc, tr } = editor.state
        const at = (pos: number) => doc.resolve(Math.min(pos, doc.content.size))
        editor.view.dispatch(tr.setSelection(TextSelection.between(at(from), at(from + length))))
        edits[name]()
        expect(findState(editor.state).matches).toEqual(findMatches(editor.state.doc, 'ab', false))
      }
    }),
  )
})
