// Classes that follow from what a block holds and where it stands. The book's stylesheets address them, on screen as in
// print and in the e-book. A workbook has no markup of its own: its boxes, labels and check lists are told from how they
// are typed.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { PluginKey } from '@tiptap/pm/state'
import { Decoration } from '@tiptap/pm/view'
import type { BookValues } from '../../../shared/book/details/fieldValues'
import { CLASS, classes, depthClass, frontClass } from '../../../shared/book/markup'
import { isInContents, type PageKind } from '../../../shared/book/pages/pages'
import { classicListDepth } from '../../../shared/book/text/classicLines'
import { emptyEdgeBlocks, is, isField, isPictureLine, isPrivate, titlePageRoles } from '../model/nodeQueries'
import { type BlockMarks, blockMarksPlugin } from './blockMarks'
import { storeSetting } from './settingPlugin'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    blockClasses: {
      /** Null for a page that is not in the book. */
      setBookPage(page: BookPage | null): ReturnType
    }
  }
}

/** What the look of a page's blocks depends on besides the blocks. */
export interface BookPage {
  kind: PageKind
  spaced?: boolean
}

const ANY_PAGE: BookPage = { kind: 'chapter' }
/** The lines of a classic page without and with a tab. */
const TABBED: string[] = [CLASS.noIndent, CLASS.typedIndent]

const MAX_LABEL = 90
const CHECK_BOX = /^[□☐☑✓]\s/
const CAPS_LABEL = /^[\p{Lu}\p{Nd}✏][\p{Lu}\p{Nd}\s.,:;'’“”"/&!?()✏—–-]{2,}$/u
const CAPS_LEAD = /^(✏\s*)?\p{Lu}[\p{Lu}\p{Nd}\s'’/&-]{2,}[:.—–-]\s/u

const isBoldText = (node: Node) => node.isText && node.marks.some((mark) => mark.type.name === 'bold')

/** The classes that the workbook look styles on this block; the empty text for none. */
export function workbookClass(node: Node): string {
  switch (node.type.name) {
    case 'listItem':
      return CHECK_BOX.test(node.textContent) ? CLASS.check : ''
    case 'blockquote':
      return calloutClass(boldLead(node.child(0)))
    case 'paragraph':
      if (node.childCount === 0 || node.content.size > MAX_LABEL || !node.children.every(isBoldText)) return ''
      return CAPS_LABEL.test(node.textContent.trim()) ? CLASS.labelCaps : CLASS.label
    default:
      return ''
  }
}

function boldLead(block: Node): string {
  let lead = ''
  for (const piece of block.children) {
    if (!isBoldText(piece)) break
    lead += piece.text
  }
  return lead.trim()
}

function calloutClass(lead: string): string {
  if (CAPS_LABEL.test(lead)) {
    return `${CLASS.callout} ${lead.startsWith('DEFINITION') ? CLASS.calloutDefinition : CLASS.calloutNote}`
  }
  return CAPS_LEAD.test(lead) ? `${CLASS.callout} ${CLASS.calloutLead}` : ''
}

/** The classes of the section that a page of this kind is in the book. */
export function sectionClass(kind: PageKind): string | undefined {
  if (isInContents(kind)) return classes(CLASS.chapter, CLASS.bodyPage, kind === 'part' && CLASS.partPage)
  return kind === 'plain'
    ? classes(CLASS.chapter, CLASS.plainPage)
    : classes(CLASS.chapter, CLASS.frontMatter, frontClass(kind))
}

/** A classic page's paragraph is indented by them. */
export function leadingTabs({ firstChild }: Node): number {
  return /^\t*/.exec(firstChild?.text ?? '')?.[0].length ?? 0
}

/** How a paragraph begins its lines. */
function lineClass(block: Node): string | undefined {
  const { hanging, marker } = block.attrs
  if (marker) return classes(CLASS.listItem, depthClass(classicListDepth(marker)))
  if (hanging) return CLASS.entry
  if (isPictureLine(block)) {
    const { alone, size } = block.child(0).attrs
    return classes(CLASS.picture, alone && CLASS.alone, size === 'page' && CLASS.fillsPage)
  }
  if (block.childCount === 1 && isField(block.child(0), 'contents')) return CLASS.contentsLine
  if (!is(block, 'paragraph')) return undefined
  if (block.type.schema.nodes.classicTable) return leadingTabs(block) ? CLASS.typedIndent : CLASS.noIndent
  // A break at its end only leaves a line empty.
  return block.children.slice(0, -1).some((child) => is(child, 'hardBreak')) ? CLASS.verse : undefined
}

/**
 * Tells each block's classes, and the position at which it starts, of the page's blocks between two positions. A title
 * page's fields that have no value count as lines of it, unless the book's values are given.
 */
export function eachBlockClass(
  doc: Node,
  { kind, spaced }: BookPage,
  tell: (block: Node, classes: string, start: number) => void,
  { values, from = 0, to = doc.content.size }: { values?: BookValues; from?: number; to?: number } = {},
): void {
  const titleLines = titlePageRoles(doc, kind, values)
  function visit(parent: Node, contentStart: number, inTable: boolean): void {
    parent.forEach((block, offset, index) => {
      const start = contentStart + offset
      if (start >= to || start + block.nodeSize <= from || isPrivate(block)) return
      // A table's cell is no place for a label, and the words that a callout opens with have a look of their own.
      const noLabel = inTable || (index === 0 && is(parent, 'blockquote') && workbookClass(parent) !== '')
      const own = classes(lineClass(block), !noLabel && workbookClass(block))
      const isRunningText =
        is(block, 'paragraph') &&
        block.childCount > 0 &&
        !block.attrs.role &&
        !titleLines.has(block) &&
        (!own || own === CLASS.verse || TABBED.includes(own))
      tell(block, classes(own, spaced && isRunningText && CLASS.spaced, titleLines.get(block)) ?? '', start)
      if (!block.isTextblock) visit(block, start + 1, inTable || is(block, 'table'))
    })
  }
  visit(doc, 0, false)
}

/** Whether the base style sets a paragraph after this block flush. Printed, a note between them is not there. */
function isFollowedFlush(block: Node): boolean {
  const { textAlign, role } = block.attrs
  return (
    is(block, 'heading', 'horizontalRule') ||
    isPictureLine(block) ||
    ['center', 'right'].includes(textAlign) ||
    role === 'chapter_subtitle'
  )
}

function followsUnprinted(doc: Node, start: number): boolean {
  const $start = doc.resolve(start)
  if (!$start.nodeBefore || !isPrivate($start.nodeBefore)) return false
  const printed = $start.parent.children.slice(0, $start.index()).findLast((block) => !isPrivate(block))
  return !!printed && isFollowedFlush(printed)
}

function classDecorations(doc: Node, page: BookPage, from: number, to: number): Decoration[] {
  const marks: Decoration[] = []
  eachBlockClass(
    doc,
    page,
    (block, own, start) => {
      // Here the tabs themselves are the indent, and no other line of a classic page has one. A mark on each of its
      // paragraphs would be felt at every key.
      const [line = '', ...others] = own.split(' ')
      const names = classes(
        !TABBED.includes(line) && line,
        ...others,
        is(block, 'paragraph') && followsUnprinted(doc, start) && CLASS.noIndent,
      )
      if (names) marks.push(Decoration.node(start, start + block.nodeSize, { class: names }))
      for (let tab = 1; line === CLASS.typedIndent && tab <= leadingTabs(block); tab++)
        marks.push(Decoration.inline(start + tab, start + tab + 1, { class: CLASS.typedTab }))
    },
    { from, to },
  )
  return marks
}

/** Print leaves these lines out. Here the caret needs them, so they stand in the margins and move no other line. */
function edgeDecorations(doc: Node, { kind }: BookPage): Decoration[] {
  const edges = new Set(emptyEdgeBlocks(doc, kind).filter((block) => !isPrivate(block)))
  if (edges.size === 0) return []
  const blocks = doc.children.filter((block) => !isPrivate(block))
  const above = blocks.findIndex((block) => !edges.has(block))
  if (above < 0) return []
  const below = edges.size - above
  const marks: Decoration[] = []
  doc.forEach((block, start) => {
    if (!edges.has(block)) return
    const top = block === blocks[0] ? -above : 0
    const bottom = below > 0 && block === blocks.at(-1) ? -below : 0
    marks.push(Decoration.node(start, start + block.nodeSize, { style: `margin-block: ${top}lh ${bottom}lh` }))
  })
  return marks
}

/**
 * Any edit may change all its lines: those of a title page have their parts by their order, and empty ones at the edges
 * take no room.
 */
function isFrontPage(page: BookPage | null): boolean {
  return page !== null && !isInContents(page.kind) && page.kind !== 'plain'
}

const key = new PluginKey<BlockMarks<BookPage | null>>('blockClasses')

export const blockClasses = Extension.create({
  name: 'blockClasses',
  addCommands: () => ({ setBookPage: storeSetting(key) }),
  addProseMirrorPlugins: () => [
    blockMarksPlugin<BookPage | null>(key, null, {
      decorate(doc, page, from, to) {
        const shown = page ?? ANY_PAGE
        return [...classDecorations(doc, shown, from, to), ...edgeDecorations(doc, shown)]
      },
      changesAll: ({ docChanged }, page, before) =>
        page?.spaced !== before?.spaced ||
        ((isFrontPage(page) || isFrontPage(before)) && (docChanged || page !== before)),
      props: {
        attributes(state): Record<string, string> {
          const page = key.getState(state)?.setting
          return { class: (page && sectionClass(page.kind)) ?? '' }
        },
      },
    }),
  ],
})
