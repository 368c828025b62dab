import type { Node } from '@tiptap/pm/model'

/** As the whole book is counted (`wordsInText`): a dash or a scene break's marks are no words. */
const WORD = /[\p{L}\p{N}]\S*/gu

// Cached per node: a key replaces only one block, so only that one is counted again.
const counts = new WeakMap<Node, number>()

function countIn(node: Node): number {
  if (node.type.name === 'note') return 0
  if (node.isTextblock) return node.textBetween(0, node.content.size, ' ', ' ').match(WORD)?.length ?? 0
  return node.children.reduce((sum, block) => sum + wordCount(block), 0)
}

/** Without Notes, which are not the book's words. */
export function wordCount(node: Node): number {
  const count = counts.get(node) ?? countIn(node)
  counts.set(node, count)
  return count
}
