/*
 * Checks that the chapter's number is decoration: it shows with the title or in its place, while
 * the document and the undo history stay free of it. The commands set the number, and the tests
 * read the result from the DOM and the selection.
 */
import { undoDepth } from '@tiptap/pm/history'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import './chapterNumber'

test('the number stands with the title, or alone once the title has gone, and never in the text', () => {
  const editor = editorWith('<p></p><h1>Ebb</h1><p>Low water</p>')
  const { dom } = editor.view
  editor.commands.setChapterNumber('Chapter 2')
  expect(dom.querySelector('h1')).toHaveAttribute('data-chapter-number', 'Chapter 2')
  expect(undoDepth(editor.state)).toBe(0)

  // The empty paragraph takes up 0 to 2 and the heading 2 to 7, so both go.
  editor.commands.deleteRange({ from: 0, to: 7 })
  expect(dom.querySelector('h1.chapter-number-only')).toHaveTextContent('Chapter 2')
  // The colon is dropped when the number stands alone.
  editor.commands.setChapterNumber('Chapter 3:')
  expect(dom.querySelector('h1.chapter-number-only')).toHaveTextContent('Chapter 3')
  expect(editor.state.doc.textContent).toBe('Low water')

  editor.commands.setChapterNumber(null)
  expect(dom.querySelector('h1')).toBeNull()
})

test('the keys to the start of the page pass over a number that stands alone', () => {
  const editor = editorWith('<p>Low water</p><p>came late.</p>')
  editor.commands.setChapterNumber('Chapter 2')
  const press = (shiftKey: boolean) => {
    // Position 15 is after “cam” in the second paragraph.
    editor.commands.setTextSelection(15)
    editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Home', ctrlKey: true, shiftKey, bubbles: true }))
    const { from, to } = editor.state.selection
    return [from, to]
  }
  expect([press(false), press(true)]).toEqual([
    [1, 1],
    [1, 15],
  ])
})
