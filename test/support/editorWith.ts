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
