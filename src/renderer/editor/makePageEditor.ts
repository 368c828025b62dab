import { Editor } from '@tiptap/core'
import type { BookFormat } from '../../shared/book/formats'
import { editorExtensions } from './editorExtensions'

/** The editor in which pages are written. It takes no input until the page session has put a page into it. */
export function makePageEditor(format: BookFormat): Editor {
  return new Editor({
    extensions: editorExtensions({ format }),
    editable: false,
    editorProps: { attributes: { spellcheck: 'true', 'aria-label': 'Page text' } },
  })
}
