import type { Node } from '@tiptap/pm/model'

// Cached per node: a key replaces only one block, so only that one is counted again.
const counts = new WeakMap<Node, number>()

function wordsOfBlock(block: Node): number {
  const count = counts.get(block) ?? block.textBetween(0, block.content.size, ' ', ' ').match(/\S+/g)?.length ?? 0
  counts.set(block, count)
  return count
}

export function wordCount(doc: Node): number {
  return doc.children.reduce((sum, block) => sum + wordsOfBlock(block), 0)
}
