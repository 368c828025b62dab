import { pageNameOf, samePageName } from '../book/names'
import { numberInWords, toRoman } from '../book/numbering/numerals'
import { titleInName } from '../book/numbering/typedNumbers'
import { type PageEntry, readsAsChapter } from '../book/pages/pages'
import type { ProjectRecord } from '../book/project'
import { cached } from '../values'
import { type BookStyle, DEFAULT_BOOK_STYLE } from './bookStyle'

export type Numbering = Pick<BookStyle, 'chapterNumbers' | 'chapterNumberWords' | 'chapterNumberLabel'>

export function numbersOn(style?: Pick<BookStyle, 'chapterNumbers'> | null): boolean {
  return !!style && style.chapterNumbers !== 'none'
}

/** "Chapter XII", "Chapter Twelve" or "12"; empty when the book does not number its chapters. */
export function chapterLabel(n: number, style: Numbering): string {
  if (!numbersOn(style)) return ''
  const number = style.chapterNumbers === 'roman' ? toRoman(n) : style.chapterNumberWords ? numberInWords(n) : `${n}`
  return style.chapterNumberLabel ? `Chapter ${number}` : number
}

/** The label as it stands at the head of its page: on the title's line it ends in a colon or a full stop. */
export function chapterHeadLabel(n: number, style: Numbering & Pick<BookStyle, 'chapterNumberPlace'>): string {
  const label = chapterLabel(n, style)
  if (!label || style.chapterNumberPlace === 'above') return label
  return label + labelEnd(style)
}

/** "Chapter 3: The Sea" or "3. The Sea"; either half alone when the other is empty. */
export function numberedTitle(n: number, title: string, style: Numbering): string {
  const label = chapterLabel(n, style)
  return label && title.trim() ? `${label}${labelEnd(style)} ${title}` : label || title
}

function labelEnd(style: Numbering): string {
  return style.chapterNumberLabel ? ':' : '.'
}

/** The number of every page that takes one, by its file. */
export function chapterNumberMap(
  pages: readonly { file: string; kind: string; leftOut?: boolean; unnumbered?: boolean }[],
): Map<string, number> {
  const numbered = pages.filter((page) => page.kind === 'chapter' && !page.leftOut && !page.unnumbered)
  return new Map(numbered.map((page, place) => [page.file, place + 1]))
}

/**
 * What to call a book's pages in the window, each known by its file or, in a review, only by its name. In a book that numbers its
 * chapters, a number typed into a name gives way to the number that is printed; but not the "03 " that keeps files in order.
 */
export function shownNames(project: Pick<ProjectRecord, 'chapters' | 'style'> | null) {
  const { chapters = [], style = DEFAULT_BOOK_STYLE } = project ?? {}
  const numbers = numbersOn(style) ? chapterNumberMap(chapters) : undefined
  // A review asks thousands of times.
  const titleOf = cached(titleInName)
  const fileOf = (name: string) => chapters.find((page) => samePageName(page.name, name))?.file
  return ({ file, name = pageNameOf(file ?? '') }: { file?: string; name?: string }): string => {
    const number = numbers?.get(file ?? fileOf(name) ?? '')
    if (!number) return name
    const title = titleOf(name)
    return title === name || (title && /^\d/.test(name)) ? name : numberedTitle(number, title, style)
  }
}

/** What a page on screen shows at its head besides its own text. */
export interface ChapterHead {
  label: string | null
  dropCap: number | null
}

export function chapterHead(pages: readonly PageEntry[], file: string | null, style: BookStyle): ChapterHead {
  const page = pages.find((page) => page.file === file)
  const number = page && chapterNumberMap(pages).get(page.file)
  return {
    label: (number && chapterHeadLabel(number, style)) || null,
    dropCap: (page && readsAsChapter(page.kind) && style.dropCap) || null,
  }
}
