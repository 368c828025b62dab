import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { TEMPLATE_PLACEHOLDERS } from '../../../shared/book/text/sampleLines'
import { typeInto } from './typeInto'

/** The first key in a sample line replaces it, whichever word the caret stands at. */
export const sampleLines = Extension.create({
  name: 'sampleLines',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleTextInput(view, _from, _to, text) {
          const isSample = selectSample(view)
          if (isSample) typeInto({ view }, text)
          return isSample
        },
        // An input method's first key, before the browser puts it in.
        handleDOMEvents: { compositionstart: (view) => void selectSample(view) },
      },
    }),
  ],
})

function selectSample({ state, dispatch }: EditorView): boolean {
  const { empty, $from } = state.selection
  const text = $from.parent.textContent
  if (!empty || !TEMPLATE_PLACEHOLDERS.includes(text)) return false
  // What a credit says before the name is no sample.
  const from = text.startsWith('Cover') ? $from.end() - 1 : $from.start()
  dispatch(state.tr.setSelection(TextSelection.create(state.doc, from, $from.end())))
  return true
}
