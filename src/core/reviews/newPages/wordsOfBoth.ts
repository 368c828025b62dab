// What the author and her editor have made of the same paragraphs, as it is written in a page's file.

import type { ProjectRecord } from '../../../shared/book/project'
import { readWords } from '../../../shared/pageHtml/pageBlocks'
import { merged } from '../../../shared/reviews/merge/merge'
import { PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { wordsIn } from '../../../shared/reviews/text/phrases'
import { cached } from '../../../shared/values'
import { doublesAny } from './doubledSentences'

/** A paragraph as it is written in its page's file, or what stands between two, and its words. */
export interface Written {
  written: string
  words: string
}

/** Returns a page's paragraphs. Most of them stand on several of the pages that are compared, and are read once. */
export function paragraphReader({ format }: ProjectRecord) {
  const wordsOf = cached((written: string) => written && readWords(written, format).trim())
  return (text: string): Written[] => {
    const pieces = text.split(format === 'classic' ? /(\n+)/ : /(\n(?:\s*| *> *)\n|\n(?=[ \t]*(?:[-*+]|\d+[.)]) ))/)
    return pieces.map((written) => ({ written, words: wordsOf(written.trim()) }))
  }
}

/** It has many paragraphs in one. */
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
  function gapBefore(written: string, gap: string): string {
    if (classic || /\n\s*\n/.test(gap)) return gap || '\n'
    if (isQuoted(written) && (!gap || isQuoted(gap))) return gap || QUOTED_BREAK
    return isItem(written) ? gap || '\n' : PARAGRAPH_BREAK
  }
  // Where a paragraph has gone, the wider of the gaps around it is left.
  const widthOf = (gap: string) => gap.split('>', 1).join().length
  const widerOf = (gap: string, other: string) => (widthOf(gap) < widthOf(other) ? other : gap)
  let [text, gap, other] = ['', '', '']
  for (const one of page) {
    if (!one.written.replace('>', '').trim()) {
      gap += one.written
      continue
    }
    const parts = now.get(one)?.map((part) => asWritten(part, one)) ?? [one.written]
    for (const written of parts) {
      const wider = widerOf(gap, other)
      text += (text ? gapBefore(written, wider) : wider) + written
      other = ''
      gap = ''
    }
    if (parts.length === 0) [other, gap] = [widerOf(gap, other), '']
  }
  const was = page.map(({ written }) => written).join('')
  return text.trimEnd() + was.slice(was.trimEnd().length)
}

/** The first with these words, unless another has them in italics. */
export function writtenAs(paragraphs: readonly Written[], words: string): Written | undefined {
  const [found, ...others] = paragraphs.filter((paragraph) => paragraph.words === words)
  if (!found) {
    // She has joined it to another.
    const isPart = paragraphs.some((paragraph) => isPlain(paragraph) && paragraph.words.includes(words))
    return isPart ? { written: words, words } : undefined
  }
  const isOnlyOne = others.every(({ written }) => written.trim() === found.written.trim())
  return isOnlyOne && !isTable(found) ? found : undefined
}

const isPlain = ({ written, words }: Written) => written.trim() === words

/** Whether all words of one side are there, but for those that the other has cut. */
export function keepsAll(
  now: readonly string[],
  sent: readonly string[],
  one: readonly string[],
  other: readonly string[],
) {
  const wordsOf = (lines: readonly string[]) => new Set(wordsIn(lines.join('\n')))
  const [has, had, left] = [wordsOf(now), wordsOf(sent), wordsOf(other)]
  return [...wordsOf(one)].every((word) => has.has(word) || (had.has(word) && !left.has(word)))
}

/** Paragraphs that belong together, as one of the two has joined them. */
interface Passage<T> {
  /** As they were sent, without those that are `gone`. */
  sent: readonly T[]
  /** Those that the author has deleted. */
  gone: readonly T[]
  his: readonly T[]
  hers: readonly T[]
}

/** `wished` is what he wants, without those that she has deleted. Undefined if the changes cannot be put together. */
function mergedPassage({ sent, gone, his, hers }: Passage<string>) {
  const wished = gone.reduce<readonly string[] | undefined>(
    (now, line) => (now?.some((one) => one.includes(line)) ? merged([line], [], now) : undefined),
    his,
  )
  return wished && { wished, both: sent.length > 0 ? merged(sent, wished, hers) : wished }
}

function linesAs({ sent, gone, his, hers }: Passage<Written>, lineOf: (one: Written) => string): Passage<string> {
  const [asSent, deleted, asHis, own] = [sent, gone, his, hers].map((side) => side.map(lineOf))
  return { sent: asSent ?? [], gone: deleted ?? [], his: asHis ?? [], hers: own ?? [] }
}

/** As the lines of a verse are parted. The application writes the first of the two forms. */
const LINE_BREAK = /(?:\\| {2,})\n/g

/** These words of both with the marks of both, such as those of italics. Undefined if some would be lost. */
function withMarks(passage: Passage<Written>, both: readonly string[], read: (text: string) => Written[]) {
  const known = [...passage.hers, ...passage.his]
  if (known.every(isPlain)) return both
  const inOneLine = linesAs(passage, ({ written }) => written.trim().replaceAll(LINE_BREAK, OBJECT))
  const [lineBreak = '\\\n'] = known.flatMap(({ written }) => written.match(LINE_BREAK) ?? [])
  const marked = mergedPassage(inOneLine)?.both?.map((line) => line.replaceAll(OBJECT, () => lineBreak))
  if (marked?.length === both.length && marked.every((line, k) => read(line)[0]?.words === both[k])) return marked
  if (!known.every((one) => isPlain(one) || both.includes(one.words))) return undefined
  const asSent = new Set(passage.sent.map(({ written }) => written.trim()))
  return both.map((line) => {
    const same = known.flatMap(({ written, words }) => (words === line ? written.trim() : []))
    return same.find((written) => !asSent.has(written)) ?? same[0] ?? line
  })
}

/** With his and her changes. Where both have changed the same words, hers stay, and his are `refused`. */
export function madeOfBoth(passage: Passage<Written>, read: (text: string) => Written[]) {
  const lines = linesAs(passage, ({ words }) => words)
  const { sent, gone, his, hers } = lines
  const { wished = [], both } = mergedPassage(lines) ?? {}
  const keepsBoth = both && keepsAll(both, sent, hers, wished) && keepsAll(both, sent, wished, hers)
  // Each may have put the same sentence elsewhere among them.
  const isSound = keepsBoth && !doublesAny(both, [hers, wished])
  const made = isSound ? withMarks(passage, both, read) : undefined
  const isKnown = (line: string) => [...hers, ...sent, ...gone].includes(line)
  return {
    both: made ?? passage.hers.map(({ written }) => written.trim()),
    refused: made ? [] : his.filter((line) => !isKnown(line)),
  }
}
