// The paragraphs that accepting a suggestion puts on the page.

import { type Attrs, Fragment, type Node, type ResolvedPos, type Schema } from '@tiptap/pm/model'
import { canSplit, type Transform } from '@tiptap/pm/transform'
import { nextListMarker } from '../../../../shared/book/text/classicLines'
import { readsAsSceneBreak } from '../../../../shared/book/text/ornaments'
import { squeeze } from '../../../../shared/values'
import { leadingTabs } from '../../look/blockClasses'
import { is } from '../../model/nodeQueries'

/** A paragraph that is added beside one of these has the same role. The other roles are for one line. */
const RUNNING_ROLES = ['epigraph', 'dedication', 'copyright']

const CELLS = ['tableCell', 'tableHeader']

export interface NewParagraph {
  content: Node[]
  /** In the line that had these words elsewhere, and whose style it keeps. */
  $was?: ResolvedPos
  /** It is put beside a list or quotation, not into it: there it was suggested, or its words come from outside one, or it has none. */
  isOutside: boolean
}

function startsListItem($pos: ResolvedPos): boolean {
  return is($pos.node(-1), 'listItem') && $pos.index(-1) === 0
}

function attrsOfNext({ attrs }: Node): Attrs {
  return { ...attrs, foreign: null, adjoins: false, marker: attrs.marker && nextListMarker(attrs.marker) }
}

export function splitBlock(tr: Transform, position: number): void {
  const $at = tr.doc.resolve(position)
  const next = { type: $at.parent.type, attrs: attrsOfNext($at.parent) }
  const depth = startsListItem($at) && canSplit(tr.doc, position, 2) ? 2 : 1
  tr.split(position, depth, depth === 2 ? [null, next] : [next])
  tr.insert(position + 2 * depth, typedIndent($at.parent))
}

function typedIndent(block: Node): Node[] {
  const tabs = '\t'.repeat(leadingTabs(block))
  return tabs ? [block.type.schema.text(tabs)] : []
}

/** With the style, and in the list or quotation, that it had elsewhere. Of new ones, only a scene break has a style. */
function asItWas({ content, $was }: NewParagraph, schema: Schema): Node {
  const plain = schema.node('paragraph', null, content)
  if (!$was && readsAsSceneBreak(plain.textContent)) return schema.node('paragraph', { textAlign: 'center' }, content)
  if (!$was || is($was.node(1), 'table')) return plain
  const { parent } = $was
  // The words that came lack its line ends.
  if (parent.type.spec.code) return squeeze(parent.textContent) === squeeze(plain.textContent) ? parent : plain
  const attrs = { ...attrsOfNext(parent), marker: parent.attrs.marker }
  let block = parent.type.create(attrs, [...typedIndent(parent), ...content])
  for (let depth = $was.depth - 1; depth > 0; depth--) block = $was.node(depth).copy(Fragment.from(block))
  return block
}

/** Puts the lines of one list or quotation together again. */
function withJoinedHolders(blocks: Node[]): Node[] {
  const joined: Node[] = []
  for (const block of blocks) {
    const last = joined.at(-1)
    if (last?.type !== block.type || block.isTextblock) joined.push(block)
    else joined.splice(-1, 1, last.copy(last.content.append(block.content)))
  }
  return joined
}

/**
 * New paragraphs are like their neighbour, but never headings, nor centred unless they are scene breaks, and those that
 * come from elsewhere are as they were. In a list each is an item, unless it comes from outside one: a chapter that is
 * joined to one that ends with a list follows that.
 */
export function addParagraphs(
  tr: Transform,
  $beside: ResolvedPos,
  side: 'before' | 'after',
  added: NewParagraph[],
): void {
  const { schema } = tr.doc.type
  const holderEnd = side === 'after' ? endOfHolder($beside) : undefined
  const outside = holderEnd === undefined ? -1 : added.findIndex(({ isOutside }) => isOutside)
  const [beside, behind] = outside < 0 ? [added, []] : [added.slice(0, outside), added.slice(outside)]
  if (holderEnd !== undefined && behind.length > 0) {
    const blocks = behind.map((paragraph) => asItWas(paragraph, schema))
    tr.insert(afterNotes(tr.doc, holderEnd), withJoinedHolders(blocks))
  }
  let model = is($beside.parent, 'paragraph') ? $beside.parent : schema.node('paragraph')
  const isFree = $beside.depth === 1 && !holderOf($beside)
  const paragraphs = beside.map((paragraph) => {
    const styled = asItWas(paragraph, schema)
    if (isFree && (paragraph.$was || styled.attrs.textAlign)) return styled
    const { textAlign, role, marker } = model.attrs
    const attrs = {
      ...attrsOfNext(model),
      textAlign: textAlign === 'center' ? null : textAlign,
      role: RUNNING_ROLES.includes(role) ? role : null,
      ...(side === 'before' && { marker }),
    }
    model = schema.node('paragraph', attrs, [...typedIndent(model), ...paragraph.content])
    return model
  })
  const item = $beside.node(-1)
  // An item with a list of its own is followed by that list, so there the paragraphs go inside it.
  const asItems = startsListItem($beside) && (side === 'before' || item.children.slice(1).every((b) => is(b, 'note')))
  const blocks = asItems
    ? paragraphs.map((paragraph) => item.type.create(item.attrs, paragraph))
    : withJoinedHolders(paragraphs)
  const position = $beside[side](asItems ? -1 : undefined)
  tr.insert(side === 'after' ? afterNotes(tr.doc, position) : position, blocks)
}

/**
 * What it is in, if that is a list, a quotation or a table's cell. A classic page's list is only a run of paragraphs that have
 * markers.
 */
export function holderOf($pos: ResolvedPos): string | undefined {
  if ($pos.parent.attrs.marker) return 'listItem'
  return is($pos.node(-1), 'listItem', 'blockquote', ...CELLS) ? $pos.node(-1).type.name : undefined
}

const HOLDERS = ['listItem', 'bulletList', 'orderedList', 'blockquote', ...CELLS, 'tableRow', 'table']

/** Where the list, quotation or table ends of which this is the last line. */
function endOfHolder($pos: ResolvedPos): number | undefined {
  const isLine = (node: Node | null) => !!node?.attrs.marker
  if (isLine($pos.parent)) return isLine($pos.doc.resolve($pos.after()).nodeAfter) ? undefined : $pos.after()
  let end: number | undefined
  for (let depth = $pos.depth - 1; is($pos.node(depth), ...HOLDERS); depth--) {
    if ($pos.indexAfter(depth) < $pos.node(depth).childCount) return undefined
    end = $pos.after(depth)
  }
  return end
}

/** A Note stays with the paragraph that it is about. */
function afterNotes(doc: Node, position: number): number {
  const next = doc.resolve(position).nodeAfter
  return next && is(next, 'note') ? afterNotes(doc, position + next.nodeSize) : position
}
