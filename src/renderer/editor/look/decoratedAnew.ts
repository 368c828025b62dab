import type { Transaction } from '@tiptap/pm/state'
import type { Decoration, DecorationSet } from '@tiptap/pm/view'
import { isPrivate } from '../model/nodeQueries'

/**
 * The marks after an edit, made anew only for the page's blocks that it touched and the next one, which may take its
 * look from them. In a long chapter making all of them would be felt at each key.
 */
export function decoratedAnew(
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
