// A page as its file has it, in paragraphs that can be exchanged.

import type { ProjectRecord } from '../../../shared/book/project'
import { readWords } from '../../../shared/pageHtml/pageBlocks'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { cached } from '../../../shared/values'

/** A paragraph as it is written in its page's file, or what stands between two, and its words. */
export interface Written {
  written: string
  /** Of a table, each cell is a line. */
  words: string
}

export type PageReader = (text: string) => Written[]

/** Returns a page's paragraphs. Most of them stand on several of the pages that are compared, and are read once. */
export function paragraphReader({ format }: ProjectRecord): PageReader {
  const wordsOf = cached((written: string) => written && readWords(written, format).trim())
  return (text) => {
    const pieces = text.split(format === 'classic' ? /(\n+)/ : /(\n(?:\s*| *> *)\n|\n(?=[ \t]*(?:[-*+]|\d+[.)]) ))/)
    return pieces.map((written) => ({ written, words: wordsOf(written.trim()) }))
  }
}

export const isTable = ({ written }: Written) => written.trimStart().startsWith('|')

const isQuoted = (written: string) => written.trimStart().startsWith('>')
/** Between two paragraphs of one quotation. */
const QUOTED_BREAK = '\n>\n'

const isItem = (written: string) => /^\s*(?:[-*+]|\d+[.)]) /.test(written)
/** In the classic format, a heading, quotation, list item or aligned line, which has no indent. */
const hasPrefix = (written: string) => isItem(written) || /^[#:>]/.test(written)

/** The text of a page that has others `now` in the place of some of its paragraphs. */
export function textWith(
  page: readonly Written[],
  now: ReadonlyMap<Written, readonly string[]>,
  { format }: ProjectRecord,
): string {
  const classic = format === 'classic'
  function asWritten(part: string, { written }: Written): string {
    const isAlike = classic ? !hasPrefix(part) && !hasPrefix(written.trim()) : isItem(part) === isItem(written)
    return isAlike ? (written.match(/^\s*/)?.[0] ?? '') + part : part
  }
  function gapBetween(last: string, written: string, gap: string): string {
    if (classic || /\n\s*\n/.test(gap)) return gap || '\n'
    if (isQuoted(written) && (!gap || isQuoted(gap))) return gap || QUOTED_BREAK
    return isItem(last) && isItem(written) ? gap || '\n' : PARAGRAPH_BREAK
  }
  // Where a paragraph has gone, the wider of the gaps around it is left.
  const widthOf = (gap: string) => gap.split('>', 1).join().length
  const widerOf = (gap: string, other: string) => (widthOf(gap) < widthOf(other) ? other : gap)
  const was = page.map(({ written }) => written).join('')
  let [text, last, gap, other] = ['', '', '', '']
  for (const one of page) {
    if (!one.written.replace('>', '').trim()) {
      gap += one.written
      continue
    }
    const parts = now.get(one)?.map((part) => asWritten(part, one)) ?? [one.written]
    for (const written of parts) {
      const wider = widerOf(gap, other)
      text += (text ? gapBetween(last, written, wider) : (was.match(/^\n*/)?.[0] ?? '')) + written
      last = written
      other = ''
      gap = ''
    }
    if (parts.length === 0) [other, gap] = [widerOf(gap, other), '']
  }
  return text.trimEnd() + was.slice(was.trimEnd().length)
}
