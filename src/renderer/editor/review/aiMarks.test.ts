import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { findPlaces } from '../../../shared/reviews/locate'
import { placeAiMarks } from './aiMarks'
import { textBlocksOf } from './textBlocks'

function pageWith(...highlights: { find: string; reason: string }[]): Editor {
  const editor = editorWith('<p>The lamp burned low.</p><p>Anna counted the boats.</p><p>Nobody came.</p>')
  placeAiMarks(
    editor,
    highlights.map((highlight, id) => ({ ...highlight, id: `${id}`, page: 'P', replace: highlight.find })),
  )
  return editor
}

const marked = ({ view }: Editor) => [...view.dom.querySelectorAll('.ai-mark')].map(({ textContent }) => textContent)

function cut({ state, view }: Editor, words: string): void {
  for (const { from, to } of findPlaces(textBlocksOf(state.doc), words)) view.dispatch(state.tr.delete(from, to))
}

test.each(['Anna counted the boats.', ' the boats'])(
  'a highlight comes back whole with the undo of a cut of “%s”',
  (words) => {
    const editor = pageWith({ find: 'counted the boats', reason: 'Why?' })
    cut(editor, words)
    expect(marked(editor)).not.toContain('counted the boats')
    editor.commands.undo()
    expect(marked(editor)).toEqual(['counted the boats'])
  },
)

test('a highlight goes along with words that are cut and pasted elsewhere, but not to those that are typed there', () => {
  const editor = pageWith({ find: 'counted the boats', reason: 'Why?' })
  cut(editor, 'Anna counted the boats.')
  for (const [index, letter] of [...'counted the boats, '].entries()) editor.commands.insertContentAt(1 + index, letter)
  expect(marked(editor)).toEqual([])
  editor.commands.insertContentAt(1, 'So Anna counted the boats.')
  expect(marked(editor)).toEqual(['counted the boats'])
})

test('where highlights overlap, each remark can be read, and the buttons stand in their order', () => {
  const sentence = 'counted the boats'
  const editor = pageWith(
    { find: sentence, reason: 'Why?' },
    { find: 'boats', reason: 'Which?' },
    { find: sentence, reason: 'How?' },
  )
  const { dom } = editor.view
  const remarks = () => [...dom.querySelectorAll<HTMLElement>('.ai-mark')].map(({ dataset }) => dataset.tip)
  expect(remarks()).toEqual(['Why?\n\nHow?', 'Why?\n\nWhich?\n\nHow?'])
  dom.querySelectorAll<HTMLElement>('.ai-mark-clear')[1]?.click()
  expect(remarks()).toEqual(['Why?\n\nHow?'])
})
