import { Editor } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'
import { type EditorOptions, editorExtensions } from './editorExtensions'
import { underBars } from './underBars'

/** Pixels, so that the line being written is not pressed against the edge of the desk. */
const CARET_ROOM = { top: 24, bottom: 48, left: 0, right: 0 }

/**
 * For 200 ms after the focus, ProseMirror takes a caret at the start of the page for the browser's mistake and puts it
 * back. After a key it is the author's own move.
 */
function trustCaret(view: EditorView): void {
  const { input } = view as unknown as { input: { lastFocus: number } }
  input.lastFocus = 0
}

/** ProseMirror moves what is dropped on the page. The browser would also move words into a field, such as the find bar's. */
function keepDraggedWords(_view: EditorView, event: InputEvent): void {
  if (event.inputType === 'deleteByDrag') event.preventDefault()
}

/** The editor in which pages are written. It takes no input until the page session has put a page into it. */
export function makePageEditor(options: EditorOptions): Editor {
  const caretRoom = {
    ...CARET_ROOM,
    get top() {
      return CARET_ROOM.top + underBars(editor.view.dom)
    },
  }
  const editor: Editor = new Editor({
    extensions: editorExtensions(options),
    // Nothing listens to it, and it compares each change with all others: seconds after Replace All.
    enableCoreExtensions: { delete: false },
    editable: false,
    editorProps: {
      handleDOMEvents: { keydown: trustCaret, beforeinput: keepDraggedWords },
      attributes: { spellcheck: 'true', 'aria-label': 'Page text' },
      scrollThreshold: caretRoom,
      scrollMargin: caretRoom,
    },
  })
  return editor
}
