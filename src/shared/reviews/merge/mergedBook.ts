// What the author and her editor have made of the same book, as one.
//
// Each text is a row of passages: a sentence, or several that became one. A passage is the same one in all three texts,
// wherever it stands, so what is moved, parted or joined needs no rule of its own. Her row stays, and takes what he has
// deleted, added and moved. Two passages that come to stand side by side are one paragraph if they are for whoever has changed
// that. Where both have changed the same words, hers stay, and his are told.

import { cached, groupBy } from '../../values'
import { areSame, PARAGRAPH_BREAK } from '../text/lines'
import { commonBase } from './commonBase'
import { areTogether, areTogetherIn, type Cluster, isStart, mainOf, mergedOrder, movedIn, startOf } from './mergedOrder'
import { mergedPassages, type Told } from './mergedPassages'
import { type Passage, partedLine, passagesIn, SIDES, type Side, sentencesOf, textOf } from './passages'

/** The pages of each text, as paragraphs. */
type Texts = Record<Side, readonly (readonly string[])[]>

/**
 * A passage that goes to another page of hers, or elsewhere on its own: in her words, and in those that it has there. Or a few
 * words that go from one passage to another.
 */
export interface Moved {
  from: number
  to: number
  hers: string
  now: string
}

export interface Merged {
  pages: string[][]
  /** For each of their paragraphs, what stood there in hers. */
  before: (string | undefined)[][]
  moved: Moved[]
  told: Told[]
}

interface More {
  /**
   * The pages as they were first sent, if he has returned them since. What she has as it was then she has kept when he had changed
   * it, and not changed herself. What he makes of it now is offered.
   */
  sent?: readonly (readonly string[])[]
  /** Her paragraphs in lists, quotations and tables, where what she adds belongs to what stands beside it. */
  listed?: ReadonlySet<string>
  /** She has had his text, and may have corrected what he has added. */
  knowsHis?: boolean
}

export function mergedBook(all: Texts, { sent = [], listed = new Set(), knowsHis }: More = {}): Merged {
  // Most reviews change a few pages of many. The others stay as they are.
  const isSame = all.was.map((was, page) => SIDES.every((side) => areSame(was, all[side][page] ?? [])))
  const changed = (pages: Texts[Side]) => pages.map((lines, page) => (isSame[page] ? [] : lines))
  const given = { was: changed(all.was), his: changed(all.his), hers: changed(all.hers) }
  const texts = { ...given, was: commonBase(given, changed(sent)) }
  const starts = texts.was.map((_, page) => startOf(page))
  const parted = cached(partedLine)
  const sentencesIn = (side: Side) => sentencesOf(texts[side], parted)
  const sentences = { was: sentencesIn('was'), his: sentencesIn('his'), hers: sentencesIn('hers') }
  const pageWhenSent = new Map(sentencesOf(changed(sent), parted).map(({ text, page }) => [text, page]))
  const passageOf = passagesIn(sentences, knowsHis)
  function rowOf(side: Side): Passage[] {
    const onPages = groupBy(sentences[side], ({ page }) => page)
    const passages = starts.flatMap((start, page) => [
      start,
      ...(onPages.get(page) ?? []).map((sentence) => passageOf.get(sentence) as Passage),
    ])
    return [...new Set(passages)]
  }
  const rows = { was: rowOf('was'), his: rowOf('his'), hers: rowOf('hers') }
  const isKept = ({ hers }: Passage) => pageWhenSent.get(textOf(hers)) === hers[0]?.page
  const lines = texts.hers.flat()
  const isListed = ({ hers }: Passage) => listed.has(lines[hers[0]?.paragraph ?? -1] ?? '')
  const { words, told, moved } = mergedPassages([...new Set(passageOf.values())], all.was.flat(), pageWhenSent)
  const order = mergedOrder(rows, isListed, isKept)
  const row = order.flat()
  const pageOf = pagesIn(row)
  const moves = [
    ...[...movedIn(row, rows.hers)].map((one) => ({ from: one, to: one, hers: textOf(one.hers), now: words.get(one) })),
    ...moved.map(({ phrase, from, to }) => ({ from, to, hers: phrase, now: phrase })),
  ].flatMap(({ from, to, hers, now }): Moved | [] => {
    const [page, place] = [from.hers[0]?.page, pageOf.get(to)]
    return now && page !== undefined && place !== undefined ? { from: page, to: place, hers, now } : []
  })
  const pages = pagesOf(order, words, lines).map((own, page) =>
    isSame[page] ? (all.hers[page] ?? []).map((text) => ({ text, before: text })) : own,
  )
  return {
    pages: pages.map((lines) => lines.map(({ text }) => text)),
    before: pages.map((lines) => lines.map(({ before }) => before)),
    moved: moves,
    told,
  }
}

function pagesIn(row: readonly Passage[]): Map<Passage, number> {
  let page = -1
  return new Map(
    row.map((item) => {
      if (isStart(item)) page++
      return [item, page]
    }),
  )
}

/** The paragraphs that they make on each page. */
function pagesOf(
  order: readonly Cluster[],
  words: ReadonlyMap<Passage, string>,
  hers: readonly string[],
): { text: string; before?: string }[][] {
  const pages: { text: string; before?: string }[][] = []
  /** What tells whether the next cluster belongs to the last paragraph: of each cluster there, what he knows, if anything. */
  let paragraph: Passage[] = []
  for (const cluster of order) {
    const lines = pages.at(-1) ?? []
    const own = mainOf(cluster)
    if (isStart(own)) {
      pages.push([])
      paragraph = []
      continue
    }
    const said = cluster.filter((item) => words.get(item))
    if (said.length === 0) continue
    const last = paragraph.findLast((one) => areTogether(one, own) !== undefined)
    let isJoined = last && areTogether(last, own)
    if (!isJoined) paragraph = []
    // Where what is new stands tells nothing of the border between two that were there.
    if (own.was.length > 0) paragraph.push(own)
    else paragraph.unshift(own)
    for (const [index, item] of said.entries()) {
      if (index > 0) {
        isJoined = areTogetherIn('hers', said[index - 1] as Passage, item)
        // In a list, what follows may belong to a paragraph that she has added.
        if (!isJoined) paragraph.push(item)
      }
      const place = item.hers[0]?.paragraph ?? hers.length
      for (const [k, text] of (words.get(item) ?? '').split(PARAGRAPH_BREAK).entries()) {
        const last = isJoined && k === 0 ? lines.at(-1) : undefined
        if (last) last.text += leadOf(item) + text
        else lines.push({ text, before: hers[place + k] })
      }
    }
  }
  return pages
}

/** The white space before a passage that does not begin its paragraph. */
function leadOf(passage: Passage): string {
  const [was, his, hers] = SIDES.map((side) => passage[side][0]?.lead)
  const leads = his !== was ? [his, hers] : [hers, his]
  return leads.find((lead) => lead !== undefined && lead !== PARAGRAPH_BREAK) ?? ' '
}
