// Where pasted and dropped lines go among those of the page.

import { Fragment, type Node, type NodeType, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { cutNodes } from './model/cutNodes'

/** Where words stand already, one pasted line brings only its own. An empty line takes on the format of the first. */
export function fitIntoLine(slice: Slice, { $from, $to }: Selection): Slice {
  const hasWords = $from.parentOffset > 0 || $to.parentOffset < $to.parent.content.size
  // ProseMirror would turn the whole paragraph into a heading or a note, when that is where the words come from.
  const words = hasWords && wordsOfLine(slice)
  if (words) return new Slice(words, 0, 0)
  const { firstChild, lastChild } = slice.content
  if ($from.parent.type.name !== 'paragraph' || $from.parent.childCount > 0) return slice
  // The empty line stays below a table, or the next words would go into the paragraph after it. A cell is filled.
  if (lastChild?.type.name === 'table' && !$from.node(-1).type.spec.tableRole)
    return new Slice(slice.content.addToEnd($from.parent.type.create()), slice.openStart, 1)
  return firstChild && isOwnLine(firstChild) ? new Slice(slice.content, 0, slice.openEnd) : slice
}

/** Items of a classic list and centred lines, which share their format with no other words. */
const isOwnLine = ({ attrs }: Node) => Boolean(attrs.marker || attrs.textAlign)

/** Undefined unless the slice is one open text block, whatever it stands in. */
function wordsOfLine({ content, openStart, openEnd }: Slice): Fragment | undefined {
  let inner = content
  for (let depth = Math.min(openStart, openEnd); depth > 0 && inner.childCount === 1; depth--)
    inner = inner.child(0).content
  return inner.firstChild?.isInline ? inner : undefined
}

/**
 * Puts there what ProseMirror would not put on lines of its own, and tells whether it has. `taken` is what goes from the
 * page for it.
 */
export function putOnOwnLines(view: EditorView, $target: ResolvedPos, slice: Slice, taken: Selection | null): boolean {
  return putBesideNote(view, $target, slice, taken) || putAbove(view, $target, slice, taken)
}

/** More than words would cut a note or code block in two, and its second half might be printed. */
function putBesideNote(
  { state, dispatch }: EditorView,
  $target: ResolvedPos,
  { content, openStart }: Slice,
  taken: Selection | null,
): boolean {
  // A note that comes whole is more than its words, which would be printed as code.
  const isLine = openStart > 0 && content.childCount === 1 && content.child(0).isTextblock
  const line = isLine ? content.child(0).content : content
  const isWords = line.content.every((node) => node.isText)
  if (!$target.parent.type.spec.code || isWords) return false
  const { tr } = state
  taken?.replace(tr)
  const beside = tr.mapping.map($target.parentOffset === 0 ? $target.before() : $target.after())
  const opened = new Slice(content, cutNodes(content, 'firstChild'), cutNodes(content, 'lastChild'))
  dispatch(tr.replace(beside, beside, opened))
  return true
}

/** Only the plain text says that the end of the last line was copied too, as word processors and browsers do. */
export function withLineEnd(slice: Slice, { parent }: ResolvedPos, data: DataTransfer | null): Slice {
  const { firstChild, lastChild } = slice.content
  if (parent.type.spec.code || !data?.getData('text/plain').endsWith('\n')) return slice
  if (firstChild?.isInline)
    return new Slice(Fragment.from(firstChild.type.schema.node('paragraph', null, slice.content)), 1, 0)
  // Plain text ends in an empty line then.
  return lastChild?.childCount ? new Slice(slice.content, slice.openStart, 0) : slice
}

/**
 * Whole lines go above the block at whose start they are put. ProseMirror would put them into it: a paragraph that is cut
 * and pasted back above a heading would become part of that, and one below a pasted list its last item. So do several
 * lines that were selected without the end of the last one, except above a paragraph, which goes on with its words.
 */
function putAbove(
  { state, dispatch }: EditorView,
  $target: ResolvedPos,
  { content, openStart, openEnd }: Slice,
  taken: Selection | null,
): boolean {
  const { parent, parentOffset, pos } = $target
  if (openStart === 0 || parentOffset > 0 || !parent.isTextblock || parent.childCount === 0) return false
  if (taken && pos >= taken.from && pos <= taken.to) return false
  let { depth } = $target
  while (depth > 1 && $target.index(depth - 1) === 0 && !$target.node(depth - 1).type.spec.isolating) depth--
  const last = content.lastChild
  const isJoined = $target.node(depth).type.name === 'paragraph' && last?.type.name === 'paragraph' && !isOwnLine(last)
  if (openEnd > 0 && (isJoined || (last?.isTextblock && content.childCount === 1))) return false
  const index = $target.index(depth - 1)
  const fits = $target.node(depth - 1).canReplace(index, index, content)
  const lines = fits ? content : asItems(content, $target.node(depth).type)
  if (!lines) return false
  const { tr } = state
  taken?.replace(tr)
  const above = tr.mapping.map($target.before(depth))
  tr.insert(above, lines)
  dispatch(tr.setSelection(Selection.near(tr.doc.resolve(above + lines.size))).scrollIntoView())
  return true
}

/** Within a list each line is an item of its own. In the item below, it would take that one's bullet. */
function asItems({ content }: Fragment, item: NodeType): Fragment | undefined {
  if (!content.every((line) => item.validContent(Fragment.from(line)))) return undefined
  return Fragment.from(content.map((line) => item.create(null, line)))
}
