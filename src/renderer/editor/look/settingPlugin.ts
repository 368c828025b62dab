// A value that the window sets, and decorations at the start of the page that follow from it. `blockMarks` has those of
// blocks anywhere.
import type { Command } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, type PluginKey } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'

/** `decorate` runs on every view update, so it must only look at the start of the page. */
export function settingPlugin<T>(
  key: PluginKey<T | null>,
  decorate: (doc: Node, value: T, state: EditorState) => Decoration[],
): Plugin {
  return new Plugin<T | null>({
    key,
    state: {
      init: () => null,
      apply: (tr, value) => (tr.getMeta(key) === undefined ? value : tr.getMeta(key)),
    },
    props: {
      decorations(state) {
        const value = key.getState(state)
        return value ? DecorationSet.create(state.doc, decorate(state.doc, value, state)) : null
      },
    },
  })
}

/** For a setting of either kind. */
export function storeSetting(key: PluginKey): (value: unknown) => Command {
  return (value) =>
    ({ tr }) => {
      // Tiptap's TrailingNode appends a paragraph after any transaction, and that must not enter the undo history.
      tr.setMeta(key, value).setMeta('addToHistory', false)
      return true
    }
}
