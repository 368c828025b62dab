// The clean-up rules for what scanning and download sites leave in a text.

import type { BookFormat } from '../book/formats'
import { beginsParagraph, endsInShortLines, isBroken, isIndented, joinLines, type Layout } from './layout'
import {
  type Block,
  blocksOf,
  endedLines,
  endsInBackslash,
  endsSentence,
  headingLevel,
  indentOf,
  isBlank,
  isProseLine,
  isRowOfMarks,
  LIST_ITEM,
  trimmedLines,
  unmarked,
  withoutComments,
} from './lines'
import { changed, type Rule } from './ruleResult'

const CREDIT_REACH = 12
const MAX_CREDIT_CHARS = 120
const CREDIT_WORD = '(provided|downloaded|produced|brought to you|courtesy|transcribed|digiti[sz]ed|made available)\\b'
const SITE =
  '(\\b[\\w-]+\\.(com|org|net|info)\\b|(loyal|many)\\s?books|standard\\s?ebooks|global\\s?grey|planet\\s?ebook|librivox|feedbooks|wikisource|internet archive)'
/**
 * It begins with its word, and "by" or the like follows. A character may well tell where she downloaded something, and
 * "Transcribed letters came from hullhistory.org" is the author's thanks.
 */
const CREDIT_RE = new RegExp(
  `^${CREDIT_WORD} (free )?(by|from|for|of|at|on|through|via)\\b.*${SITE}|^${SITE} (has )?${CREDIT_WORD}`,
  'i',
)
const ADDRESS_RE = /^(https?:\/\/|www\.)\S+$/i

/** The blocks as lines again, with as many blank lines at the end as `original` has. */
function linesOf(blocks: readonly Block[], original: readonly string[]): string[] {
  const blanks = (count: number): string[] => Array(count).fill('')
  const trailing = original.length - 1 - original.findLastIndex((line) => !isBlank(line))
  return blocks.flatMap(({ gap, lines }) => blanks(gap).concat(lines)).concat(blanks(trailing))
}

function endsInHardBreak(line: string, format: BookFormat): boolean {
  return endsInBackslash(line) || (format === 'markdown' && / {2}\r?$/.test(line.slice(-3)))
}

const BOOK_BEGINS = /^\s*\*{3}\s*START OF TH(E|IS) PROJECT GUTENBERG/i
const BOOK_ENDS = /^\s*\*{3}\s*END OF TH(E|IS) PROJECT GUTENBERG/i

export const gutenberg: Rule = (lines) => {
  const markers: string[] = []
  const books: string[][] = []
  // A text may begin without the header. Where several books were put into one file, each has its own.
  let book: string[] | undefined = []
  let hasHeader = false
  for (const line of lines) {
    if (!hasHeader && BOOK_BEGINS.test(line)) {
      book = []
      hasHeader = true
      markers.push(line)
    } else if (book && BOOK_ENDS.test(line)) {
      books.push(book)
      book = undefined
      hasHeader = false
      markers.push(line)
    } else book?.push(line)
  }
  // Of a book that was cut short, the end is missing.
  if (book) books.push(book)
  return changed(trimmedLines(books.flat()), markers)
}

const THE_END = /^\P{L}*(the end|ende|fine?)\P{L}*$/iu
/** Two words with capitals, one after the other. */
const NAMES = /(?<!\p{L})(?=(\p{Lu}\p{L}*\.? \p{Lu}\p{L}+))/gu
const LEAST_NAME_CHARS = 5

/** Whether an address has a name or a title of the text in it, as the author's own site does. */
function isAuthors(address: string, text: string): boolean {
  const lettersOf = (text: string) => text.toLowerCase().replace(/\P{L}/gu, '')
  const site = lettersOf(address)
  const names = [...text.matchAll(NAMES)].map(([, name = '']) => lettersOf(name))
  return names.some((name) => name.length >= LEAST_NAME_CHARS && site.includes(name))
}

/** "Write to me at", "My other books:", "Resources", or another address of the author's list */
function leadsOn(line = ''): boolean {
  return /[:,]\s*$/.test(line) || !(isBlank(line) || endsSentence(line) || THE_END.test(line))
}

function creditText(line: string): string {
  if (line.length > 2 * MAX_CREDIT_CHARS || withoutComments(line) !== line) return ''
  const text = unmarked(line).replace(/^[\s–—*_-]+|[\s–—*_-]+$/g, '')
  return text.length > MAX_CREDIT_CHARS ? '' : text
}

export const credits: Rule = (lines) => {
  const filled = lines.flatMap((line, at) => (isBlank(line) ? [] : at))
  const places = new Set([...filled.slice(0, CREDIT_REACH), ...filled.slice(-CREDIT_REACH)])
  const near = [...places].map((at) => ({ at, line: lines[at] ?? '', text: creditText(lines[at] ?? '') }))
  // In a wrapped text, a line may begin in mid-sentence.
  const isCredit = ({ text }: (typeof near)[number]) => /^\P{Ll}/u.test(text) && CREDIT_RE.test(text)
  const others = near.filter((each) => !isCredit(each))
  const words = others.map(({ line }) => line).join('\n')
  const isBareAddress = ({ text }: (typeof near)[number], n: number) =>
    ADDRESS_RE.test(text) && !leadsOn(others[n - 1]?.line) && !isAuthors(text, words)
  const gone = new Set([...near.filter(isCredit), ...others.filter(isBareAddress)].map(({ at }) => at))
  return changed(
    endedLines(lines.filter((_, at) => !gone.has(at))),
    lines.filter((_, at) => gone.has(at)),
  )
}

/**
 * The lines of each paragraph, where an indent begins one or a short line ends it. Verse may stand in, too. A title or a row
 * of marks may have the text right below.
 */
function partsOf(block: readonly string[], layout: Layout): string[][] {
  const parts: string[][] = []
  let above: string | undefined
  for (const line of block) {
    const isAlone = isRowOfMarks(unmarked(line)) || headingLevel(line) > 0
    // Verse stands in from the margin as a whole.
    const isAlike = layout.indent !== '' && indentOf(line) === indentOf(above ?? '')
    const fromMargin = layout.indent === '' || (indentOf(line) === '' && isIndented(above ?? '', layout))
    const goesOn = !beginsParagraph(above ?? '', line, layout) && (isAlike || fromMargin)
    if (above === undefined || isAlone || !goesOn) parts.push([line])
    else parts.at(-1)?.push(line)
    above = isAlone ? undefined : line
  }
  return parts
}

/** The lines that a paragraph really has, each as the pieces into which it was broken. */
function linesIn(paragraph: readonly string[], layout: Layout, format: BookFormat): string[][] {
  const [first = '', ...others] = paragraph
  // "It was in / 1902. He had been" is no list.
  const isInSentence = (line: string, above: string) =>
    LIST_ITEM.test(line) && isBroken(above, line, layout) && !endsSentence(above)
  const isWords = (line: string, at: number) => isProseLine(line) || isInSentence(line, paragraph[at] ?? '')
  if (!(isProseLine(first) || LIST_ITEM.test(first)) || !others.every(isWords)) return paragraph.map((line) => [line])
  const fitsMore = others.filter((line, at) => !isBroken(paragraph[at] ?? '', line, layout)).length
  // Lines of verse may happen to be as long, but not all of them. They begin with capitals, and may stand in.
  const hasSentence = others.some((line) => /^\P{L}*\p{Ll}/u.test(line))
  const standsIn = !layout.indent && /^\s/.test(first)
  const isRagged = layout.isRagged || endsInShortLines(layout)
  const isVerse = !hasSentence && (others.length > 2 ? fitsMore > 0 : standsIn)
  const lines = [[first]]
  for (const [at, line] of others.entries()) {
    const above = paragraph[at] ?? ''
    // Where a scan has cut most of them, it may also have cut a short one.
    const isCut = isBroken(above, line, layout) || (isRagged && !endsSentence(above))
    const runsOn = isCut && !endsInHardBreak(above, format)
    if (runsOn && !isVerse && 2 * fitsMore <= others.length) lines.at(-1)?.push(line)
    else lines.push([line])
  }
  return lines
}

function withoutIndent(line: string, layout: Layout): string {
  return isIndented(line, layout) ? line.trimStart() : line
}

export const brokenLines: Rule = (lines, { format, layout }) => {
  if (layout.width === undefined) return undefined
  const found: string[] = []
  let count = 0
  // In Markdown, a blank line parts the paragraphs. An indent would now mean code.
  const isParted = layout.gap === 0 && format === 'markdown'
  const blocks = blocksOf(lines).flatMap((block) =>
    partsOf(block.lines, layout).map((part, at) => {
      const joined = linesIn(part, layout, format).map((pieces) => joinLines(pieces, layout))
      if (joined.length < part.length) found.push(joined[0] ?? '')
      count += part.length - joined.length
      const gap = (at === 0 ? block.gap : 0) + Number(isParted && (at > 0 || block.gap > 0))
      return { ...block, gap, lines: isParted ? joined.map((line) => withoutIndent(line, layout)) : joined }
    }),
  )
  return changed(linesOf(blocks, lines), found, count)
}

export const blankLines: Rule = (lines, { format, layout }) => {
  if (format !== 'classic' || layout.gap === 0) return undefined
  const blocks = blocksOf(lines)
  const later = blocks.slice(1)
  if (later.length < 3) return undefined
  let count = 0
  for (const [above, block] of later.entries()) {
    const gone = headingLevel(blocks[above]?.lines.at(-1)) ? block.gap : 1
    block.gap -= gone
    count += gone
  }
  return changed(
    endedLines(linesOf(blocks, lines)),
    later.map((block) => block.lines[0] ?? ''),
    count,
  )
}
