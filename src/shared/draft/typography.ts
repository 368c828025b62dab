// The clean-up rules that change signs inside a line: quotes, dashes and underscores.

import { LINE_MARKS } from './lines'
import { changed, type Rule } from './ruleResult'

const TAG = '<[^<>]*>'
const LINK_TARGET = String.raw`\]\((?:[^()]|\([^()]*\))*\)`
const WORD_LIKE = String.raw`\x60[^\x60]*\x60|\{\{\w+\}\}|\b(?:https?:\/\/|www\.)(?:[^\s<>"]*[\w/])?|\\["'-]|<!--`
/** What no rule may change. The group makes `split` return these at the odd places. */
const UNTOUCHED = new RegExp(`(${LINE_MARKS.source}|${TAG}|${LINK_TARGET}|${WORD_LIKE})`)
/** A table's row, a comment, or the definition of a link's address */
const SKIPPED = /^\s*(\||<!--)|^ {0,3}\[[^\]^]+\]:\s*\S+(\s+["'(].*)?\s*$/

const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u
const OPENS_AFTER = /^$|[\s([{“\u2013-\u2018]/

/** Changes pieces at the even places, and returns how many signs it replaced. */
type Change = (pieces: string[]) => number

function inText(concerned: RegExp, change: Change): Rule {
  return (lines) => {
    let count = 0
    let first: string | undefined
    const result = lines.map((line) => {
      if (!concerned.test(line) || SKIPPED.test(line)) return line
      const pieces = line.split(UNTOUCHED)
      const replaced = change(pieces)
      if (replaced > 0) first ??= line
      count += replaced
      return pieces.join('')
    })
    return changed(result, first ? [first] : [], count)
  }
}

function replacing(pattern: RegExp, replacement: (match: string) => string): Change {
  return (pieces) => {
    let count = 0
    for (let at = 0; at < pieces.length; at += 2) {
      pieces[at] = (pieces[at] ?? '').replace(pattern, (match) => {
        count++
        return replacement(match)
      })
    }
    return count
  }
}

/** What a reader sees of a piece beside a quotation mark: nothing of emphasis and tags, and a word for code. */
function seen(piece: string, at: number): string {
  if (at % 2 === 0) return piece.replace(/[*_]|~~/g, '')
  if (/\s$|^<\/?(br|p|div|li|td|th|h\d|blockquote)\b/i.test(piece)) return ' '
  return /^[<\]]/.test(piece) ? '' : 'x'
}

function curlQuotes(pieces: string[]): number {
  const text = pieces.map(seen).join('')
  const marks = [...text.matchAll(/["']/g)].map(({ index }) => index)
  const lastClosing = [...text.matchAll(/(?<=[\p{L}\p{N}.,!?…”"])'(?![\p{L}\p{N}])/gu)].at(-1)?.index ?? -1
  const curled: string[] = []
  for (const [n, at] of marks.entries()) {
    const before = (marks[n - 1] === at - 1 ? curled.at(-1) : text[at - 1]) ?? ''
    const after = text.slice(at + 1, at + 3)
    // Speech that breaks off ends in a dash too.
    const breaksOff = /[\u2013-\u2015]/.test(before) && /^($|[\s,.;:!?)])/.test(after)
    const opens = OPENS_AFTER.test(before) && !breaksOff
    if (text[at] === '"') curled.push(opens ? '“' : '”')
    else {
      const startsWord = after.startsWith('"') || (LETTER_OR_DIGIT.test([...after][0] ?? '') && !/^\d/.test(after))
      curled.push(opens && startsWord && lastClosing > at ? '‘' : '’')
    }
  }
  let next = 0
  return replacing(/["']/g, (mark) => curled[next++] ?? mark)(pieces)
}

const closeDashes = replacing(/(?:^|(?<=\S)\s*)(?<!-)-{2,3}(?!-)\s*(?=\S)/g, () => '—')
// A dash counts as a word's edge: `closeDashes` has just taken the spaces round it. Underscores that were typed into Word
// or on a page are escaped.
const starItalics = replacing(/(?<=^|[\s([“"‘'—])(\\?)_(?!\s)[^_]+(?<![\s\\])\1_(?=$|[\s.,;:!?)\]”"’'—])/g, (span) =>
  span.replace(/^\\?_|\\?_$/g, '*'),
)

export const quotes = inText(/["']/, curlQuotes)
// A line of nothing but hyphens, bars and colons is a rule, or the underline of a table's header.
export const dashes = inText(/^(?![\s|:-]*$).*--/s, closeDashes)
export const underscores = inText(/_/, starItalics)
