// Which pages go into the book.

import { Fragment, type Node, type Schema } from '@tiptap/pm/model'
import type { BookValues } from '../../shared/book/details/fieldValues'
import { ebookPageId, type PageWithText, readsAsChapter } from '../../shared/book/pages/pages'
import { numbersOn } from '../../shared/bookStyle/chapterNumbers'
import { parsePageText } from '../editor/formats/pageText'
import { TEMPLATE_PLACEHOLDERS } from '../editor/templates'
import { timeSliced } from '../editor/timeSliced'
import { findNode, is, isEmptyTextblock } from './nodeQueries'
import type { PackageOptions } from './packageOptions'
import { type PageTitles, pageTitles } from './pageTitle'
import { unprinted } from './unprinted'

export interface InputPage extends PageWithText {
  /** From `chapterNumberMap`. */
  number?: number
}

export interface IncludedPage extends InputPage, PageTitles {
  id: string
  doc: Node
  /** A plain page with nothing on it. */
  blank: boolean
}

function withoutSampleText(doc: Node): Node {
  const isSample = (block: Node) => block.isTextblock && TEMPLATE_PLACEHOLDERS.includes(block.textContent.trim())
  return doc.children.some(isSample) ? doc.copy(Fragment.from(doc.children.filter((block) => !isSample(block)))) : doc
}

function hasContent(doc: Node): boolean {
  const shows = (node: Node) =>
    /\S/.test(node.text ?? '') || is(node, 'image', 'illustration', 'field', 'classicTable', 'writeLine')
  return !!findNode(doc, shows)
}

/** Only the included pages take an id, and the e-book's documents are named by the same count. */
export async function includedPages(
  schema: Schema,
  pages: readonly InputPage[],
  { format, target, style }: PackageOptions,
  values: BookValues,
  warn: (sentence: string) => void,
): Promise<IncludedPage[]> {
  const included: IncludedPage[] = []
  for await (const page of timeSliced(pages)) {
    const tell = (what: string) => warn(`“${page.name}” ${what}`)
    const written = parsePageText(page.text, format, schema)
    unprinted(written).forEach(tell)
    const doc = readsAsChapter(page.kind) ? written : withoutSampleText(written)
    if (doc !== written) {
      if (doc.children.every(isEmptyTextblock)) {
        tell('has only its sample text, so it was left out. Write the page, or delete it if the book doesn’t need it.')
        continue
      }
      tell('still has a line of its sample text, which was left out.')
    }

    const blank = !hasContent(doc)
    if (blank && page.kind !== 'plain') tell('is empty and was left out.')
    else if (blank && target === 'ebook')
      tell('is a blank page: it is one in print, and is left out of the Kindle file.')
    else {
      const shown = { ...page, number: numbersOn(style) && page.kind === 'chapter' ? page.number : undefined }
      included.push({
        ...shown,
        ...pageTitles(doc, shown, style, values),
        id: ebookPageId(included.length),
        doc,
        blank,
      })
    }
  }
  return included
}
