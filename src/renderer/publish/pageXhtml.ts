// A page's document as the XHTML inside its section: the editor's own rendering, with the book's rules laid over it.

import { Fragment, type Node } from '@tiptap/pm/model'
import { CLASS, classes, depthClass } from '../../shared/book/markup'
import { readsAsChapter } from '../../shared/book/pages/pages'
import { classicListDepth, classicListLabel } from '../../shared/book/text/classicLines'
import { chapterHeadLabel, chapterLabel } from '../../shared/bookStyle/chapterNumbers'
import { escapeHtml } from '../../shared/escapeHtml'
import { domSpecHtml, type HtmlOptions, inlineHtml, nodeHtml } from '../editor/formats/nodeHtml'
import { dropCapLead, dropCapParagraph, openingText } from '../editor/look/dropCap'
import { foreignBlockDirection } from '../editor/look/foreignBlocks'
import { firstTitleHeading } from '../editor/model/firstTitleHeading'
import {
  closedUp,
  emptyEdgeBlocks,
  fieldsAllEmpty,
  is,
  isEmptyTextblock,
  isField,
  isPictureLine,
  isPrivate,
  leadingPageBreaks,
} from '../editor/model/nodeQueries'
import { hasScheme } from '../editor/pictureAddresses'
import { atomXhtml } from './atomXhtml'
import { bookAttributes, type Opening } from './bookAttributes'
import { element } from './element'
import type { IncludedPage } from './includedPages'
import type { BookContext } from './packageOptions'

export function pageXhtml(page: IncludedPage, book: BookContext): string {
  const { doc, number } = page
  const { style } = book
  const isUnfilled = (node: Node) => is(node, 'paragraph') && fieldsAllEmpty(node, book.values)
  const shown = new Set(closedUp(doc.children, isUnfilled))
  const edges = [...leadingPageBreaks(doc), ...emptyEdgeBlocks(doc, page.kind)]
  const leftOut = new Set([...edges, ...doc.children.filter((block) => !shown.has(block))])
  const opening: Opening = {
    titleHeading: number ? firstTitleHeading(doc) : undefined,
    dropCapParagraph: style.dropCap && readsAsChapter(page.kind) ? dropCapParagraph(doc, book.direction) : undefined,
  }
  const largeLetter = opening.dropCapParagraph && openingText(opening.dropCapParagraph)

  const options: HtmlOptions = {
    xhtml: true,
    dropTags: ['colgroup'],
    emptyTextblock: '&#160;',
    attrs: bookAttributes(page, opening, book),
    text(text, parent, index) {
      if (index > 0 || !is(parent, 'paragraph')) return text
      if (parent === opening.dropCapParagraph) return text.trimStart()
      return book.format === 'classic' ? text.replace(/^\t+/, '') : text
    },

    skip(node) {
      if (is(node, 'image') && hasScheme(node.attrs.src ?? '')) {
        const { src } = node.attrs
        book.warn(
          `“${page.shownName}”: a picture from the internet was left out (${src}). Insert it from a file instead.`,
        )
        return true
      }
      if (is(node, 'note')) return !book.includeNotes
      return isPrivate(node) || leftOut.has(node) || isUnfilled(node)
    },

    render(node, parent) {
      if (node.text) {
        // In print the paragraph's class is enough.
        return book.target === 'ebook' && node === largeLetter ? withDropCap(node.text) : undefined
      }
      if (number && node === opening.titleHeading) return numberedHeading(node, number, book, options)
      if (node.children.some((child) => isField(child, 'contents'))) return aroundContents(node, book, options)
      if (node.attrs.marker) return classicListLine(node, options)
      if (is(node, 'image') && opensLongerLine(node, parent)) return element('wbr', {}) + nodeHtml(node, options)
      return leftToRight(node, book, options) ?? atomXhtml(node, book)
    },
  }

  const content = inlineHtml(doc, options)
  if (!number || opening.titleHeading) return content
  const onlyNumber = classes(CLASS.chapterTitle, CLASS.chapterNumberOnly)
  return element('h1', { class: onlyNumber }, chapterLabel(number, style)) + content
}

function withDropCap(text: string): string {
  const { space = '', lead = '' } = dropCapLead(text) ?? {}
  return (
    element('span', { class: CLASS.dropCap }, escapeHtml(lead)) + escapeHtml(text.slice(space.length + lead.length))
  )
}

/**
 * Whether this picture begins a paragraph that goes on after it. With its indent, a wide one would stick out at the other
 * side, as a line can't end before what it begins with. On screen ProseMirror's separator lets it.
 */
function opensLongerLine(picture: Node, parent: Node): boolean {
  const first = parent.children.find((child) => !isPrivate(child))
  return is(parent, 'paragraph') && !isPictureLine(parent) && first === picture
}

/** The block's own element, with `lead` before its words. */
function withLead(lead: string, block: Node, options: HtmlOptions, attrs = options.attrs): string {
  return domSpecHtml(block.type.spec.toDOM?.(block), lead + inlineHtml(block, options), block, { ...options, attrs })
}

/** A left-to-right block of a right-to-left book. Undefined for any other. */
function leftToRight(block: Node, { direction }: BookContext, options: HtmlOptions): string | undefined {
  if (foreignBlockDirection(block, direction) !== 'ltr') return undefined
  const words = element('span', { dir: 'ltr' }, inlineHtml(block, options))
  return domSpecHtml(block.type.spec.toDOM?.(block), words, block, options)
}

function numberedHeading(heading: Node, number: number, book: BookContext, options: HtmlOptions): string {
  const { style } = book
  const label = (tag: string) => element(tag, { class: CLASS.chapterNumber }, chapterHeadLabel(number, style))
  if (style.chapterNumberPlace === 'inline') return withLead(`${label('span')} `, heading, options)
  return label('p') + (leftToRight(heading, book, options) ?? nodeHtml(heading, options))
}

function classicListLine(line: Node, options: HtmlOptions): string {
  const { marker } = line.attrs
  const label = element('span', { class: CLASS.marker }, escapeHtml(classicListLabel(marker)))
  return withLead(`${label} `, line, options, (...given) => ({
    ...options.attrs?.(...given),
    class: classes(CLASS.listItem, depthClass(classicListDepth(marker))),
  }))
}

/** A list cannot stand inside a paragraph, so the words before and after the contents become lines of their own. */
function aroundContents(block: Node, { contentsList }: BookContext, options: HtmlOptions): string {
  const stretches: Node[][] = [[]]
  for (const child of block.children) {
    if (isField(child, 'contents')) stretches.push([])
    else stretches.at(-1)?.push(child)
  }
  const lines = stretches.map((children) => block.copy(Fragment.from(children)))
  return lines.map((line) => (isEmptyTextblock(line) ? '' : nodeHtml(line, options))).join(contentsList)
}
