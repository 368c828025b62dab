// What each passage says with the changes of both.

import { groupBy } from '../../values'
import { bareText, hasPhrase, LONG_RUN, phrasesIn, wordsIn } from '../text/phrases'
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

/** A few words that have gone from one passage to others, or are in one of them only. */
export interface Exchange {
  words: string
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

/** `kept` are sentences that she has not written, but kept when he had changed them. What he has made of them since is offered. */
export function mergedPassages(passages: readonly Passage[], kept: ReadonlySet<string>) {
  const all = passages.map((passage, at): Version => {
    const [was, his, hers] = SIDES.map((side) => textOf(passage[side])) as [string, string, string]
    const isKept = his !== '' && his !== was && kept.has(hers)
    const isOfEach = !was && his && hers && his !== hers
    const both = isOfEach ? undefined : (mergedWords(was, his, hers) ?? (isKept ? his : undefined))
    return { passage, at, was, his, hers, both }
  })
  const exchangesOf = exchangeSearch(all)
  const [byHim, byHer] = [exchangesOf('his'), exchangesOf('hers')]
  const endsOf = ({ from, to }: Exchange) => (from ? [from, ...to] : to)

  const refused = new Set(all.filter(({ both }) => both === undefined))
  // Each of them may have taken the same words somewhere else, or one of them have deleted those.
  for (const [words, exchange] of byHim) {
    const [his, hers] = [exchange, byHer.get(words)].map((one) => one && endsOf(one))
    if (his && hers && (his.length !== hers.length || his.some((end, index) => end !== hers[index])))
      for (const end of his) refused.add(end)
  }
  // What he has taken from one passage into another is in both, or in none, if one of the two is as she has it. So is a
  // quotation mark.
  const exchanges = groupBy(
    [...byHim.values()].flatMap((exchange) => endsOf(exchange).map((end) => ({ end, exchange }))),
    ({ end }) => end,
  )
  const movesMark = ({ was, his }: Version) => lacksMark(was) !== lacksMark(his)
  for (const one of refused) {
    for (const { exchange } of exchanges.get(one) ?? []) for (const end of endsOf(exchange)) refused.add(end)
    if (movesMark(one))
      for (const beside of [all[one.at - 1], all[one.at + 1]]) if (beside && movesMark(beside)) refused.add(beside)
  }
  return {
    words: new Map(all.map((one) => [one.passage, refused.has(one) ? one.hers : (one.both ?? '')])),
    told: [...refused].map(({ passage, was, his, hers }): Told => {
      const [sentence] = [passage.other, passage.was, passage.now].flat()
      return { page: sentence?.page ?? 0, was, his, hers }
    }),
    exchanged: [...byHim.values()].flatMap(({ words, from, to }) =>
      from && !refused.has(from) ? to.map((other) => ({ words, from: from.passage, to: other.passage })) : [],
    ),
  }
}

/** Quotation marks, brackets and asterisks, but no apostrophes. */
const PAIRED_MARKS = /["“”„«»()[\]*]|(?<!\p{L})['‘’]|['’](?!\p{L})/gu
/** Whether one of them opens or closes nothing. */
const lacksMark = (text: string) => (text.match(PAIRED_MARKS) ?? []).length % 2 === 1

/**
 * Returns what each of the two has taken from passages into others, by the words. Only words that the book had once tell that:
 * a long run, or what is a whole sentence anywhere. Fewer come and go by chance.
 */
function exchangeSearch(all: readonly Version[]) {
  const texts = all.flatMap(({ was, his, hers }) => [was, his, hers])
  const sentences = new Set(texts.filter(hasPhrase).map(bareText))
  function runsOf(text: string): Set<string> {
    const words = wordsIn(text)
    const runs = phrasesIn(words, LONG_RUN)
    for (let length = 3; length < LONG_RUN; length++)
      for (const run of phrasesIn(words, length)) if (sentences.has(run)) runs.add(run)
    return runs
  }
  const [once, more] = [new Set<string>(), new Set<string>()]
  for (const { was } of all) for (const run of runsOf(was)) (once.has(run) ? more : once).add(run)

  return (side: 'his' | 'hers'): Map<string, Exchange> => {
    const exchanges = new Map<string, Exchange>()
    for (const one of all) {
      if (one.was === one[side]) continue
      const [before, after] = [runsOf(one.was), runsOf(one[side])]
      for (const words of new Set([...before, ...after])) {
        if (!once.has(words) || more.has(words) || before.has(words) === after.has(words)) continue
        const exchange = exchanges.get(words) ?? { words, to: [] }
        if (before.has(words)) exchange.from = one
        else exchange.to.push(one)
        exchanges.set(words, exchange)
      }
    }
    return exchanges
  }
}
