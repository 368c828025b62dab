// What the chapter number and the drop cap share: a value that the window sets, and marks that follow from it.
import type { Command } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type PluginKey } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'

/** `decorate` runs at every drawing, so it must look at the head of the page only. */
export function settingPlugin<T>(key: PluginKey<T | null>, decorate: (doc: Node, value: T) => Decoration[]): Plugin {
  return new Plugin<T | null>({
    key,
    state: {
      init: () => null,
      apply: (tr, value) => (tr.getMeta(key) === undefined ? value : tr.getMeta(key)),
    },
    props: {
      decorations(state) {
        const value = key.getState(state)
        return value ? DecorationSet.create(state.doc, decorate(state.doc, value)) : null
      },
    },
  })
}

export function storeSetting<T>(key: PluginKey<T | null>): (value: T | null) => Command {
  return (value) =>
    ({ tr }) => {
      // The editor answers any transaction by closing the page with a paragraph, which is not the author's to undo.
      tr.setMeta(key, value).setMeta('addToHistory', false)
      return true
    }
}

/** The position of one of the page's own blocks. */
export function startOf(block: Node, doc: Node): number {
  return doc.children.slice(0, doc.children.indexOf(block)).reduce((start, before) => start + before.nodeSize, 0)
}
