import type { Node } from '@tiptap/pm/model'
import { Plugin, type PluginKey, type PluginSpec, type Transaction } from '@tiptap/pm/state'
import { type Decoration, DecorationSet } from '@tiptap/pm/view'
import { isPrivate } from '../model/nodeQueries'

export interface BlockMarks<T> {
  setting: T
  marks: DecorationSet
}

interface Look<T> extends Pick<PluginSpec<BlockMarks<T>>, 'props' | 'view'> {
  /** Returns the decorations of the page's blocks between two positions. */
  decorate(doc: Node, setting: T, from: number, to: number): Decoration[]
  /** Whether blocks far from the edit change too. By default only a new setting is felt by all. */
  changesAll?(tr: Transaction, setting: T, before: T): boolean
}

/** Decorates blocks anywhere on the page by what they hold, and by a value that `storeSetting` changes. */
export function blockMarksPlugin<T>(
  key: PluginKey<BlockMarks<T>>,
  initial: T,
  { decorate, changesAll = (_, setting, before) => setting !== before, props, view }: Look<T>,
): Plugin {
  const allMarks = (doc: Node, setting: T): BlockMarks<T> => ({
    setting,
    marks: DecorationSet.create(doc, decorate(doc, setting, 0, doc.content.size)),
  })
  return new Plugin<BlockMarks<T>>({
    key,
    state: {
      init: (_, { doc }) => allMarks(doc, initial),
      apply(tr, before) {
        const setting: T = tr.getMeta(key) === undefined ? before.setting : tr.getMeta(key)
        if (changesAll(tr, setting, before.setting)) return allMarks(tr.doc, setting)
        const decorateAgain = (from: number, to: number) => decorate(tr.doc, setting, from, to)
        return { setting, marks: tr.docChanged ? marksAfterEdit(before.marks, tr, decorateAgain) : before.marks }
      },
    },
    props: { ...props, decorations: (state) => key.getState(state)?.marks },
    view,
  })
}

/**
 * Makes marks anew only for the blocks that the edit touched and the next one, which may take its look from them. In a
 * long chapter making all of them would be felt at each key.
 */
function marksAfterEdit(
  marks: DecorationSet,
  tr: Transaction,
  decorate: (from: number, to: number) => Decoration[],
): DecorationSet {
  const changed = tr.changedRange()
  if (!changed) return marks
  const { doc } = tr
  let [from, to, isPast] = [doc.content.size, 0, false]
  doc.forEach((block, start) => {
    const end = start + block.nodeSize
    if (end < changed.from || isPast) return
    from = Math.min(from, start)
    to = end
    isPast = start > changed.to && !isPrivate(block)
  })
  const kept = marks.map(tr.mapping, doc)
  const gone = kept.find(from, to).filter((mark) => mark.from >= from && mark.to <= to)
  return kept.remove(gone).add(doc, decorate(from, to))
}
