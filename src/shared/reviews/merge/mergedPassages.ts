// What each passage says with the changes of both.

import { cached, groupBy, tiedTogether } from '../../values'
import { bareText, phrasesIn, wordsIn } from '../text/phrases'
import { mergedWords } from './mergedWords'
import { type Passage, SIDES, type Side, textOf } from './passages'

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

type Phrases = Set<string>

/** A phrase of a passage that either has changed, and which of its texts have it. */
interface Held extends Record<Side | 'both', boolean> {
  phrase: string
  one: Version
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
    const isOfEach = !was && his && hers && his !== hers
    const both = isOfEach ? undefined : mergedWords(was, his, hers)
    // Where she has refused what he had made of a sentence, it is his to change anew.
    const isKept = his !== '' && his !== was && sent.has(hers) && !was.includes(hers)
    if (both === undefined && isKept) return { passage, at, was: hers, his, hers, both: his }
    return { passage, at, was, his, hers, both }
  })
  const isOnce = cached(onceSearch(was))
  const phrases = [...groupBy(all.flatMap(phrasesOf), ({ phrase }) => phrase)]
  // A quotation mark that he has taken from one passage into the next is in both, or in none.
  const movesMark = ({ was, his }: Version) => was !== his && lacksMark(was) !== lacksMark(his)
  const marks = all.flatMap((one, index) => {
    const next = all[index + 1]
    return next && movesMark(one) && movesMark(next) ? [[one, next]] : []
  })
  const together = tiedTogether(marks)
  const refused = new Set<Version>()
  function refuse(one: Version) {
    for (const other of together.get(one) ?? [one]) refused.add(other)
  }
  for (const one of all) if (one.both === undefined) refuse(one)

  const isNow = ({ one, hers, both }: Held) => (refused.has(one) ? hers : both)
  /** What both have left stands in the result, and nothing more often than their changes make it. */
  function isRight(held: readonly Held[]): boolean {
    const timesIn = (side: Side) => held.filter((one) => one[side]).length
    const [his, hers, now] = [timesIn('his'), timesIn('hers'), held.filter(isNow).length]
    return now >= Math.min(his, hers) && now <= Math.max(0, his + hers - timesIn('was'))
  }
  // Where his changes would lose or double words, hers stay. What he has taken from there into another passage is then asked again.
  for (let size = -1; size < refused.size; ) {
    size = refused.size
    for (const [phrase, held] of phrases)
      if (!isRight(held) && isOnce(phrase))
        for (const one of held) if (one.was !== one.his || one.hers !== isNow(one)) refuse(one.one)
  }
  const moved = phrases.flatMap(([phrase, held]) => {
    const from = held.find(({ one, was, his }) => was && !his && !refused.has(one))
    const to = held.filter(({ was, his }) => his && !was)
    return from && to.length > 0 && isOnce(phrase) ? to.map(({ one }) => ({ phrase, from: from.one, to: one })) : []
  })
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

function phrasesOf(one: Version): Held[] {
  if (one.his === one.was && one.hers === one.was) return []
  const texts = [one.was, one.his, one.hers, one.both ?? '']
  const [was, his, hers, both] = texts.map((text) => phrasesIn(wordsIn(text))) as [Phrases, Phrases, Phrases, Phrases]
  return [...new Set([...was, ...his, ...hers])].map((phrase) => ({
    phrase,
    one,
    was: was.has(phrase),
    his: his.has(phrase),
    hers: hers.has(phrase),
    both: both.has(phrase),
  }))
}

/** Returns whether the book had a phrase once. Otherwise it may have come from anywhere. */
function onceSearch(was: readonly string[]) {
  let book: string | undefined
  return (phrase: string): boolean => {
    book ??= was.map((line) => ` ${bareText(line)} `).join('\n')
    return book.indexOf(` ${phrase} `) === book.lastIndexOf(` ${phrase} `)
  }
}
