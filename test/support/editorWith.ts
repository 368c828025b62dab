import { Editor } from '@tiptap/core'
import { onTestFinished } from 'vitest'
import { type EditorOptions, editorExtensions } from '../../src/renderer/editor/editorExtensions'
import type { BookFormat } from '../../src/shared/book/formats'

/** A page editor that holds this HTML, until the test ends. */
export function editorWith(html: string, format?: BookFormat, options?: EditorOptions): Editor {
  const editor = new Editor({ extensions: editorExtensions({ ...options, format }), content: html })
  onTestFinished(() => editor.destroy())
  return editor
}

/** Types letter by letter, so that the input rules see each one. */
export function typeInto({ view }: Editor, text: string): void {
  for (const letter of text) {
    const { from, to } = view.state.selection
    const insert = () => view.state.tr.insertText(letter)
    if (!view.someProp('handleTextInput', (handle) => handle(view, from, to, letter, insert))) view.dispatch(insert())
  }
}
