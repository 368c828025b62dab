// The footnotes of paragraphs that go to a new page. Their marks may stand for others there, so they are known by what they
// say.

import type { ProjectRecord } from '../../../shared/book/project'
import { footnotesOn, marksIn, withMarks } from '../../../shared/pageHtml/footnotes'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { cached } from '../../../shared/values'

/** Reads pages so that a footnote has the same mark on all of them. */
export function footnoteReader({ format }: ProjectRecord) {
  const marks = new Map<string, string>()
  const wordsOf = new Map<string, string>()
  function markFor(words: string, others: ReadonlySet<string>): string {
    let key = words
    // A page may have “Ibid.” twice.
    while (others.has(marks.get(key) ?? '')) key += '\n'
    const mark = marks.get(key) ?? `[^common${marks.size}]`
    marks.set(key, mark)
    wordsOf.set(mark, words)
    return mark
  }
  const read = cached((page: string) => {
    /** By those of the page. */
    const common = new Map<string, string>()
    let body = page
    for (const { mark, words, written } of footnotesOn(page, format)) {
      common.set(mark, markFor(words, new Set(common.values())))
      body = body.replace(written, '')
    }
    return { common, body: withMarks(body, (mark) => common.get(mark)) }
  })

  /** The page with another body, and the footnotes that this needs. Those that it needs no more are `dropped`. */
  function withBody(page: string, body: string): { text: string; dropped: string[] } {
    const { common, body: was } = read(page)
    if (body === was) return { text: page, dropped: [] }
    const [had, has] = [marksIn(was), marksIn(body)]
    const isDropped = (mark: string) => had.has(mark) && !has.has(mark)
    const own = new Map([...common].flatMap(([mark, one]) => (isDropped(one) ? [] : [[one, mark]])))
    const taken = new Set(own.values())
    let number = 1
    for (const mark of has) {
      if (own.has(mark) || !wordsOf.has(mark)) continue
      while (taken.has(`[^${number}]`)) number++
      own.set(mark, `[^${number++}]`)
    }
    const footnotes = [...new Set([...has, ...own.keys()])].flatMap((mark) =>
      own.has(mark) ? `${own.get(mark)}: ${wordsOf.get(mark)}` : [],
    )
    const paragraphs = withMarks(body, (mark) => own.get(mark))
    return {
      text: footnotes.length > 0 ? `${[paragraphs.trimEnd(), ...footnotes].join(PARAGRAPH_BREAK)}\n` : paragraphs,
      dropped: [...common.values()].filter(isDropped).map((mark) => wordsOf.get(mark) ?? ''),
    }
  }
  return { bodyOf: (page: string) => read(page).body, withBody }
}
