import { Editor } from '@tiptap/core'
import { onTestFinished } from 'vitest'
import { editorExtensions } from '../../src/renderer/editor/editorExtensions'

/** A page editor that holds this HTML, until the test ends. */
export function editorWith(html: string): Editor {
  const editor = new Editor({ extensions: editorExtensions(), content: html })
  onTestFinished(() => editor.destroy())
  return editor
}
