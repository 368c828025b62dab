// An AI app cuts bare words. The signs, spaces and line breaks around them that nothing needs any more go along.

import { LOOKS, type ReadBlock } from '../../shared/pageHtml/pageBlocks'
import { type FindPlace, OBJECT } from '../../shared/reviews/text/locate'
import { endsSentence } from '../../shared/reviews/text/sentenceGaps'
import { type Range, type Seam, seamAt } from './seam'

/** In its paragraph, without the spaces around its words. */
interface Cut extends Range {
  at: FindPlace
}

/** What goes for each cut among the changes of a page, of which some move words. What other changes quote is left to them. */
export function wholeCuts(
  blocks: readonly ReadBlock[],
  changes: readonly { at: FindPlace; replace: string; moves: boolean }[],
): Map<FindPlace, FindPlace> {
  const whole = new Map<FindPlace, FindPlace>()
  const cuts = changes.flatMap(({ at, replace }) => (replace || !at.original.trim() ? [] : at))
  const moving = new Set(changes.flatMap(({ at, moves }) => (moves ? at : [])))
  const others = changes.flatMap(({ at, replace }) => (replace ? at : []))
  for (const block of blocks) {
    const { pos, text } = block
    const inText = cuts.filter(({ from, to }) => pos <= from && to <= pos + text.length)
    for (const series of seriesOf(block, inText)) {
      const words = withFootnotes(block, { from: series[0].from, to: series.at(-1)?.to ?? 0 })
      const free = {
        from: Math.max(0, ...others.flatMap(({ to }) => (to - pos <= words.from ? to - pos : []))),
        to: Math.min(text.length, ...others.flatMap(({ from }) => (from - pos >= words.to ? from - pos : []))),
      }
      const { lead, ...seam } = linesAt(block, words) ?? seamAt(text, words, free, series.slice(1))
      let from = Math.max(seam.from, free.from)
      for (const [index, { at }] of series.entries()) {
        const next = series[index + 1]
        const to = next ? Math.max(from, text.slice(0, next.from).search(lead)) : Math.min(seam.to, free.to)
        whole.set(at, { from: pos + from, to: pos + to, original: text.slice(from, to) })
        from = to
      }
    }
    const goes = inText.toSorted((a, b) => a.from - b.from)
    const ranges = goes.map((at) => whole.get(at) ?? at)
    const areMoved = goes.every((at) => moving.has(at))
    if (!isAllOf(block, [...goes, ...ranges], areMoved)) continue
    for (const [index, at] of goes.entries()) {
      const from = index > 0 ? (ranges[index]?.from ?? pos) : pos
      const to = ranges[index + 1]?.from ?? pos + text.length
      whole.set(at, { from, to, original: text.slice(from - pos, to - pos) })
    }
  }
  return whole
}

/** Whether they leave nothing of a paragraph but what goes along: the marks of footnotes, and whatever stands by words that move. */
function isAllOf({ pos, text, looks }: ReadBlock, cuts: readonly Range[], areMoved: boolean): boolean {
  const isCut = (at: number) => cuts.some(({ from, to }) => from <= at && at < to)
  const goesAlong = (sign: string, at: number) =>
    !sign.trim() || (sign === OBJECT && (areMoved || looks[at] === LOOKS.footnote))
  return text.split('').every((sign, at) => isCut(pos + at) || goesAlong(sign, at))
}

const startsLine = ({ looks }: ReadBlock, at: number) => at === 0 || looks[at - 1] === LOOKS.lineBreak

/** Whole sentences take the marks of their footnotes along, which may stand before the full stop. */
function withFootnotes({ text, looks }: ReadBlock, { from, to }: Range): Range {
  let end = to
  while (looks[end] === LOOKS.footnote) end++
  const areWhole = endsSentence(text.slice(0, from)) && endsSentence(text.slice(0, to) + text.charAt(end))
  return { from, to: areWhole ? end : to }
}

/** Cuts with only a comma, a stop or the like between them are settled as one, and so are the lines of a verse. */
function seriesOf(block: ReadBlock, cuts: readonly FindPlace[]): [Cut, ...Cut[]][] {
  const all: [Cut, ...Cut[]][] = []
  for (const at of cuts.toSorted((a, b) => a.from - b.from)) {
    const from = at.from - block.pos + at.original.search(/\S/)
    const cut = { from, to: from + at.original.trim().length, at }
    const series = all.at(-1)
    const areLines = series && startsLine(block, series[0].from) && startsLine(block, from)
    const between = block.text.slice(series?.at(-1)?.to, areLines ? from - 1 : from)
    if (series && /^[\s,;:.!?…—–-]*$/.test(between)) series.push(cut)
    else all.push([cut])
  }
  return all
}

/** With whole lines of a verse goes the line break behind them, or the one before where only lines above are left. */
function linesAt(block: ReadBlock, { from, to }: Range): Seam | undefined {
  const { text } = block
  const end = to + (/^[,;:.!?…—–]*/.exec(text.slice(to))?.[0].length ?? 0)
  if (!startsLine(block, from) || (end < text.length && !startsLine(block, end + 1))) return undefined
  const isLast = from > 0 && end === text.length
  return isLast ? { from: from - 1, to: end, lead: /\uFFFC$/ } : { from, to: Math.min(end + 1, text.length), lead: /$/ }
}
