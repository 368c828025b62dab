// What each passage says with the changes of both.

import { cached, groupBy, tiedTogether } from '../../values'
import { bareText, phrasesIn, wordsIn } from '../text/phrases'
import { mergedWords } from './mergedWords'
import { type Passage, SIDES, textOf } from './passages'

/** A passage in the three texts. */
interface Version {
  passage: Passage
  at: number
  was: string
  his: string
  hers: string
  /** Undefined where the changes of both do not fit. */
  both: string | undefined
}

/** The passages that have lost a phrase, or have got it. */
interface Exchange {
  from?: Version
  to: Version[]
}

/** What is not made of his. */
export interface Told {
  page: number
  was: string
  his: string
  hers: string
}

/** `was` is the whole book as both had it, and `sent` has the sentences that she has not written, but kept when he had changed them. */
export function mergedPassages(
  passages: readonly Passage[],
  was: readonly string[],
  sent: ReadonlyMap<string, unknown>,
) {
  const all = passages.map((passage, at): Version => {
    const [was, his, hers] = SIDES.map((side) => textOf(passage[side])) as [string, string, string]
    const isKept = his !== '' && his !== was && sent.has(hers)
    const isOfEach = !was && his && hers && his !== hers
    const both = isOfEach ? undefined : (mergedWords(was, his, hers) ?? (isKept ? his : undefined))
    return { passage, at, was, his, hers, both }
  })
  const [byHim, byHer] = [exchangesIn(all, 'his'), exchangesIn(all, 'hers')]
  const isOnce = cached(onceSearch(was))
  const endsOf = ({ from, to }: Exchange) => (from ? [from, ...to] : to)
  const isMove = ({ from, to }: Exchange) => from !== undefined && to.length > 0
  const placesOf = (exchange: Exchange) => String(endsOf(exchange).map(({ at }) => at))

  // One of them may have taken words elsewhere that the other has deleted, or put in another place.
  const clashing = [...byHim].filter(([phrase, his]) => {
    const hers = byHer.get(phrase)
    return hers && (isMove(his) || isMove(hers)) && placesOf(his) !== placesOf(hers) && isOnce(phrase)
  })
  // What he has taken from one passage into another is in both, or in none. So is a quotation mark.
  const taken = [...byHim].filter(([phrase, exchange]) => isMove(exchange) && isOnce(phrase))
  const movesMark = ({ was, his }: Version) => was !== his && lacksMark(was) !== lacksMark(his)
  const marks = all.flatMap((one, index) => {
    const next = all[index + 1]
    return next && movesMark(one) && movesMark(next) ? [[one, next]] : []
  })
  const together = tiedTogether([...taken.map(([, exchange]) => endsOf(exchange)), ...marks])
  const unmade = [...all.filter(({ both }) => both === undefined), ...clashing.flatMap(([, his]) => endsOf(his))]
  const refused = new Set(unmade.flatMap((one) => together.get(one) ?? one))
  const moved = taken.flatMap(([phrase, { from, to }]) =>
    from && !refused.has(from) ? to.map((other) => ({ phrase, from, to: other })) : [],
  )
  return {
    words: new Map(all.map((one) => [one.passage, refused.has(one) ? one.hers : (one.both ?? '')])),
    told: all
      .filter((one) => refused.has(one))
      .map(({ passage, was, his, hers }): Told => {
        const [sentence] = [passage.hers, passage.was, passage.his].flat()
        return { page: sentence?.page ?? 0, was, his, hers }
      }),
    // Three words that one sentence loses and another gets are a correction of each.
    moved: [...groupBy(moved, ({ from, to }) => `${from.at} ${to.at}`).values()].flatMap((phrases) =>
      phrases.length > 1 ? phrases.map(({ phrase, from, to }) => ({ phrase, from: from.passage, to: to.passage })) : [],
    ),
  }
}

/** Quotation marks, brackets and asterisks, but no apostrophes. */
const PAIRED_MARKS = /["“”„«»()[\]*]|(?<!\p{L})['‘’]|['’](?!\p{L})/gu
/** Whether one of them opens or closes nothing. */
const lacksMark = (text: string) => (text.match(PAIRED_MARKS) ?? []).length % 2 === 1

/** What the phrases have lost and got that one of the two has changed. */
function exchangesIn(all: readonly Version[], side: 'his' | 'hers'): Map<string, Exchange> {
  const exchanges = new Map<string, Exchange>()
  for (const one of all) {
    if (one.was === one[side]) continue
    const [before, after] = [one.was, one[side]].map((text) => phrasesIn(wordsIn(text))) as [Set<string>, Set<string>]
    for (const phrase of new Set([...before, ...after])) {
      if (before.has(phrase) === after.has(phrase)) continue
      const exchange = exchanges.get(phrase) ?? { to: [] }
      if (before.has(phrase)) exchange.from = one
      else exchange.to.push(one)
      exchanges.set(phrase, exchange)
    }
  }
  return exchanges
}

/** Returns whether the book had a phrase once. Otherwise it may have come from anywhere. */
function onceSearch(was: readonly string[]) {
  let book: string | undefined
  return (phrase: string): boolean => {
    book ??= was.map((line) => ` ${bareText(line)} `).join('\n')
    return book.indexOf(` ${phrase} `) === book.lastIndexOf(` ${phrase} `)
  }
}
