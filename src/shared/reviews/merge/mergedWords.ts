// What the author and her editor have made of the same sentence. Both are followed where a word that both have left stands
// between their changes. Closer together, they may have mended the same thing in two ways, or one may have written “very”
// before a word that the other deletes.

import { lcsPairs, type Pair } from '../text/lcs'
import { wordSpans } from '../text/words'

/** Private signs may mark its ends, as those of italics. */
const WORD = /[\p{L}\p{N}\p{M}\p{Co}]+(?:['’][\p{L}\p{N}\p{M}\p{Co}]+)*|\.+|\S/gu
const isWord = (text: string) => /[\p{L}\p{N}]/u.test(text)

/** Words and signs, each with the white space before it. So a paragraph that is parted or joined has changed a word. */
function wordsOf(text: string): string[] {
  let end = 0
  return wordSpans(WORD, text).map(([, to], index) => {
    // Two spaces are as good as one: she may be about to write a word between them.
    const word = text.slice(end, to).replace(/^ +/, ' ')
    end = to
    return index > 0 ? word : ` ${word}`
  })
}

const textOf = (words: readonly string[]) => words.join('').trimStart()

/** What has come in the place of some words. */
interface Change {
  from: number
  to: number
  now: string[]
}

function changesOf(was: string[], now: string[]): Change[] {
  const count = (words: string[]) => words.filter(isWord).length
  let pairs = lcsPairs(was, now)
  // “The” and “and” are in every sentence.
  if (count(pairs.map(([index]) => was[index] ?? '')) * 2 < Math.min(count(was), count(now))) pairs = []
  let [i, j] = [0, 0]
  return [...pairs, [was.length, now.length] as Pair].flatMap(([nextI, nextJ]) => {
    const change = { from: i, to: nextI, now: now.slice(j, nextJ) }
    ;[i, j] = [nextI + 1, nextJ + 1]
    return change.from < nextI || change.now.length > 0 ? change : []
  })
}

type IsAmong = (word: string) => boolean
/** One that now begins a sentence has a capital. */
function isAmong(words: readonly string[]): IsAmong {
  const all = new Set(words.map((word) => word.trim().toLowerCase()))
  return (word) => all.has(word.trim().toLowerCase())
}

const isIn = (changes: readonly Change[]) => (one: Change) =>
  changes.some(({ from, to, now }) => from === one.from && to === one.to && now.join('') === one.now.join(''))

type Texts = [was: string, his: string, hers: string]

/** If only one of them has changed it, or both in the same way. */
function changedByOne(...[was, his, hers]: Texts): string | undefined {
  if (his === was || his === hers) return hers
  return hers === was ? his : undefined
}

/** The marks around a sentence. Those of a speech go to the next one when that is added to it, whoever has changed its words. */
const AROUND = /^((?:["'“„«‘(]\s*)*)(.*?)((?:\s*["'”“»’)])*)$/su

/** Undefined where both have changed the same words, or where their changes do not fit beside each other. */
export function mergedWords(...texts: Texts): string | undefined {
  const parts = texts.map((text) => AROUND.exec(text) ?? [])
  const partsAt = (place: number) => parts.map((one) => one[place] ?? '') as Texts
  const said = partsAt(2)
  if (said.includes('')) return mergedSentence(...texts)
  const both = [changedByOne(...partsAt(1)), mergedSentence(...said), changedByOne(...partsAt(3))]
  return both.includes(undefined) ? undefined : both.join('')
}

function mergedSentence(...[was, his, hers]: Texts): string | undefined {
  const changed = changedByOne(was, his, hers)
  if (changed !== undefined) return changed
  const words = wordsOf(was)
  const all = changesOf(words, wordsOf(his))
  // She may have made a part of his change herself.
  const isPartOf = (one: Change, whole: Change) =>
    whole.from <= one.from &&
    one.to <= whole.to &&
    one.now.length > 0 &&
    one.now.every(isAmong(whole.now)) &&
    !words.slice(one.from, one.to).some(isAmong(whole.now))
  const own = changesOf(words, wordsOf(hers)).filter(
    (one) => !all.some((whole) => !isIn([one])(whole) && isPartOf(one, whole)),
  )
  const theirs = all.filter((one) => !isIn(own)(one))
  if (theirs.some((one) => own.some((other) => clash(words, one, other)))) return undefined
  // One of them may have moved a word that the other has deleted.
  const gone = (changes: readonly Change[]) => changes.flatMap(({ from, to }) => words.slice(from, to).filter(isWord))
  const [byHim, byHer] = [gone(all), gone(own)].map(isAmong) as [IsAmong, IsAmong]
  const come = [...theirs, ...own.filter((one) => !isIn(all)(one))].flatMap(({ now }) => now)
  if (come.some((word) => byHim(word) && byHer(word))) return undefined
  for (const { from, to, now } of [...theirs, ...own].sort((a, b) => b.from - a.from || b.to - a.to))
    words.splice(from, to - from, ...now)
  return textOf(words)
}

/** Changes that touch do not fit, but where one of them has put words for words, and the other no more than that. */
function clash(words: readonly string[], ...changes: [Change, Change]): boolean {
  const [first, next] = changes.sort((a, b) => a.from - b.from || a.to - b.to) as [Change, Change]
  if (first.to > next.from) return true
  const isExchange = ({ from, to, now }: Change) =>
    to - from === now.length && [...words.slice(from, to), ...now].every(isWord)
  const isSimple = (one: Change) => one.from === one.to || one.now.length === 0 || isExchange(one)
  const isSame = first.now.some(isAmong(next.now))
  const fit = changes.some(isExchange) && changes.every(isSimple) && !isSame
  return !fit && !words.slice(first.to, next.from).some(isWord)
}
