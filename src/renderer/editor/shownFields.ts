// What the fields on a page show of a book: of the open one, or of a translation's original.

import type { BookValues } from '../../shared/book/details/fieldValues'
import { isInContents, notLeftOut, type PageWithText } from '../../shared/book/pages/pages'
import { bookFileUrl } from '../../shared/book/pictures/assetUrl'
import type { ProjectRecord } from '../../shared/book/project'
import { chapterNumberMap, numbersOn } from '../../shared/bookStyle/chapterNumbers'
import type { FieldValues } from './bookFieldValues'
import { parsePageText } from './formats/pageText'
import { chapterSubtitleOf, pageTitles } from './model/pageTitle'
import { schemaFor } from './model/schema'
import { timeSliced } from './timeSliced'

/**
 * Turns the publisher's mark into a URL that the page can load. An empty mark is passed on as it
 * is, so no URL is made for it.
 */
export function shownValues(values: BookValues): BookValues {
  return { ...values, publisherMark: values.publisherMark && bookFileUrl(values.publisherMark) }
}

/** Null when they are no longer wanted. */
export async function shownContents(
  { format, style, values }: Pick<ProjectRecord, 'format' | 'style'> & { values: BookValues },
  pages: PageWithText[],
  stillWanted = () => true,
): Promise<FieldValues['contents'] | null> {
  // Numbered from all the pages, not from `listed`, so the filter below has no say in which number
  // a chapter gets.
  const numbers = numbersOn(style) ? chapterNumberMap(pages) : undefined
  const contents: FieldValues['contents'] = []
  const listed = pages.filter((page) => notLeftOut(page) && isInContents(page.kind))
  for await (const { file, name, kind, text } of timeSliced(listed)) {
    // Asked again for every page, because the answer can change while the loop waits. A stale run
    // then stops before it parses another page.
    if (!stillWanted()) return null
    const doc = parsePageText(text, format, schemaFor(format))
    const { title } = pageTitles(doc, { name, number: numbers?.get(file) }, style, values)
    const part = kind === 'part'
    const byline = style.contentsBylines && !part ? chapterSubtitleOf(doc, values) : undefined
    // A page whose title comes out empty gets no line in the contents.
    if (title) contents.push({ title, part, byline })
  }
  // Asked once more, since the wish may have ended after the last page was handled.
  return stillWanted() ? contents : null
}
