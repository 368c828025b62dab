// The editor's attributes as the book has them. The classes are those that the book's stylesheets address.

import { type Attrs, type Mark, Node } from '@tiptap/pm/model'
import { ATTRIBUTE, CLASS, classes, PROPERTY, sizeClass } from '../../shared/book/markup'
import { bookPath } from '../../shared/book/pictures/bookPath'
import { isSceneBreak } from '../../shared/reviews/text/lines'
import { eachBlockClass, leadingTabs } from '../editor/look/blockClasses'
import { dropCapClass } from '../editor/look/dropCap'
import { foreignBlockDirection } from '../editor/look/foreignBlocks'
import { beforeWriteLines, is, isPictureLine } from '../editor/model/nodeQueries'
import { hasScheme } from '../editor/pictureAddresses'
import type { IncludedPage } from './includedPages'
import { inlineStyleToEm } from './inlineStyle'
import type { BookContext } from './packageOptions'

const EDITOR_ONLY = new Set([
  ATTRIBUTE.entry,
  ...'data-size data-keep data-alone data-marker data-label data-depth data-write-line colwidth target rel'.split(' '),
])

/** The styles that a paragraph without a role may have. */
const PARAGRAPHS = ['paragraph', 'quote', 'entry', 'caption'] as const

/** The blocks that open a chapter, where they are set apart. */
export interface Opening {
  titleHeading?: Node
  dropCapParagraph?: Node
}

/** Makes the function that rewrites the attributes of each element of this page. */
export function bookAttributes(page: IncludedPage, opening: Opening, book: BookContext) {
  const print = book.target === 'print'
  const { dropCap, styles, workbook } = book.style
  // Title and copyright pages have sizes of their own, and so have a workbook's labels and tables.
  const hasOtherSizes =
    page.kind === 'title' || page.kind === 'copyright' || workbook || PARAGRAPHS.some((id) => styles?.[id]?.size)
  const own = new Map<Node, string>()
  // An e-book indents such a paragraph as its stylesheet has it.
  const withoutTab = (names: string) => (print ? names : names.replace(CLASS.typedIndent, '').trimStart())
  eachBlockClass(page.doc, page, (block, names) => own.set(block, withoutTab(names)), book)
  const keptWithNext = new Set(print ? beforeWriteLines(page.doc) : [])

  function blockClasses(tag: string, block: Node, given: string | undefined): string | undefined {
    return classes(
      paragraphClass(block, book) ?? (own.get(block) || given),
      (keptWithNext.has(block) || isSceneBreak(block.textContent)) && (tag === 'p' || tag === 'div') && CLASS.keepNext,
      dropCap && block === opening.dropCapParagraph && dropCapClass(dropCap),
      block === opening.titleHeading && CLASS.chapterTitle,
    )
  }

  return (tag: string, given: Attrs, source: Node | Mark | undefined): Attrs => {
    const attrs = Object.fromEntries(Object.entries(given).filter(([name]) => !EDITOR_ONLY.has(name)))
    const resized = tag !== 'p' || !!attrs[ATTRIBUTE.role] || hasOtherSizes
    if (attrs.style)
      attrs.style = inlineStyleToEm(attrs.style, { tag, print, resized, textSize: book.textSize }) || null
    for (const span of ['colspan', 'rowspan']) if (Number(attrs[span]) === 1) attrs[span] = null
    if (tag === 'a') return { ...attrs, class: null, href: print ? attrs.href : ebookHref(attrs.href ?? '') }
    if (tag === 'img') return { ...attrs, ...pictureAttributes(given, book) }
    if (!(source instanceof Node)) return attrs
    const tabs = print && book.format === 'classic' && tag === 'p' ? leadingTabs(source) : 0
    const ownStyle = [
      tabs > 1 && `${PROPERTY.tabs}: ${tabs}`,
      !print && resized && isSizedByHand(source) && 'font-size: 1em',
      attrs.style,
    ]
    attrs.style = ownStyle.filter(Boolean).join('; ') || null
    const rtl = foreignBlockDirection(source, book.direction) === 'rtl'
    return { ...attrs, class: blockClasses(tag, source, attrs.class), dir: rtl && 'rtl' }
  }
}

/** Its words then have multiples of the text's size, which the block must not multiply by its own. */
function isSizedByHand(block: Node): boolean {
  const hasSize = ({ marks }: Node) => marks.some(({ attrs }) => attrs.fontSize)
  return block.isTextblock && block.childCount > 0 && block.children.every(hasSize)
}

/** The classes of a paragraph that is otherwise set than on screen. Undefined for any other block. */
function paragraphClass(block: Node, { target }: BookContext): string | undefined {
  if (!is(block, 'paragraph')) return undefined
  if (block.childCount === 0) return CLASS.blank
  if (!isPictureLine(block)) return undefined
  const { src, size, alone, loose } = block.child(0).attrs
  // This picture is left out, and must not take a page.
  if (hasScheme(src ?? '')) return CLASS.blank
  if (target === 'print' && size === 'page') return classes(CLASS.picture, CLASS.fillsPage)
  return classes(CLASS.picture, alone && CLASS.alone, (!loose || size === 'mark') && CLASS.keepNext)
}

function pictureAttributes(given: Attrs, { folders, imageSrc }: BookContext): Attrs {
  const { src, alt, width, height, 'data-size': size } = given
  // As attributes, XHTML takes whole pixels only.
  const isShare = /^[\d.]+%$/.test(width)
  const pixels = (length: string) => (/%/.test(length) ? null : Number.parseInt(length, 10) || null)
  return {
    src: src && imageSrc(bookPath(folders.chapters, src)),
    alt: alt ?? '',
    width: pixels(width),
    height: pixels(height),
    style: isShare && !size && `width:${width}`,
    class: classes(given.class, size && sizeClass(size)),
  }
}

/** A link to a file, an anchor or nobody would lead nowhere in the e-book, which a store refuses. Its words stay. */
function ebookHref(address: string): string | undefined {
  const url = URL.parse(address)
  if (!url) return undefined
  // Brackets are for hosts alone, such as [::1], and only the first # begins a fragment.
  const [, host = '', path = '', fragment = ''] = /^([^/?#]*\/\/[^/?#]*)?([^#]*)(.*)$/s.exec(url.href) ?? []
  if (path === url.protocol) return undefined
  const rest = path + fragment.slice(0, 1) + fragment.slice(1).replaceAll('#', '%23')
  return host + rest.replace(/%(?![\da-f]{2})|[ "<>\\^`{|}[\]]/gi, encodeURIComponent)
}
