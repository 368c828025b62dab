import type { BookFormat } from '../book/formats'
import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import { isFootnote } from './blockRules'
import { fixedTexts } from './pageBlocks'

const ALL_MARKS = new RegExp(FOOTNOTE_MARK, 'g')
const NEXT_FOOTNOTE = new RegExp(`\\n(?=${FOOTNOTE_MARK.source}:)`)

export interface Footnote {
  /** Other programs number them anew when one is cut or added, and each page has numbers of its own. */
  mark: string
  words: string
  /** The whole, as it stands on its page. */
  written: string
}

export function footnotesOn(page: string, format: BookFormat = 'markdown'): Footnote[] {
  if (format !== 'markdown' || !FOOTNOTE_MARK.test(page)) return []
  return fixedTexts(page, format).flatMap(footnotesIn)
}

/** Those of a block that is kept as it is written. */
export function footnotesIn(block: string): Footnote[] {
  if (!isFootnote(block)) return []
  return block.split(NEXT_FOOTNOTE).map((written) => {
    const [mark = ''] = FOOTNOTE_MARK.exec(written) ?? []
    return { mark, words: written.slice(mark.length + 1).trim(), written }
  })
}

export const marksIn = (text: string): ReadonlySet<string> => new Set(text.match(ALL_MARKS))

export const withMarks = (text: string, markFor: (mark: string) => string | undefined): string =>
  text.replace(ALL_MARKS, (mark) => markFor(mark) ?? mark)
