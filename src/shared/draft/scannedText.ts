// The clean-up rules for what scanning and download sites leave in a text.

import type { BookFormat } from '../book/formats'
import { median, quantile } from '../values'
import {
  beginsParagraph,
  endsInShortLines,
  goesOnOverPage,
  isBroken,
  isIndented,
  isOneSentence,
  type Layout,
} from './layout'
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
import { FULL_PAGE, printedLines } from './printedPages'
import { changed, excerpt, MAX_SAMPLES, type Rule } from './ruleResult'
import { headingForm, readsLikeSubtitle } from './titles'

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

/** Makes one line of them, and mends the words that were split at a line's end. */
function joinLines(lines: readonly string[], { hasWholeWords }: Layout): string {
  const pieces = lines.map((line, at) => {
    const text = at === 0 ? line : line.trimStart()
    const next = lines[at + 1]
    if (next === undefined) return text
    const head = text.trimEnd()
    const isDivided = /[a-z]-$/i.test(head.slice(-2)) && /^\s*[a-z]/.test(next)
    return isDivided ? head.slice(0, hasWholeWords ? undefined : -1) : `${head} `
  })
  return pieces.join('')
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

interface PageEnd {
  /** The positions of the first line below the story, and of the line where it goes on. */
  from: number
  to: number
  number?: string
  /** The empty lines around the number. */
  gap: number
  /** How many lines stand on the page above, where a form feed tells. */
  length?: number
}

function pageEnds(lines: readonly string[], numbers: ReadonlySet<number>): PageEnd[] {
  const ends: PageEnd[] = []
  let from = 0
  let length = 0
  for (let to = 0; to <= lines.length; to++) {
    if (to < lines.length && (numbers.has(to) || isBlank(lines[to]))) continue
    const between = lines.slice(from, to)
    const isTop = lines.slice(from, to + 1).some((line) => line.startsWith('\f'))
    const number = between.findLast((_, at) => numbers.has(from + at))
    const gap = between.filter(isBlank).length
    if (isTop || number !== undefined) ends.push({ from, to, number, gap, length: isTop ? length : undefined })
    length = isTop ? 1 : length + 1
    from = to + 1
  }
  return ends
}

export const pageNumbers: Rule = (lines, { layout }) => {
  const numbers = printedLines(lines, layout)
  const ends = pageEnds(lines, numbers)
  const samples = ends.flatMap(({ from, to, number }) =>
    number === undefined ? [] : sampleOf(lines[from - 1] ?? '', number, lines[to] ?? ''),
  )
  const usualGap = quantile(
    ends.map(({ gap }) => gap),
    1 / 3,
  )
  const full = FULL_PAGE * median(ends.flatMap(({ length }) => length ?? []))
  // Else the author has begun each page.
  const areFilled = ends.some(({ from, to }) => isOneSentence(lines[from - 1], lines[to]))
  // A line is held as the pieces that it will be joined from, since a sentence may run over any number of pages.
  const kept: string[][] = []
  let done = 0
  for (const { from, to, gap, length } of ends) {
    for (const line of lines.slice(done, from)) kept.push([line])
    const above = kept.at(-1)
    const line = lines[to]?.replace(/^\f+/, '') ?? ''
    done = to + 1
    const isTitle = headingForm(line.trim()) !== undefined || readsLikeSubtitle(line.trim())
    const isHeaded = isTitle && !isOneSentence(line, lines[to + 1])
    if (above && areFilled && !isHeaded && goesOnOverPage(above.at(-1) ?? '', line, layout)) {
      // Wrapped lines are joined with all others.
      if (length === undefined || layout.width === undefined) above.push(line)
      else kept.push([line])
    } else {
      const isNew = length !== undefined && (!areFilled || length < full || isHeaded)
      const blanks = length === undefined ? Math.max(gap - usualGap, layout.gap) : isNew ? gap : layout.gap
      kept.push(...Array(blanks).fill(['']), [isNew ? `\f${line}` : line])
    }
  }
  for (const line of lines.slice(done)) kept.push([line])
  return {
    lines: kept.map((pieces) => joinLines(pieces, layout)),
    count: numbers.size,
    samples: samples.slice(0, MAX_SAMPLES),
  }
}

function sampleOf(before: string, number: string, after: string): string {
  const words = (line: string, from: number, to?: number) =>
    excerpt(line.trim().split(' ').slice(from, to).join(' '), 40)
  return `…${words(before, -4)} [${unmarked(number)}] ${words(after, 0, 4)}…`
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
