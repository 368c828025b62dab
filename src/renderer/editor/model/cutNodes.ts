import type { Fragment } from '@tiptap/pm/model'

/**
 * How many nodes at this end of copied content are not whole, such as a list item that begins with its inner list. They
 * have to stay open, since they can only be completed where they are put.
 */
export function cutNodes(content: Fragment, end: 'firstChild' | 'lastChild'): number {
  const node = content[end]
  if (!node) return 0
  const inner = cutNodes(node.content, end)
  return inner > 0 ? inner + 1 : Number(!node.type.validContent(node.content))
}
