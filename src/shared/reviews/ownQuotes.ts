// An AI app writes straight quotes, whatever it has read. Its new words get those of their page.

import { curlQuotes } from '../book/text/quotes'
import { LOOKS, looksAt, type ReadBlock } from '../pageHtml/pageBlocks'
import { groupsOf } from '../values'
import type { Change } from './lines'
import { findPlaces } from './locate'
import { wordDiff } from './wordDiff'

const QUOTE = /["“”„'‘’‚]/g
/** In any language. French has spaces within the marks. */
const QUOTATION = /(["“”„»]|«\s?)[^"“”„«»\n]+?(\s?»|["“”«])/g
const APOSTROPHE = /(?<=\p{L})['’](?=\p{L})/gu

/** Of the same length. Stars may stand between a quote and its word. */
function curly(text: string): string {
  const straight = text.replace(/[“”„]/g, '"').replace(/[‘’‚]/g, "'")
  const curled = curlQuotes(straight.replaceAll('*', '')).match(QUOTE)?.values()
  return straight.replace(QUOTE, (quote) => curled?.next().value ?? quote)
}

const mostOf = (found: string[]) => groupsOf(found, (one) => one).sort((a, b) => b.length - a.length)[0]?.[0]

/** Puts the page's own quotes in place of curly ones. Undefined if it has none. */
function styleOf(blocks: readonly ReadBlock[]): ((curled: string) => string) | undefined {
  const text = blocks.flatMap(({ text, looks }) => (looks.includes(LOOKS.code) ? [] : text)).join('\n')
  const marks = mostOf([...text.matchAll(QUOTATION)].map(([, open, close]) => `${open}\n${close}`))
  const apostrophe = mostOf(text.match(APOSTROPHE) ?? [])
  if (!marks && !apostrophe) return undefined
  const [open = '', close = ''] = (marks ?? (apostrophe === "'" ? '"\n"' : '“\n”')).split('\n')
  const isStraight = (apostrophe ?? open.replace('"', "'")) === "'"
  const own: Record<string, string> = { '“': open, '”': close, ...(isStraight && { '‘': "'", '’': "'" }) }
  return (curled) => curled.replace(QUOTE, (quote) => own[quote] ?? quote)
}

/**
 * For the changes of one page: with its quotes in the old and the new words. They stay as they were sent in code, and where
 * curly quotes are all that was asked for.
 */
export function ownQuotes(blocks: readonly ReadBlock[]): (change: Change) => Change {
  const inStyle = styleOf(blocks)
  return (sent) => {
    const { replace } = sent
    const places = inStyle && (sent.find + replace).search(QUOTE) >= 0 ? findPlaces(blocks, sent.find) : []
    if (!inStyle || !places[0] || places.some((place) => looksAt(blocks, place).includes(LOOKS.code))) return sent
    const [was, now] = [curly(sent.find), curly(replace)]
    const find = places.find(({ original }) => curly(original) === was)?.original ?? sent.find
    const straightIn = (text: string) => text.split(/["']/).length
    if (inStyle(now) === replace || (was === now && straightIn(replace) <= straightIn(find))) return { find, replace }
    let at = 0
    const parts = wordDiff(was, now).map(({ type, text }) => {
      if (type === 'ins') return inStyle(text)
      at += text.length
      return type === 'same' ? find.slice(at - text.length, at) : ''
    })
    return { find, replace: parts.join('') }
  }
}
