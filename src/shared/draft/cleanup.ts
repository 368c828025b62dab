// Runs the clean-up rules, and holds those that concern a chapter's shape: its title, indents and breaks.

import type { BookFormat } from '../book/formats'
import { hasTypedIndent, typedIndents, unindented, unmarkedTitle, withTitleMarked } from './checks'
import { type ByRule, CLEANUP_RULES, type CleanupRuleId } from './cleanupRules'
import { type Layout, layoutOf, repeatedBreaks } from './layout'
import {
  blocksOf,
  endedLines,
  endsSentence,
  headingFor,
  headingLevel,
  isBlank,
  isProseLine,
  isRowOfMarks,
  isWriteIn,
  maskText,
  plainTextOf,
  unmarked,
  withoutComments,
} from './lines'
import { labelledAddresses, withAddresses } from './linkLabels'
import { pageNumbers } from './printedPages'
import { changed, MAX_SAMPLES, type Rule, type RuleResult } from './ruleResult'
import { blankLines, brokenLines, credits, gutenberg } from './scannedText'
import { headingUnderline, readsLikeTitle } from './titles'
import { dashes, quotes, underscores } from './typography'

type Found = Omit<RuleResult, 'lines'>

const ORNAMENT_REACH = 3
const CHAPTER_LABEL = /^(chapter|part|book|prologue|epilogue|interlude)\b/i
const TITLE_WORD = /^[*_\s]*(chapter|part|book|prologue|epilogue|interlude|preface|introduction)(\b|_)/i
const NUMBERED_TITLE_RE = /^(\d{1,3})\.?\s+(\p{Lu}.*)$/u

/** A double rule ends something, such as a title. */
function isSceneBreak(row: string): boolean {
  return isRowOfMarks(row) && !/^=+$/.test(row)
}

/** Without its underline, a heading would be an ordinary paragraph. */
function isUnderline(lines: readonly string[], at: number, format: BookFormat): boolean {
  return format === 'markdown' && headingUnderline(lines[at], lines[at - 1], lines[at - 2]) !== undefined
}

function isTitleLine(line: string): boolean {
  return headingLevel(line) > 0 || (TITLE_WORD.test(unmarked(line)) && readsLikeTitle(withoutComments(line)))
}

const indents: Rule = (lines, { format }) =>
  format === 'classic' ? undefined : changed(unindented(lines), [lines.find(hasTypedIndent) ?? ''], typedIndents(lines))

const reindent: Rule = (lines, { format }) => {
  if (format !== 'classic') return undefined
  const isFlush = (line: string) => isProseLine(line) && !/^[\t ]/.test(line)
  return changed(
    lines.map((line) => (isFlush(line) ? `\t${line}` : line)),
    lines.filter(isFlush),
  )
}

const sceneBreaks: Rule = (lines, { format }) => {
  const sceneBreak = format === 'classic' ? ':c: * * *' : '---'
  const found: string[] = []
  const top = lines.findIndex((line) => !isBlank(withoutComments(line)))
  const crossed = repeatedBreaks(lines)
  const result = lines.flatMap((line, at) => {
    const row = unmarked(line).replace(/\s+/g, ' ')
    // At the top of a page, "#" is an empty title.
    if (
      !(isSceneBreak(row) || crossed.has(at)) ||
      at <= top ||
      line.trimEnd() === sceneBreak ||
      isUnderline(lines, at, format) ||
      (format === 'markdown' && isWriteIn(line))
    )
      return line
    const underText = format === 'markdown' && !isBlank(lines[at - 1])
    if (underText && !isBlank(lines[at + 1])) return line
    found.push(row)
    // Right under a line, hyphens would make a heading of it.
    return underText ? ['', sceneBreak] : sceneBreak
  })
  return changed(result, found)
}

function ornamentUnder(lines: readonly string[], title: number, format: BookFormat): number | undefined {
  for (let at = title + 1, seen = 0; at < lines.length && seen < ORNAMENT_REACH; at++) {
    const text = unmarked(lines[at] ?? '')
    if (isRowOfMarks(text) && !isUnderline(lines, at, format)) return at
    // Once the story has begun, a row of marks is a scene break.
    if (endsSentence(text)) return undefined
    if (text) seen++
  }
  return undefined
}

const ornaments: Rule = (lines, { format }) => {
  const gone = new Set<number>()
  const found: string[] = []
  for (const [title, line] of lines.entries()) {
    const at = isTitleLine(line) ? ornamentUnder(lines, title, format) : undefined
    const ornament = lines[at ?? -1] ?? ''
    if (at === undefined || (headingLevel(line) > 1 && format === 'markdown' && isWriteIn(ornament))) continue
    found.push(unmarked(ornament))
    gone.add(at)
    if (isBlank(lines[at - 1]) && isBlank(lines[at + 1])) gone.add(at + 1)
  }
  return changed(
    lines.filter((_, at) => !gone.has(at)),
    found,
  )
}

const titles: Rule = (lines, { layout }) => {
  const found = unmarkedTitle(lines, layout)
  return found && { lines: withTitleMarked(lines, layout), count: 1, samples: [found.title] }
}

/** Where a page of an open book can be cut. A draft's file is searched more thoroughly, by `splitBook`. */
function chapterStarts(lines: readonly string[]): { at: number; title: string }[] {
  const alone = blocksOf(lines)
    // What stands above the page's title is no chapter before it.
    .filter((block) => block.lines.some((line) => !isBlank(withoutComments(line))))
    .filter((block, index) => index > 0 && block.lines.length === 1)
    .map(({ at, gap, lines: [line = ''] }) => ({ at, gap, line }))
    .filter(({ line }) => !/^\s*<!--/.test(line))
  const labelled = alone.flatMap(({ at, line }) => {
    const isLabel = () => CHAPTER_LABEL.test(plainTextOf(line)) && readsLikeTitle(withoutComments(line))
    return headingLevel(line) === 1 || isLabel() ? { at, title: plainTextOf(line) } : []
  })
  const numbered = alone.flatMap(({ at, gap, line }) => {
    const [, number, title = ''] = (gap > 1 && NUMBERED_TITLE_RE.exec(unmarked(withoutComments(line)))) || []
    return number && readsLikeTitle(title) ? { at, title, number: Number(number) } : []
  })
  const countingUp = numbered.filter(
    ({ number }, n) => numbered[n - 1]?.number === number - 1 || numbered[n + 1]?.number === number + 1,
  )
  return labelled.concat(countingUp.length >= 3 ? countingUp : []).sort((a, b) => a.at - b.at)
}

const split: Rule = (lines) => {
  const starts = chapterStarts(lines)
  return { lines, count: starts.length, samples: starts.slice(0, MAX_SAMPLES).map(({ title }) => title) }
}

const RULES: Record<CleanupRuleId, Rule> = {
  gutenberg,
  credits,
  pageNumbers,
  brokenLines,
  blankLines,
  indents,
  reindent,
  sceneBreaks,
  ornaments,
  titles,
  quotes,
  dashes,
  underscores,
  split,
}
const FOR_CHAPTERS_ONLY: readonly CleanupRuleId[] = ['titles', 'split', 'reindent', 'blankLines', 'ornaments']

/** A file that holds several chapters is cut after these and before the others. */
export function isForWholeFile(id: CleanupRuleId): boolean {
  return id === 'gutenberg' || id === 'credits' || id === 'pageNumbers'
}

function rulesFor(chapter: boolean): CleanupRuleId[] {
  return CLEANUP_RULES.map(({ id }) => id).filter((id) => chapter || !FOR_CHAPTERS_ONLY.includes(id))
}

/** What each rule would change. All of them see the unchanged text. */
export function scanCleanup(text: string, format: BookFormat, chapter = true): ByRule<Found> {
  const { lines } = maskText(text)
  const context = { format, layout: layoutOf(lines) }
  const scan: ByRule<Found> = {}
  for (const id of rulesFor(chapter)) {
    const result = RULES[id](lines, context)
    if (result?.count) scan[id] = { count: result.count, samples: result.samples }
  }
  return scan
}

/**
 * Chains the rules in the table's order. `split` is left to `splitChapters`. `layout` is that of the manuscript from
 * which the text was cut.
 */
export function applyCleanup(
  text: string,
  format: BookFormat,
  rules: readonly CleanupRuleId[],
  chapter = true,
  layout?: Layout,
): { text: string; counts: ByRule<number> } {
  const masked = maskText(text)
  const context = { format, layout: layout ?? layoutOf(masked.lines) }
  const counts: ByRule<number> = {}
  let lines: readonly string[] = masked.lines
  for (const id of rulesFor(chapter)) {
    if (id === 'split' || !rules.includes(id)) continue
    const result = RULES[id](lines, context)
    if (!result?.count) continue
    lines = result.lines
    counts[id] = result.count
  }
  return { text: masked.unmask(lines), counts }
}

/** The first piece is what stands above the first start, and has no title. */
export function splitChapters(text: string, format: BookFormat = 'markdown'): { title: string; text: string }[] {
  const { lines, unmask } = maskText(text)
  const starts = chapterStarts(lines)
  if (starts.length === 0) return [{ title: '', text }]
  const addresses = format === 'markdown' ? labelledAddresses(text) : []
  const piece = (lines: readonly string[]) => withAddresses(unmask(endedLines(lines)), addresses)
  const later = starts.map(({ at, title }, index) => {
    const body = lines.slice(at + 1, starts[index + 1]?.at)
    const skipped =
      format === 'classic'
        ? Math.max(
            0,
            body.findIndex((line) => !isBlank(line)),
          )
        : 0
    return { title, text: piece([...headingFor(title, lines.slice(at, at + 1)), ...body.slice(skipped)]) }
  })
  return [{ title: '', text: piece(lines.slice(0, starts[0]?.at)) }, ...later]
}

/** What Prepare Manuscript makes of a page: one piece, or with `split` those of `splitChapters`. */
export function cleanedPieces(
  text: string,
  format: BookFormat,
  rules: readonly CleanupRuleId[],
  chapter: boolean,
): { pieces: { title: string; text: string }[]; counts: ByRule<number> } {
  const cuts = chapter && rules.includes('split')
  // A chapter's start is known by the blank lines round it, so they go only after the cut.
  const early = cuts ? rules.filter((id) => id !== 'blankLines') : rules
  const { text: cleaned, counts } = applyCleanup(text, format, early, chapter)
  if (!cuts) return { pieces: [{ title: '', text: cleaned }], counts }
  const pieces = splitChapters(cleaned, format)
  for (const piece of rules.includes('blankLines') ? pieces : []) {
    const closed = applyCleanup(piece.text, format, ['blankLines'])
    piece.text = closed.text
    if (closed.counts.blankLines) counts.blankLines = (counts.blankLines ?? 0) + closed.counts.blankLines
  }
  return { pieces, counts }
}
