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
      .replace(/^(\s*\d{3,})(?=[.)]\s)/, '$1\\')
      .replace(/^\s*(?=\[[^\]^][^\]]*\]:)/, '$&\\'),
  )
  for (const { at, lines: block } of blocksOf(escaped)) {
    const [first = '', ...others] = block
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
