// The styles that a suggestion can give its paragraph.

import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { findWrapping, liftTarget, type Transform } from '@tiptap/pm/transform'
import { PARAGRAPH_ROLE_LABELS } from '../../../../shared/book/text/paragraphRoles'
import { is } from '../../model/nodeQueries'

export const PARAGRAPH_STYLE_LABELS: Record<string, string> = {
  chapter_title: 'Chapter title',
  heading: 'Section heading',
  subheading: 'Subheading',
  body: 'Body text',
  centered: 'Centered',
  quote: 'Quotation',
  ...PARAGRAPH_ROLE_LABELS,
}

/**
 * A style in this table is a heading, and the others leave the level alone.
 */
const HEADING_STYLE_LEVELS: Record<string, number> = { chapter_title: 1, heading: 2, subheading: 3 }

function isQuoted($pos: ResolvedPos): boolean {
  // The depths run from 0 to one less than that of the block itself, so a quotation counts however
  // far out it is.
  return Array.from({ length: $pos.depth }, (_, depth) => $pos.node(depth)).some((node) => is(node, 'blockquote'))
}

export function hasParagraphStyle(doc: Node, position: number, style: string): boolean {
  const $pos = doc.resolve(position)
  const { level, textAlign, role } = $pos.parent.attrs
  if (style in HEADING_STYLE_LEVELS) return level === HEADING_STYLE_LEVELS[style]
  if (style === 'centered') return textAlign === 'center'
  if (style === 'quote') return isQuoted($pos)
  // A name that none of the cases above took is compared as a role.
  if (style !== 'body') return role === style
  return is($pos.parent, 'paragraph') && !isQuoted($pos) && !role && !['center', 'right'].includes(textAlign)
}

/**
 * `position` is one in `tr.doc` as it is now, after any steps already in `tr`. Outside a textblock
 * nothing happens.
 */
export function applyParagraphStyle(tr: Transform, position: number, style: string): void {
  const $pos = tr.doc.resolve(position)
  const { heading, paragraph, blockquote } = tr.doc.type.schema.nodes
  const { attrs } = $pos.parent
  const range = $pos.blockRange()
  if (!$pos.parent.isTextblock || !range || !heading || !paragraph || !blockquote) return
  if (style in HEADING_STYLE_LEVELS) {
    tr.removeMark($pos.start(), $pos.end(), tr.doc.type.schema.marks.bold)
    tr.setBlockType(position, position, heading, { ...attrs, level: HEADING_STYLE_LEVELS[style] })
  } else if (style === 'centered') {
    // With null for the type the block keeps its own, so a centred heading stays a heading.
    tr.setNodeMarkup($pos.before(), null, { ...attrs, textAlign: 'center' })
  } else if (style === 'quote') {
    // A paragraph that is already quoted gets no second quotation around it.
    const wrapping = isQuoted($pos) ? null : findWrapping(range, blockquote)
    if (wrapping) tr.wrap(range, wrapping)
  } else if (style === 'body') {
    const firstStep = tr.steps.length
    tr.setBlockType(position, position, paragraph, { ...attrs, textAlign: null, role: null })
    // Only the steps added here may move the position: mapping it through earlier ones too would
    // shift it twice.
    const now = tr.doc.resolve(tr.mapping.slice(firstStep).map(position)).blockRange()
    // `$pos` still belongs to the document before these steps, and changing the block's type
    // leaves what is around it as it was.
    const target = now && isQuoted($pos) ? liftTarget(now) : null
    if (now && target !== null) tr.lift(now, target)
  } else {
    tr.setBlockType(position, position, paragraph, { ...attrs, role: style })
  }
}
