// What other programs put on the clipboard, made fit for a page.

import { Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, type NodeType, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { type NodeSelection, Plugin, Selection } from '@tiptap/pm/state'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import { oneOf } from '../../shared/values'
import { tidyForeignHtml } from './foreignHtml'
import { cutNodes } from './model/cutNodes'

const PICTURES_LEFT_OUT = 'Pictures can’t be pasted. Save each one as a file, then add it with Insert > Picture…'
const NOT_BY_DROPPING = 'A picture can’t be dropped onto the page. Add it with Insert > Picture…'

interface PastingOptions {
  onNotice?(text: string): void
}

interface PastingStorage {
  /** The last paste or drop. */
  wasPlainText: boolean
}

declare module '@tiptap/core' {
  interface Storage {
    pasting: PastingStorage
  }
}

export const pasting = Extension.create<PastingOptions, PastingStorage>({
  name: 'pasting',
  addStorage: () => ({ wasPlainText: false }),
  addProseMirrorPlugins() {
    const { storage, options } = this
    let isForeign = false
    const tidy = (root: DocumentFragment) => tidyForeignHtml(root) > 0 && options.onNotice?.(PICTURES_LEFT_OUT)
    const props: EditorProps = {
      // Word processors end lines and pages with these. A null would make other programs take the file for binary.
      transformPastedText: (text) => text.replace(/[\v\f\u2028\u2029]/g, '\n').replaceAll('\0', ''),
      transformPastedHTML(html) {
        isForeign = !html.includes('data-pm-slice')
        return isForeign ? changeHtml(html, tidy) : html
      },
      // The source's look is taken off the nodes, for the HTML has many ways to say the same.
      transformPasted(pasted, view, isPlainText) {
        const slice = isForeign ? changeSlice(pasted, withoutSourceLook) : pasted
        // Text that is dragged within the page comes here without passing through HTML.
        isForeign = false
        storage.wasPlainText = isPlainText
        const marked = changeSlice(slice, (node) => node.mark(node.marks.filter(doesSomething)))
        return fitIntoLine(marked, view.state.selection)
      },
      handlePaste(view, { clipboardData }, slice) {
        const isPicture = isPictureFile(slice, clipboardData)
        if (isPicture) options.onNotice?.(PICTURES_LEFT_OUT)
        const { selection } = view.state
        if (isPicture || putBesideNote(view, selection.$from, slice, selection)) return true
        return (
          selection.empty && putAbove(view, selection.$from, withLineEnd(slice, selection.$from, clipboardData), null)
        )
      },
      handleDrop(view, { clientX, clientY, dataTransfer }, slice, moved) {
        if (isPictureFile(slice, dataTransfer)) {
          options.onNotice?.(NOT_BY_DROPPING)
          return true
        }
        const pointer = view.posAtCoords({ left: clientX, top: clientY })
        // ProseMirror's types leave out the object that is dragged, which need not be selected.
        const { node } = (view.dragging ?? {}) as { node?: NodeSelection }
        const taken = moved ? (node ?? view.state.selection) : null
        if (!pointer) return false
        const $target = view.state.doc.resolve(pointer.pos)
        return putBesideNote(view, $target, slice, taken) || putAbove(view, $target, slice, taken)
      },
    }
    return [new Plugin({ props })]
  },
})

function isPictureFile(slice: Slice, data: DataTransfer | null): boolean {
  return slice.size === 0 && data?.files[0]?.type.startsWith('image/') === true
}

/** Where words stand already, one pasted line brings only its own. An empty line takes on the format of the first. */
function fitIntoLine(slice: Slice, { $from, $to }: Selection): Slice {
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
 * More than words would cut a note or code block in two, and its second half might be printed. `taken` is what goes from
 * the page for it.
 */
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
function withLineEnd(slice: Slice, { parent }: ResolvedPos, data: DataTransfer | null): Slice {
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

export function changeHtml(html: string, change: (root: DocumentFragment) => void): string {
  // Nothing in a template runs or is fetched.
  const template = Object.assign(document.createElement('template'), { innerHTML: html })
  change(template.content)
  return template.innerHTML
}

export function changeSlice({ content, openStart, openEnd }: Slice, change: (node: Node) => Node | Node[]): Slice {
  const changed = (nodes: Fragment): Fragment =>
    Fragment.from(nodes.content.flatMap((node) => change(node.isLeaf ? node : node.copy(changed(node.content)))))
  return new Slice(changed(content), openStart, openEnd)
}

/** Type and spacing come from the book's style. Set by hand on every pasted paragraph, they would override it. */
function withoutSourceLook(node: Node): Node {
  // The others are how a program sets all its text, not the writer's choice.
  const chosen = (align: unknown) => oneOf(['center', 'right'], align) ?? null
  const textAlign = chosen(node.attrs.textAlign)
  if (node.isTextblock) {
    const content = node.type.name === 'heading' ? withoutHeadingBold(node.content) : node.content
    return node.type.create({ ...node.attrs, textAlign, lineHeight: null }, content)
  }
  if (node.attrs.align) return node.type.create({ ...node.attrs, align: chosen(node.attrs.align) }, node.content)
  const plain = (mark: Mark) =>
    mark.type.name === 'textStyle' ? mark.type.create({ ...mark.attrs, fontFamily: null, fontSize: null }) : mark
  return node.mark(node.marks.map(plain))
}

/** A heading that is bold from end to end is so by its style. */
function withoutHeadingBold(content: Fragment): Fragment {
  const isBold = (node: Node) => node.marks.some(({ type }) => type.name === 'bold')
  if (!content.content.every((node) => isBold(node) || node.text?.trim() === '')) return content
  return Fragment.from(content.content.map((node) => node.mark(node.marks.filter(({ type }) => type.name !== 'bold'))))
}

/** Any span with a style is read as a text style, and would stand in the file as a bare tag. */
function doesSomething({ type, attrs }: Mark): boolean {
  return type.name !== 'textStyle' || Object.values(attrs).some(Boolean)
}
