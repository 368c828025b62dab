// A list item that has lost its words but has a list of its own below them.

import { type ResolvedPos, Slice } from '@tiptap/pm/model'
import { ReplaceAroundStep, type Transform } from '@tiptap/pm/transform'
import { is } from '../../model/nodeQueries'

/**
 * Takes out the item's first block, and gives its list to the item before, or else the list's items its own place. False
 * if the block is none above a list. `depth` is that of the block.
 */
export function removeAboveList(tr: Transform, $inside: ResolvedPos, depth: number): boolean {
  const item = $inside.node(depth - 1)
  const list = item.maybeChild(1)
  if (!is(item, 'listItem') || $inside.index(depth - 1) > 0 || !is(list, 'bulletList', 'orderedList')) return false
  const [start, listStart] = [$inside.before(depth - 1), $inside.after(depth)]
  const itemBefore = $inside.node(depth - 2).maybeChild($inside.index(depth - 2) - 1)
  if (itemBefore) {
    const joins = Number(itemBefore.lastChild?.type === list?.type)
    tr.delete(start - 1 - joins, listStart + joins)
    return true
  }
  const end = listStart + (list?.nodeSize ?? 0)
  if (item.childCount > 2) return false
  tr.step(new ReplaceAroundStep(start, end + 1, listStart + 1, end - 1, Slice.empty, 0))
  return true
}
