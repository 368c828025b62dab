import type { Schema } from '@tiptap/pm/model'
import type { BookMeta } from '../../shared/book/details/details'
import { fieldValues } from '../../shared/book/details/fieldValues'
import { textDirection } from '../../shared/book/languages'
import { CLASS } from '../../shared/book/markup'
import { BASE_CSS } from '../../shared/bookStyleCss/baseCss'
import { bookStyleCss } from '../../shared/bookStyleCss/bookStyleCss'
import type { BookPackage, Section } from '../../shared/publish/bookPackage'
import { xmlSafe } from '../../shared/publish/xmlSafe'
import { timeSliced } from '../editor/timeSliced'
import { wordCount } from '../editor/wordCount'
import { type ContentsEntry, contentsOf, contentsXhtml } from './contents'
import { type InputPage, includedPages } from './includedPages'
import type { BookContext, PackageOptions } from './packageOptions'
import { sectionXhtml, titlePageXhtml } from './sectionXhtml'

// Some readers heed only a break after an element, others only one before.
const PAGE_BREAK_CSS = `div.${CLASS.pageBreak} { height: 0; margin: 0; padding: 0; page-break-after: always; break-after: page; }
div.${CLASS.pageBreak} + * { page-break-before: always; break-before: page; }
`

// The light text of a reader's dark page would be lost on a highlighter's colour.
const HIGHLIGHT_CSS = 'mark { color: #000; }\n'

// A long address would run off a reader's page. Older readers know only the first name.
const LONG_WORDS_CSS = 'section { word-wrap: break-word; overflow-wrap: break-word; }\n'

export interface BuiltBook {
  pkg: BookPackage
  /** What was left out, in sentences for the author. */
  warnings: string[]
  words: number
  contents: ContentsEntry[]
}

/** Reads no file and refuses no page. The pages are those that are not left out, in the book's order. */
export async function buildBookXhtml(
  schema: Schema,
  meta: BookMeta,
  pages: readonly InputPage[],
  options: PackageOptions,
): Promise<BuiltBook> {
  const { style, target } = options
  const warnings: string[] = []
  const warn = (sentence: string) => void warnings.push(sentence)
  const images = new Set<string>()
  if (style.headingOrnament && style.ornament === 'own' && style.ornamentImage) images.add(style.ornamentImage)

  const direction = textDirection(meta.language)
  const context = { ...options, values: fieldValues(meta), direction, warn }
  const kept = await includedPages(schema, pages, context)
  const contents = contentsOf(kept, context)
  const book: BookContext = {
    ...context,
    contentsList: contentsXhtml(contents, options),
    imageSrc(path) {
      images.add(path)
      return options.imageSrc(path)
    },
  }

  const chapters: Section[] = []
  let words = 0
  for await (const page of timeSliced(kept)) {
    const { title, kind, file, id } = page
    const xhtml = xmlSafe(sectionXhtml(page, id === contents[0]?.id, book))
    chapters.push({ title, kind, xhtml, file, ...(target === 'print' && { id }) })
    words += wordCount(page.doc)
  }
  const titlePage = kept.some(({ kind }) => kind === 'title') ? null : xmlSafe(titlePageXhtml(meta))
  const breaksPages =
    target === 'ebook' && chapters.some(({ xhtml }) => xhtml.includes(`<div class="${CLASS.pageBreak} `))
  const ownCss = HIGHLIGHT_CSS + LONG_WORDS_CSS + (breaksPages ? PAGE_BREAK_CSS : '')
  const css = BASE_CSS + ownCss + bookStyleCss(style, 'ebook', direction)

  return {
    pkg: { meta, titlePage, chapters, css, images: [...images] },
    warnings,
    words,
    contents,
  }
}
