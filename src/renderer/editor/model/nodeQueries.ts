// Questions about the nodes of a page.

import type { Node } from '@tiptap/pm/model'
import { type BookField, fieldText, isBookField } from '../../../shared/book/details/fields'
import type { BookValues } from '../../../shared/book/details/fieldValues'
import { CLASS } from '../../../shared/book/markup'
import type { PageKind } from '../../../shared/book/pages/pages'

export function is(node: Node | null | undefined, ...types: string[]): boolean {
  return !!node && types.includes(node.type.name)
}

/** What a page keeps for its author alone. */
export function isPrivate(node: Node): boolean {
  return is(node, 'rawBlock', 'rawInline', 'note')
}

/** A paragraph that holds one picture and nothing else. A book centres it, unless it has an alignment of its own. */
export function isPictureLine(node: Node): boolean {
  return is(node, 'paragraph') && node.childCount === 1 && is(node.firstChild, 'image')
}

export function isField(node: Node, ...names: BookField[]): boolean {
  return is(node, 'field') && names.includes(node.attrs.name)
}

/** Double braces round a word that names no field are the author's own text. */
export function valueOfField({ attrs: { name } }: Node, values: BookValues): string {
  return isBookField(name) ? (values[name] ?? '') : fieldText(name)
}

/** The first node that passes, in the order of reading. */
export function findNode(parent: Node, test: (node: Node) => boolean): Node | undefined {
  for (const child of parent.children) {
    const found = test(child) ? child : findNode(child, test)
    if (found) return found
  }
  return undefined
}

/** The position of one of the page's own blocks. */
export function startOf(block: Node, doc: Node): number {
  return doc.children.slice(0, doc.children.indexOf(block)).reduce((start, before) => start + before.nodeSize, 0)
}

export function isEmptyTextblock(block: Node): boolean {
  return block.isTextblock && block.children.every((child) => child.text?.trim() === '')
}

/** As "ISBN {{isbn}}" in a book that has none. */
export function fieldsAllEmpty(block: Node, values: BookValues): boolean {
  const fields = block.children.filter((child) => is(child, 'field') && !isField(child, 'contents'))
  return fields.length > 0 && fields.every((field) => !valueOfField(field, values).trim())
}

/** The blocks before the first one that shows anything. */
function leading(blocks: readonly Node[], showsNothing: (block: Node) => boolean): Node[] {
  const first = blocks.findIndex((block) => !isPrivate(block) && !showsNothing(block))
  return blocks.slice(0, first < 0 ? undefined : first)
}

/** The section begins a new page anyway. */
export function leadingPageBreaks(doc: Node): Node[] {
  const isBreak = (block: Node) => is(block, 'pageBreak')
  return leading(doc.children, (block) => isBreak(block) || isEmptyTextblock(block)).filter(isBreak)
}

/** On these pages the style places the text, so the empty lines by which an author tried to are left out. */
export function emptyEdgeBlocks(doc: Node, kind: PageKind): Node[] {
  if (!['title', 'dedication', 'epigraph', 'copyright'].includes(kind)) return []
  const top = leading(doc.children, isEmptyTextblock)
  return kind === 'copyright' ? [...top, ...leading(doc.children.toReversed(), isEmptyTextblock)] : top
}

/** The blocks that are not gone. Of the empty lines above and below what is, one stays, or the page would have a hole. */
export function closedUp(blocks: readonly Node[], isGone: (block: Node) => boolean): Node[] {
  const kept: Node[] = []
  let gap = false
  for (const block of blocks) {
    const above = kept.at(-1)
    if (isGone(block)) gap = true
    else if (!gap || !isEmptyTextblock(block) || !above || !isEmptyTextblock(above)) {
      kept.push(block)
      gap = false
    }
  }
  return kept
}

export function beforeWriteLines(parent: Node): Node[] {
  if (parent.isTextblock) return []
  return parent.children.flatMap((block, index) => [
    ...(is(parent.maybeChild(index + 1), 'writeLine') ? [block] : []),
    ...beforeWriteLines(block),
  ])
}

/** The class of each line of a title page that has a part to play. Without `values` every field counts as filled in. */
export function titlePageRoles(doc: Node, kind: PageKind, values?: BookValues): Map<Node, string> {
  const roles = new Map<Node, string>()
  if (kind !== 'title') return roles
  const [title, ...others] = doc.children.filter(
    (block) =>
      block.isTextblock && !isPrivate(block) && !isEmptyTextblock(block) && !(values && fieldsAllEmpty(block, values)),
  )
  if (title) roles.set(title, CLASS.bookTitle)
  for (const line of others) {
    const holds = (...names: BookField[]) => line.children.some((child) => isField(child, ...names))
    if (holds('subtitle')) roles.set(line, CLASS.bookSubtitle)
    else if (holds('author')) roles.set(line, CLASS.bookAuthor)
    else if (holds('publisher', 'publisherMark')) roles.set(line, CLASS.bookPublisher)
  }
  return roles
}
