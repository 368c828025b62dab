// What the author and her editor have made of the same paragraphs, as it is written in a page's file.

import type { ProjectRecord } from '../../shared/book/project'
import { readWords } from '../../shared/pageHtml/pageBlocks'
import { merged } from '../../shared/reviews/merge'
import { haveSameWords } from '../../shared/reviews/pageMoves'
import { wordsIn } from '../../shared/reviews/phrases'

/** A paragraph as it is written in its page's file, or what stands between two, and its words. */
export interface Written {
  written: string
  words: string
}

export function writtenParagraphs(text: string, { format }: ProjectRecord): Written[] {
  const pieces = text.split(format === 'classic' ? /(\n+)/ : /(\n\s*\n)/)
  return pieces.map((written) => ({ written, words: written.trim() && readWords(written, format).trim() }))
}

/** A footnote's text is elsewhere, and may be another one on the new page. */
export const isWhole = ({ written }: Written) => !written.includes('[^')

/** The first with these words, unless another has them in italics. */
export function writtenAs(paragraphs: readonly Written[], words: string): Written | undefined {
  const [found, ...others] = paragraphs.filter((paragraph) => paragraph.words === words)
  if (!found) {
    // She has joined it to another.
    const isPart = paragraphs.some((paragraph) => isPlain(paragraph) && paragraph.words.includes(words))
    return isPart ? { written: words, words } : undefined
  }
  const isOnlyOne = others.every(({ written }) => written.trim() === found.written.trim())
  return isOnlyOne && isWhole(found) ? found : undefined
}

const isPlain = ({ written, words }: Written) => written.trim() === words

/** Whether all words of one side are there, but for those that the other has cut. */
function keepsAll(now: readonly string[], sent: readonly string[], one: readonly string[], other: readonly string[]) {
  const wordsOf = (lines: readonly string[]) => new Set(wordsIn(lines.join('\n')))
  const [has, had, left] = [wordsOf(now), wordsOf(sent), wordsOf(other)]
  return [...wordsOf(one)].every((word) => has.has(word) || (had.has(word) && !left.has(word)))
}

/** Paragraphs that belong together, as one of the two has joined them. */
interface Passage {
  /** As they were sent, without those that are `gone`. */
  sent: readonly string[]
  /** Those that the author has deleted. */
  gone: readonly string[]
  his: readonly Written[]
  hers: readonly Written[]
}

/** With his and her changes. Where both have changed the same words, hers stay, and his are `refused`. */
export function madeOfBoth({ sent, gone, his, hers }: Passage): { both: string[]; refused: string[] } {
  const [asHis, own] = [his, hers].map((side) => side.map(({ words }) => words)) as [string[], string[]]
  const wished = gone.reduce<string[] | undefined>(
    (now, line) => (now?.some((one) => one.includes(line)) ? merged([line], [], now) : undefined),
    asHis,
  )
  const inBoth = wished && (sent.length > 0 ? merged(sent, wished, own) : wished)
  const known = [...his, ...hers]
  const isSound =
    inBoth &&
    // What both have corrected has no marks that tell how it is written.
    known.every((one) => isPlain(one) || inBoth.includes(one.words)) &&
    keepsAll(inBoth, sent, own, wished) &&
    keepsAll(inBoth, sent, wished, own)
  const isAsSent = haveSameWords(asHis.join(' '), [...sent, ...gone].join(' '))
  return {
    both: (isSound ? inBoth : own).map((part) => known.find(({ words }) => words === part)?.written.trim() ?? part),
    refused: isSound || isAsSent ? [] : asHis.filter((line) => !own.includes(line)),
  }
}
