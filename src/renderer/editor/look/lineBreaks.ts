// Lets the lines on screen end where those of the printed book do: long addresses may break, and no dash begins a line.
// The signs that do it in print are drawn by the stylesheet here, so that none gets into the page's text.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { CLASS } from '../../../shared/book/markup'
import { breaksInAddresses, jointsIn } from '../../../shared/book/text/lineBreaks'
import { is } from '../model/nodeQueries'
import { decoratedAnew } from './decoratedAnew'

function breakDecorations(doc: Node, from: number, to: number): Decoration[] {
  const marks: Decoration[] = []
  const mark = (at: number, name: string) => marks.push(Decoration.inline(at, at + 1, { class: name }))
  let before = ''
  doc.nodesBetween(from, to, (node, start) => {
    if (node.isTextblock) before = ''
    if (!node.text) return !is(node, 'codeBlock', 'note')
    if (node.marks.some(({ type }) => type.name === 'code')) return false
    for (const at of breaksInAddresses(node.text)) mark(start + at, CLASS.mayBreak)
    for (const at of jointsIn(node.text, before)) {
      if (node.text[at - 1] === ' ') mark(start + at - 1, CLASS.joiningSpace)
      else mark(start + at, CLASS.joined)
    }
    before = node.text.slice(-1)
    return false
  })
  return marks
}

const key = new PluginKey<DecorationSet>('lineBreaks')

export const lineBreaks = Extension.create({
  name: 'lineBreaks',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_, { doc }) => DecorationSet.create(doc, breakDecorations(doc, 0, doc.content.size)),
        apply: (tr, marks) =>
          tr.docChanged ? decoratedAnew(marks, tr, (from, to) => breakDecorations(tr.doc, from, to)) : marks,
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
})
