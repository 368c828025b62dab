// The clean-up rules for what scanning and download sites leave in a text.

import type { BookFormat } from '../book/formats'
import { fromRoman } from '../book/numbering/numerals'
import { isIndented } from './checks'
import {
  type Block,
  blocksOf,
  endedLines,
  endsInBackslash,
  endsSentence,
  headingLevel,
  isBlank,
  isProseLine,
  trimmedLines,
  unmarked,
  withoutComments,
} from './lines'
import { changed, excerpt, MAX_SAMPLES, type Rule } from './ruleResult'

const CREDIT_REACH = 12
const MAX_CREDIT_CHARS = 120
const CREDIT_WORD_RE =
  /\b(provided|downloaded|produced|brought to you|courtesy|transcribed|digiti[sz]ed|made available)\b/i
const SITE_RE =
  /\b[\w-]+\.(com|org|net|info)\b|(loyal|many)\s?books|standard\s?ebooks|global\s?grey|planet\s?ebook|librivox|feedbooks|wikisource|internet archive/i
/** The name of one site is also an everyday phrase. */
const EVERYDAY_PHRASE = /(?<!\b(by|from|of|at) )[Mm]any books/g

const MAX_STRAY_CHARS = 60
const CAPITALS = "[A-Z][A-Z .,'’?!:;-]{2,}"
const RUNNING_HEAD = new RegExp(String.raw`^(\d{1,4}\s+${CAPITALS}|${CAPITALS}\s+\d{1,4})$`)
const PAGE_NUMBER = /^(\d{1,4}|[-–—[(]+ *\d{1,4} *[-–—\])]+|(page|p\.) *\d{1,4})$/i

const ENDS_IN_YEAR = /(?<!\d)(1[5-9]|20)\d\d$/

const ONE_LINE_MIN_BLOCKS = 8
const ONE_LINE_SHARE = 0.75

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
function joinLines(lines: readonly string[]): string {
  const pieces = lines.map((line, at) => {
    const text = at === 0 ? line : line.trimStart()
    const next = lines[at + 1]
    if (next === undefined) return text
    const head = text.trimEnd()
    return /[a-z]-$/i.test(head.slice(-2)) && /^\s*[a-z]/.test(next) ? head.slice(0, -1) : `${head} `
  })
  return pieces.join('')
}

export const gutenberg: Rule = (lines) => {
  const markerAt = (marker: RegExp) => lines.findIndex((line) => marker.test(line))
  const start = markerAt(/^\s*\*{3}\s*START OF TH(E|IS) PROJECT GUTENBERG/i)
  const end = markerAt(/^\s*\*{3}\s*END OF TH(E|IS) PROJECT GUTENBERG/i)
  const headerEnd = end < 0 || start < end ? start : -1
  const markers = [headerEnd, end].flatMap((at) => lines[at] ?? [])
  return changed(trimmedLines(lines.slice(headerEnd + 1, end < 0 ? undefined : end)), markers)
}

function isSiteCredit(line: string): boolean {
  if (line.length > 2 * MAX_CREDIT_CHARS || withoutComments(line) !== line) return false
  const text = unmarked(line).replace(/^[\s–—*_-]+|[\s–—*_-]+$/g, '')
  // A character may well say where she downloaded something.
  if (text.length > MAX_CREDIT_CHARS || /^["“‘']/.test(text)) return false
  const namesSite = SITE_RE.test(text.replace(EVERYDAY_PHRASE, ''))
  return (namesSite && CREDIT_WORD_RE.test(text)) || /^(https?:\/\/|www\.)\S+$/i.test(text)
}

export const credits: Rule = (lines) => {
  const filled = lines.flatMap((line, at) => (isBlank(line) ? [] : at))
  const near = new Set([...filled.slice(0, CREDIT_REACH), ...filled.slice(-CREDIT_REACH)])
  const isCredit = (line: string, at: number) => near.has(at) && isSiteCredit(line)
  return changed(endedLines(lines.filter((line, at) => !isCredit(line, at))), lines.filter(isCredit))
}

export function looksLikePageNumber(line: string): boolean {
  const text = unmarked(line)
  // "LONDON, 1943" dates a scene. Hardly a book has that many pages.
  if (text.length > MAX_STRAY_CHARS || ENDS_IN_YEAR.test(text)) return false
  const isRoman = /^([ivxlc]{2,8}|[IVXLC]{2,8})$/.test(text) && fromRoman(text) !== undefined
  return isRoman || PAGE_NUMBER.test(text) || RUNNING_HEAD.test(text)
}

/** Tells the short lines that stand in the text more than once and end no sentence. */
function repeatedLines(lines: readonly string[]): (line: string) => boolean {
  const once = new Set<string>()
  const again = new Set<string>()
  for (const text of lines.map((line) => line.trim())) {
    if (text.length <= MAX_STRAY_CHARS && !endsSentence(text)) (once.has(text) ? again : once).add(text)
  }
  return (line) => again.has(line.trim())
}

export const pageNumbers: Rule = (lines, { format, isHeading }) => {
  const isStrayNumber = (line = '') => looksLikePageNumber(line) && !isHeading(line)
  const isRunningHead = repeatedLines(lines)
  // A row of marks, a heading, a running head or another page number is no half of a sentence.
  const isWords = (line: string) =>
    isProseLine(line) &&
    /[\p{L}\p{N}]/u.test(line) &&
    !looksLikePageNumber(line) &&
    !isHeading(line) &&
    !isRunningHead(line)
  const runsOn = (line: string, next: string) =>
    isWords(line) && isWords(next) && !endsSentence(line) && !endsInHardBreak(line, format)

  const samples: string[] = []
  let count = 0
  function note(before: string, number: string, after: string): void {
    if (count++ >= MAX_SAMPLES) return
    const words = (line: string, ...range: number[]) =>
      excerpt(
        line
          .trim()
          .split(' ')
          .slice(...range)
          .join(' '),
        40,
      )
    samples.push(`…${words(before, -4)} [${unmarked(number)}] ${words(after, 0, 4)}…`)
  }

  // A line is held as the pieces that it will be joined from, since a sentence may run over any number of pages.
  const blocks = blocksOf(lines).map((block) => ({ ...block, lines: block.lines.map((line) => [line]) }))
  const lastPiece = (held: readonly string[][]) => held.at(-1)?.at(-1) ?? ''
  const isStrayLine = (pieces: readonly string[]) => pieces.length === 1 && isStrayNumber(pieces[0])

  /** Drops a number. When a sentence ran on over it, `after` joins the last of `above`, and true is returned. */
  function drop(above: string[][], [number = '']: string[], after: string[] = []): boolean {
    const [before, next = ''] = [lastPiece(above), after[0]]
    note(before, number, next)
    if (!runsOn(before, next)) return false
    for (const piece of after) above.at(-1)?.push(piece)
    return true
  }

  const kept: typeof blocks = []
  for (let at = 0, block = blocks[0]; block; block = blocks[++at]) {
    const above = kept.at(-1)?.lines
    const [line = []] = block.lines
    const following = blocks[at + 1]?.lines ?? []
    if (!above || block.lines.length > 1 || !isStrayLine(line)) kept.push(block)
    else if (drop(above, line, following[0])) {
      for (const other of following.slice(1)) above.push(other)
      at++
    }
  }

  const joined = kept.map((block) => {
    const remaining: string[][] = []
    for (let at = 0, line = block.lines[0]; line; line = block.lines[++at]) {
      const after = block.lines[at + 1]
      if (!isStrayLine(line) || !isProseLine(lastPiece(remaining)) || !isProseLine(after?.[0])) remaining.push(line)
      else if (drop(remaining, line, after)) at++
    }
    return { ...block, lines: remaining.map(joinLines) }
  })
  return { lines: linesOf(joined, lines), count, samples }
}

/** Most of a paragraph's lines, without its last, are as long as a page's. A longer one may be a whole paragraph. */
export function fillPage(inner: readonly string[]): boolean {
  const full = inner.filter((line) => {
    const { length } = line.trim()
    return length >= 45 && (length <= 100 || !endsSentence(line))
  })
  return full.length * 10 >= inner.length * 7
}

/** They also end in mid-sentence. */
function isWrapped(inner: readonly string[]): boolean {
  return fillPage(inner) && inner.filter((line) => !endsSentence(line)).length * 10 >= inner.length * 6
}

function isBrokenParagraph(lines: readonly string[]): boolean {
  const indented = lines.slice(1).some((line) => /^\s/.test(line))
  return lines.length <= 12 && !indented && lines.slice(0, -1).every((line) => line.trim().length >= 40)
}

/** Where lines were wrapped and no blank line parts the paragraphs, an indent begins each. */
function paragraphsOf(block: Block, format: BookFormat): Block[] {
  const { at, gap, lines } = block
  const isWrappedText = lines.every((line, n) => n === 0 || isIndented(line) || fillPage(lines.slice(n - 1, n)))
  const starts = lines.flatMap((line, n) => (n === 0 || isIndented(line) ? n : []))
  if (!isWrappedText || starts.length === 1 || starts.length === lines.length) return [block]
  const isMarkdown = format === 'markdown'
  return starts.map((from, n) => ({
    at: at + from,
    gap: n === 0 ? gap : Number(isMarkdown),
    // There the indent would now mean code.
    lines: lines.slice(from, starts[n + 1]).map((line) => (isMarkdown ? line.trimStart() : line)),
  }))
}

export const brokenLines: Rule = (lines, { format }) => {
  const blocks = blocksOf(lines).flatMap((block) => paragraphsOf(block, format))
  const prose = blocks.filter((block) => block.lines.every(isProseLine))
  const longer = prose.filter((block) => block.lines.length > 1)
  const oneLinePerParagraph =
    prose.length >= ONE_LINE_MIN_BLOCKS && prose.length - longer.length >= ONE_LINE_SHARE * prose.length

  const found: string[] = []
  let count = 0
  for (const block of longer) {
    if (!isWrapped(block.lines.slice(0, -1)) && !(oneLinePerParagraph && isBrokenParagraph(block.lines))) continue
    const joined: string[] = []
    let from = 0
    for (const [at, line] of block.lines.entries()) {
      if (at < block.lines.length - 1 && !endsInHardBreak(line, format)) continue
      joined.push(joinLines(block.lines.slice(from, at + 1)))
      from = at + 1
    }
    if (joined.length < block.lines.length) found.push(joined[0] ?? '')
    count += block.lines.length - joined.length
    block.lines = joined
  }
  return changed(linesOf(blocks, lines), found, count)
}

export const blankLines: Rule = (lines, { format }) => {
  if (format !== 'classic') return undefined
  const blocks = blocksOf(lines)
  const later = blocks.slice(1)
  if (later.length < 3 || 2 * later.filter(({ gap }) => gap === 1).length < later.length) return undefined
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
