// The clean-up rules that change signs inside a line: quotes, dashes and underscores.

import { curlQuotes } from '../book/text/quotes'
import { LINE_MARKS } from './lines'
import { changed, type Rule } from './ruleResult'

const TAG = '<[^<>]*>'
const LINK_TARGET = String.raw`\]\((?:[^()]|\([^()]*\))*\)`
const WORD_LIKE = String.raw`\x60[^\x60]*\x60|\{\{\w+\}\}|\b(?:https?:\/\/|www\.)(?:[^\s<>"]*[\w/])?|\\["'-]|<!--`
/** What no rule may change. The group makes `split` return these at the odd places. */
const UNTOUCHED = new RegExp(`(${LINE_MARKS.source}|${TAG}|${LINK_TARGET}|${WORD_LIKE})`)
/** A table's row, a comment, or the definition of a link's address */
const SKIPPED = /^\s*(\||<!--)|^ {0,3}\[[^\]^]+\]:\s*\S+(\s+["'(].*)?\s*$/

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
        const made = replacement(match)
        if (made !== match) count++
        return made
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

function curlPieces(pieces: string[]): number {
  const text = pieces.map(seen).join('')
  const curled = curlQuotes(text)
  const quotes = text.matchAll(/["']/g)
  return replacing(/["']/g, (quote) => curled[quotes.next().value?.index ?? -1] ?? quote)(pieces)
}

const closeDashes = replacing(/(?:^|(?<=\S)\s*)(?<!-)-{2,3}(?!-)\s*(?=\S)/g, () => '—')
// A dash counts as a word's edge: `closeDashes` has just taken the spaces round it. Underscores that were typed into Word
// or on a page are escaped.
const starItalics = replacing(/(?<=^|[\s([“"‘'—])(\\?)_(?!\s)[^_]+(?<![\s\\])\1_(?=$|[\s.,;:!?)\]”"’'—])/g, (span) =>
  span.replace(/^\\?_|\\?_$/g, '*'),
)

export const quotes = inText(/["']/, curlPieces)
// A line of nothing but hyphens, bars and colons is a rule, or the underline of a table's header.
export const dashes = inText(/^(?![\s|:-]*$).*--/s, closeDashes)
export const underscores = inText(/_/, starItalics)
