// Makes Markdown of a plain text that reads as it was typed.

import { unindented } from './checks'
import { applyCleanup } from './cleanup'
import type { CleanupRuleId } from './cleanupRules'
import { isBroken, isTight, type Layout } from './layout'
import {
  blocksOf,
  endsInBackslash,
  endsSentence,
  isBlank,
  isProseLine,
  isRowOfMarks,
  LIST_ITEM,
  maskText,
  unmarked,
} from './lines'

const USUAL_TAG = String.raw`(?:em|strong|[ibusp]|su[bp]|[bh]r|h\d|div|span|center|small|blockquote)\s*/?>`
const WORDS_IN_BRACKETS = new RegExp(String.raw`(?<!\\)<(?=[a-z][a-z\d-]*[\s>])(?!${USUAL_TAG}|[^<>=]*=)`, 'gi')

const SPEECH = /(?<=^\s*)[-*](?=\s.*\p{L})/u

function numberAt(line = ''): number {
  return Number(/^\s*(\d+)[.)]\s/.exec(line)?.[1] ?? Number.NaN)
}

/** False for a paragraph that begins with a number, as in "17. How it went on". A list counts on, and not from 1918. */
function isInList(line: string, beside: readonly (string | undefined)[]): boolean {
  const number = numberAt(line)
  return Number.isNaN(number) || (number < 100 && beside.some((other) => Math.abs(numberAt(other) - number) === 1))
}

/**
 * Markdown takes "<Can you hear me>" for a tag, `this' and whatever follows "~~~" for code, "[TOM]: Yes." for the address
 * of a link, and "- Hello, she said." and "1918. It rained." for lists.
 */
function withSignsEscaped(text: string): string {
  const { lines, unmask } = maskText(text.replace(/^[^\S\n]*(?=~{3})/gm, '$&\\'))
  const escaped = lines.map((line) =>
    line
      .replace(WORDS_IN_BRACKETS, '\\<')
      .replace(/(?<!\\)`/g, '\\`')
      .replace(/^\s*(?=\[[^\]^][^\]]*\]:)/, '$&\\'),
  )
  const blocks = blocksOf(escaped)
  for (const [place, { at, lines: block }] of blocks.entries()) {
    const [first = '', ...others] = block
    const beside = [blocks[place - 1]?.lines[0], blocks[place + 1]?.lines[0]]
    for (const [n, line] of block.entries())
      if (!isInList(line, [block[n - 1], block[n + 1], ...beside])) escaped[at + n] = line.replace(/\d+/, '$&\\')
    const isSpeech = SPEECH.test(first) && endsSentence(others.at(-1) ?? first) && others.every(isProseLine)
    if (isSpeech) escaped[at] = first.replace(SPEECH, '\\$&')
  }
  return unmask(withRowsApart(escaped))
}

/** Right under a paragraph, Markdown would take a scene break for the line that makes a heading of it. */
function withRowsApart(lines: readonly string[]): string[] {
  return lines.flatMap((line, at) => {
    if (!isRowOfMarks(unmarked(line))) return line
    const gap = (neighbour?: string) => (isBlank(neighbour) ? [] : [''])
    return [...gap(lines[at - 1]), line, ...gap(lines[at + 1])]
  })
}

/**
 * Markdown runs lines together, and makes one gap of any number of blank lines. Where each line is a paragraph, it needs a
 * blank line below.
 */
export function withLineBreaks(text: string, layout: Layout): string {
  const { lines: typed, unmask } = maskText(text)
  const tight = isTight(layout)
  // Markdown takes a typed indent for code.
  const lines = unindented(typed)
  const isWords = (line = '') => isProseLine(line) && /\p{L}/u.test(line)
  let above = ''
  for (const { at, gap, lines: block } of blocksOf(lines)) {
    // Many an author sets scenes apart by no more than this.
    if (gap > layout.gap && isWords(above) && isWords(block[0])) lines[at - 1] = `${gap > 1 ? '' : '\n'}<p></p>\n`
    above = block.at(-1) ?? ''
    for (const [n, line] of block.entries()) {
      const next = block[n + 1]
      // A stanza may begin with its number.
      const isText = isProseLine(line) || (n === 0 && LIST_ITEM.test(line))
      if (next === undefined || !isText || !isProseLine(next) || endsInBackslash(line)) continue
      if (tight) lines[at + n] = `${line}\n`
      else if (!isBroken(typed[at + n] ?? '', next, layout)) lines[at + n] = `${line.trimEnd()}\\`
    }
  }
  return unmask(lines)
}

/** `rules` are applied to its lines, and then to the Markdown. */
export function fromPlainText(
  text: string,
  rules: readonly CleanupRuleId[],
  isChapter: boolean,
  layout: Layout,
): string {
  const joins = layout.width !== undefined && rules.includes('brokenLines')
  const unbroken = joins ? applyCleanup(text, 'markdown', ['brokenLines'], isChapter, layout).text : text
  // The paragraphs now have a blank line above them.
  const now = joins ? { gap: layout.gap || 1, indent: '' } : layout
  const markdown = withLineBreaks(withSignsEscaped(unbroken), now)
  return applyCleanup(
    markdown,
    'markdown',
    rules.filter((id) => id !== 'brokenLines'),
    isChapter,
    now,
  ).text
}
