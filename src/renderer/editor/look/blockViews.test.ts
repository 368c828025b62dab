/*
 * Runs the block and picture views in a real editor and checks what a reader sees: text, titles,
 * visibility and the alt words of pictures. Each test makes its page from Markdown through
 * `showing`, then acts on the DOM or the editor and looks at the same elements again. That works
 * because the views redraw in place. Picture books and fake timers are global, so the tests that
 * switch them set them back when they finish.
 */
import { fireEvent, within } from '@testing-library/dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { replaceEditorText } from '../formats/pageText'
import { setPictureBooks } from '../pictureBooks'

/**
 * The page has to be attached to the document: `toBeVisible` needs that, and a picture that has
 * left the document is not tried again.
 */
function showing(text: string) {
  const editor = editorWith('')
  replaceEditorText(editor, text, 'markdown')
  document.body.append(editor.view.dom)
  return { editor, page: within(editor.view.dom), block: editor.view.dom.firstElementChild as HTMLElement }
}

// The note's row has a direction override inside the name, which the title must drop to read
// “Ada”. Its “×” is the text of the remove button.
test.each([
  ['<!-- work: second draft -->', 'work: second draft', /^Status marker/],
  ['<!-- -->', '(empty note)', /never published$/],
  ['<!-- SPREAD: {} -->', 'Laid out by your editor as a two-page spread: it prints as laid out', /as is$/],
  ['---\ntitle: A\n---', 'Front matter (kept as is)', /never published$/],
  ['<!-- NOTE (A\u202eda): Why? -->', '×Why?', /^A note by Ada\. /],
  ['[^1]: A <b>long</b> story', '[^1]: A <b>long</b> story', /never published$/],
])('the block %j reads %j', (text, shown, title) => {
  const { block } = showing(text)
  expect([block.textContent, block.title]).toEqual([shown, expect.stringMatching(title)])
})

test('the mark for single pages shows once picture books are switched on', () => {
  onTestFinished(() => setPictureBooks(false))
  const { block } = showing('<!-- single pages -->')
  expect(block).not.toBeVisible()
  setPictureBooks(true)
  expect(block).toBeVisible()
})

test.each(['<!-- NOTE: a -->', '<!-- PAGEBREAK -->', '<!-- ILLUS: a.png -->', '_____'])(
  'the button of %j removes it, but not from a read-only page',
  (text) => {
    const { editor, page } = showing(text)
    const remove = () => fireEvent.mouseDown(page.getByRole('button', { name: /^Remove this/ }))
    // Had this first press removed the block, the second `getByRole` would find no button and
    // throw.
    editor.setEditable(false)
    remove()
    editor.setEditable(true)
    remove()
    expect(editor.getHTML()).toBe('<p></p>')
  },
)

test('an illustration is tried twice more before it is called missing', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { page, block } = showing('<!-- ILLUS: a.png -->')
  const picture = page.getByAltText<HTMLImageElement>('a.png')
  // The third error finds no wait left, so the message takes the picture's place.
  for (const [index, wait] of [500, 2000].entries()) {
    fireEvent.error(picture)
    vi.advanceTimersByTime(wait)
    expect(picture.src).toMatch(new RegExp(`a\\.png\\?\\d+&screen&try=${index + 1}$`))
  }
  fireEvent.error(picture)
  expect(block).toHaveTextContent('Picture not found: Illustrations/a.png')
})

test('a picture in the text follows its attributes in place, and says when it is missing', () => {
  const { editor, page } = showing('![Bay](a.png)')
  const picture = page.getByAltText<HTMLImageElement>('Bay')
  fireEvent.error(picture)
  expect(picture.alt).toBe('Picture not found: a.png')
  // Position 1 is just inside the paragraph, where the picture stands.
  editor.chain().setNodeSelection(1).updateAttributes('image', { src: 'b.png', alone: true }).run()
  expect([picture.alt, picture.title]).toEqual(['Bay', 'On a page of its own in print'])
})
