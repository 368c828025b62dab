import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { SelectionOverEdges } from '../model/selectionOverEdges'
import { typeInto } from '../typeInto'

/**
 * What is typed over several blocks deletes them first, so that whatever answers to a key or a sign finds a caret. Over
 * a selection, Tiptap's keys for a new line may throw or do nothing, and a curled quote would join the blocks.
 */
export const typingOver = Extension.create({
  name: 'typingOver',
  priority: 1100,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, { key }) {
          if (key === 'Enter') deleteSelectedBlocks(view)
        },
        handleTextInput(view, _from, _to, text) {
          const isOver = deleteSelectedBlocks(view)
          if (isOver) typeInto({ view }, text)
          return isOver
        },
        handleDOMEvents: {
          // An emoji panel or dictation presses no key, and the browser would merge the blocks in its own way.
          beforeinput(view, event) {
            const changesText = /^(insert|delete)/.test(event.inputType) && !event.isComposing
            if (!changesText || !deleteSelectedBlocks(view)) return false
            typeInto({ view }, event.data ?? '')
            event.preventDefault()
            return true
          },
        },
      },
    }),
  ],
})

function deleteSelectedBlocks({ state, dispatch }: EditorView): boolean {
  const { selection, tr } = state
  const { $from, $to, from, to } = selection
  if (!(selection instanceof TextSelection) || $from.sameParent($to)) return false
  if (selection instanceof SelectionOverEdges) tr.deleteSelection()
  // `deleteSelection` would take the first block, too, when all of it is selected, and leave the caret elsewhere.
  else tr.delete(from, to).setSelection(TextSelection.create(tr.doc, from))
  dispatch(tr.ensureMarks($from.marksAcross($to) ?? []))
  return true
}
