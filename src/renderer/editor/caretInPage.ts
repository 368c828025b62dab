import { Extension } from '@tiptap/core'
import { Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'

/**
 * With Page Up, Chromium takes the caret out of a page that begins with a rule, while the page keeps the focus. All that
 * is typed then would be lost.
 */
export const caretInPage = Extension.create({
  name: 'caretInPage',
  addProseMirrorPlugins: () => [
    new Plugin({
      view(view) {
        const stop = new AbortController()
        document.addEventListener('selectionchange', () => bringBack(view), { signal: stop.signal })
        return { destroy: () => stop.abort() }
      },
    }),
  ],
})

function bringBack(view: EditorView): void {
  const place = getSelection()?.anchorNode
  if (!place || !view.hasFocus() || view.dom.contains(place)) return
  const { doc, tr } = view.state
  const isAbove = view.dom.compareDocumentPosition(place) & Node.DOCUMENT_POSITION_PRECEDING
  const $edge = doc.resolve(isAbove ? 0 : doc.content.size)
  view.dispatch(tr.setSelection(TextSelection.between($edge, $edge)).scrollIntoView())
  // Also writes a selection into the window that the page had already.
  view.focus()
}
