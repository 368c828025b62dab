// Which pages go into the book.

import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import {
  ebookPageId,
  isInContents,
  type PageKind,
  type PageWithText,
  readsAsChapter,
} from '../../shared/book/pages/pages'
import { TEMPLATE_PLACEHOLDERS } from '../../shared/book/text/sampleLines'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import { isPicture, isShown, type SpreadDesign } from '../../shared/spread/design'
import { parsePageText } from '../editor/formats/pageText'
import { closedUp, findNode, is, isEmptyTextblock } from '../editor/model/nodeQueries'
import { type PageTitles, pageTitles } from '../editor/model/pageTitle'
import { defaultSpreadOf, spreadDesignBlock } from '../editor/pageSpread'
import { timeSliced } from '../editor/timeSliced'
import type { PackageContext, PackageOptions } from './packageOptions'
import { unprinted } from './unprinted'

export interface InputPage extends PageWithText {
  /** By which the author finds it in the window. */
  shownName: string
  /** From `chapterNumberMap`. */
  number?: number
}

export interface PageSpread {
  design: SpreadDesign
  /** The page's blocks as the designer numbers them, without those that a default spread took over. */
  blocks: readonly Node[]
  /** It prints as two designed pages. */
  laidOut: boolean
}

export interface IncludedPage extends InputPage, PageTitles {
  id: string
  doc: Node
  /** A plain page with nothing on it. */
  blank: boolean
  spread?: PageSpread
}

function withoutSampleText(doc: Node): Node {
  const isSample = (block: Node) => block.isTextblock && TEMPLATE_PLACEHOLDERS.includes(block.textContent.trim())
  return doc.children.some(isSample) ? doc.copy(Fragment.from(closedUp(doc.children, isSample))) : doc
}

function hasContent(doc: Node): boolean {
  const shows = (node: Node) =>
    /\S/.test(node.text ?? '') || is(node, 'image', 'illustration', 'field', 'classicTable', 'writeLine')
  return !!findNode(doc, shows)
}

function spreadOf(doc: Node, kind: PageKind, options: PackageOptions): PageSpread | undefined {
  const { target, spreads = true, defaultSpreads } = options
  const laidOut = target === 'print' && spreads
  const own = spreadDesignBlock(doc)
  if (own) return { design: own.design, blocks: doc.children, laidOut }
  const made = laidOut && defaultSpreads && defaultSpreadOf(doc, { ...defaultSpreads, kind })
  if (!made) return undefined
  const blocks = doc.children.filter((block) => !made.gone.some((gone) => gone.block === block))
  return { design: made.design, blocks, laidOut }
}

/** Only the included pages take an id, and the e-book's documents are named by the same count. */
export async function includedPages(
  schema: Schema,
  pages: readonly InputPage[],
  context: PackageContext,
): Promise<IncludedPage[]> {
  const { format, target, style, values, warn } = context
  const included: IncludedPage[] = []
  for await (const page of timeSliced(pages)) {
    const tell = (what: string) => warn(`“${page.shownName}” ${what}`)
    const written = parsePageText(page.text, format, schema)
    unprinted(written, values).forEach(tell)
    const doc = readsAsChapter(page.kind) ? written : withoutSampleText(written)
    if (doc !== written) {
      if (doc.children.every(isEmptyTextblock)) {
        tell('has only its sample text, so it was left out. Write the page, or delete it if the book doesn’t need it.')
        continue
      }
      tell('still has a line of its sample text, which was left out.')
    }

    const spread = spreadOf(written, page.kind, context)
    const blank = !hasContent(doc) && !spread?.design.layers.filter(isShown).some(isPicture)
    if (blank && page.kind !== 'plain') tell('is empty and was left out.')
    else if (blank && target === 'ebook')
      tell('is a blank page: it is one in print, and is left out of the Kindle file.')
    else {
      const shown = { ...page, number: numbersOn(style) && page.kind === 'chapter' ? page.number : undefined }
      const titles = pageTitles(doc, shown, style, values)
      if (!titles.title && isInContents(page.kind)) tell('has no title, so the contents leave it out.')
      included.push({
        ...shown,
        ...titles,
        id: ebookPageId(included.length),
        doc,
        blank,
        spread: blank ? undefined : spread,
      })
    }
  }
  return included
}
