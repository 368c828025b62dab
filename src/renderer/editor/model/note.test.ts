/*
 * Drives a whole editor and judges it by the Markdown it saves, since that is where a note lost to
 * the book's words would show. The cases press keys at a note's edges, convert blocks over it and
 * type in it afterwards. They share one page, with a note of two lines between two paragraphs.
 */
import { fireEvent } from '@testing-library/dom'
import type { Editor } from '@tiptap/core'
import '@tiptap/starter-kit'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { serializePageText } from '../formats/pageText'

const PAGE = '<p>A</p><div data-note data-by="Ada">b\nc</div><p>D</p>'
const NOTE = '<!-- NOTE (Ada): b\nc -->'
const saved = (editor: Editor) => serializePageText(editor.state.doc, 'markdown')

// In `PAGE` the note's text runs from 4 to 7. Position 2 is behind "A" and 9 is before "D", so
// each key pushes against an edge of the note.
test.each([
  ['Delete', 2],
  ['Backspace', 4],
  ['Delete', 7],
  ['Backspace', 9],
])('%s at %i does not join a note and the book’s words', (key, caret) => {
  const editor = editorWith(PAGE)
  editor.commands.setTextSelection(caret)
  fireEvent.keyDown(editor.view.dom, { key })
  expect(saved(editor)).toBe(`A\n\n${NOTE}\n\nD\n`)
})

test.each(['Backspace', 'Delete'])('%s removes an empty note', (key) => {
  const editor = editorWith('<p>A</p><div data-note></div><p>D</p>')
  editor.commands.setTextSelection(4)
  fireEvent.keyDown(editor.view.dom, { key })
  expect(saved(editor)).toBe('A\n\nD\n')
})

test('a note stays a note when all that is selected becomes a heading, also through undo and redo', () => {
  const editor = editorWith(PAGE)
  editor.chain().selectAll().setHeading({ level: 2 }).run()
  expect(saved(editor)).toBe(`## A\n\n${NOTE}\n\n## D\n`)
  editor.commands.undo()
  expect(saved(editor)).toBe(`A\n\n${NOTE}\n\nD\n`)
  editor.commands.redo()
  expect(saved(editor)).toBe(`## A\n\n${NOTE}\n\n## D\n`)
})

test.each(['setParagraph', 'toggleBulletList', 'toggleCodeBlock'] as const)(
  'after %s in a note the author is still writing the note',
  (command) => {
    const editor = editorWith(PAGE)
    editor.commands.setTextSelection(5)
    editor.commands[command]()
    editor.commands.insertContent('x')
    // Position 5 lies behind "b", so "bx" proves that the caret came back with the note. Spaces
    // are allowed before "c" because a list may indent it.
    expect(saved(editor)).toMatch(/<!-- NOTE \(Ada\): bx\n *c -->/)
  },
)
