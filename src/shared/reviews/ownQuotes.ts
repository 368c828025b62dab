// An AI app writes straight quotes, whatever it has read. They become those of the page.

import { curlQuotes, straightQuotes } from '../book/text/quotes'
import { LOOKS, looksAt, type ReadBlock } from '../pageHtml/pageBlocks'
import { groupsOf } from '../values'
import type { Change } from './text/lines'
import { findPlaces } from './text/locate'
import { wordDiff } from './text/wordDiff'

const STRAIGHT = /["']/g
const QUOTE = /["“”„'‘’‚]/g
/** In any language. French has spaces within the marks. */
const QUOTATION = /(["“”„»]|«\s?)[^"“”„«»\n]+?(\s?»|["“”«])/g

/** Of the same length. Stars may stand between a quote and its word. */
function curly(text: string): string {
  const curled = curlQuotes(text.replaceAll('*', '')).match(QUOTE)?.values()
  return text.replace(QUOTE, (quote) => curled?.next().value ?? quote)
}

const mostOf = (found: string[]) => groupsOf(found, (one) => one).sort((a, b) => b.length - a.length)[0]?.[0]

/** By the curly quotes, the page's own. */
function styleOf(blocks: readonly ReadBlock[]): Record<string, string> {
  const text = blocks.flatMap(({ text, looks }) => (looks.includes(LOOKS.code) ? [] : text)).join('\n')
  const pairs = [...text.matchAll(QUOTATION)].map(([, open, close]) => `${open}\n${close}`)
  // A letter may open one in each paragraph, and close only the last.
  const marks = mostOf(pairs.filter((pair) => pair !== '“\n“'))
  const single = mostOf(text.match(/['‘’]/g) ?? [])
  const [open = '', close = ''] = (marks ?? (single === "'" ? '"\n"' : '“\n”')).split('\n')
  const isStraight = (single ?? open.replace('"', "'")) === "'"
  return { '“': open, '”': close, ...(isStraight && { '‘': "'", '’': "'" }) }
}

/** For the changes of one page: its quotes in the old words, and in the new ones for those that are straight. None in code. */
export function ownQuotes(blocks: readonly ReadBlock[]): (change: Change) => Change {
  const own = styleOf(blocks)
  return (sent) => {
    const places = (sent.find + sent.replace).search(STRAIGHT) >= 0 ? findPlaces(blocks, sent.find) : []
    if (!places[0] || places.some((place) => looksAt(blocks, place).includes(LOOKS.code))) return sent
    const was = straightQuotes(sent.find)
    const find = places.find(({ original }) => straightQuotes(original) === was)?.original ?? sent.find
    const curled = curly(sent.replace)
    let [before, after] = [0, 0]
    const parts = wordDiff(was, straightQuotes(sent.replace)).map(({ type, text: { length } }) => {
      const [old, start] = [find.slice(before, before + length), after]
      if (type !== 'ins') before += length
      if (type === 'del') return ''
      after += length
      const now = sent.replace.slice(start, after)
      if (type === 'same') return now.search(STRAIGHT) < 0 ? now : old
      return now.replace(STRAIGHT, (quote, at: number) => {
        const mark = curled[start + at] ?? quote
        return own[mark] ?? mark
      })
    })
    return { find, replace: parts.join('') }
  }
}
