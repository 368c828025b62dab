// Where the words go that an editor adds to a passage, and his paragraph breaks, when the author has written there, too.

import { type Atom, isOpened, isSign, isStop, paragraphAt, startsSentence } from '../text/atoms'
import { type Gap, heirsOfWords, NONE, withChangedWords } from '../text/heirs'
import { PARAGRAPH_BREAK } from '../text/lines'

/** Of one passage: as the editor got it, as he wants it and as the author has it. */
export interface Versions {
  find: readonly Atom[]
  wanted: readonly Atom[]
  /** They take the signs and the paragraph breaks that he has given them. */
  own: Atom[]
  /** For each atom of `find`, the one of `own` that it is. */
  heirs: readonly number[]
  /** The same, with the words that she has put in the place of his. */
  changed: readonly number[]
}

/** The atom of hers before which new words go. Undefined when what they belong to has gone. */
export function placeOfNew(versions: Versions, { gone: [at], came }: Gap, words: Atom[]): number | undefined {
  const { find, wanted, own, changed } = versions
  const [start, end] = came
  const beginsNext = startsSentence(find, at) && startsSentence(wanted, start) && !startsSentence(wanted, end)
  if (beginsNext) return startOfSentence(versions, at, words)
  // He may have parted a paragraph there.
  const partsLine = words[0]?.first && find[at]?.first === false
  if (partsLine) return placeOfBreak(versions, at)
  if (words[0]?.first) return placeOfLine(versions, at, wanted[end]?.first ?? true)
  return isOpened(wanted, end) ? startOfWord(own, changed[at]) : placeBeside(versions, at, words)
}

/** The place of a word, or of the mark that the author has put right before it. */
export function startOfWord(own: readonly Atom[], place = NONE): number | undefined {
  if (place < 0) return undefined
  return isOpened(own, place) ? place - 1 : place
}

/** Where words go that begin the sentence `at` for the editor. Where it begins a paragraph of hers, so do they now. */
function startOfSentence({ find, own, changed }: Versions, at: number, words: Atom[]): number | undefined {
  const start = startOfWord(own, changed[at])
  const [next, head] = [own[start ?? NONE], words[0]]
  if (start === undefined || !next || !head || !startsSentence(own, start)) return undefined
  if (head.first === find[at]?.first) words[0] = { ...head, lead: next.lead, first: next.first }
  own[start] = { ...next, lead: ' ', first: false }
  return start
}

/** Where words go that neither begin a sentence or paragraph nor open one: she may have written there, too. */
function placeBeside({ find, own, heirs, changed }: Versions, at: number, words: Atom[]): number | undefined {
  const [before, after] = [changed[at - 1] ?? NONE, heirs[at] ?? NONE]
  const isSignNext = !find[at] || find[at].first || isSign(find[at])
  const isClause = /^[,;:(—–]/.test(words[0]?.text ?? '') && (isSignNext || isSign(words.at(-1)))
  if (before < 0) {
    // It belongs to the whole sentence, of which she has rewritten the end.
    if (isClause && isStop(find[at]) && after > Math.max(...heirs.slice(0, at)) + 1) return after
    // A comma needs a word before it.
    const isLoose = words[0]?.lead !== '' || !heirs.includes(after - 1)
    return after >= 0 && !isSignNext && !own[after]?.first && isLoose ? after : undefined
  }
  // A sentence is not added to one that goes on.
  if (isStop(find[at - 1]) && !isStop(own[before])) return undefined
  // The word may be there by chance when she has changed those on both sides of it.
  const isFirst = find[at - 1]?.first && heirs[at - 1] === before
  if (!isFirst && !isStop(find[at - 1]) && after !== before + 1 && heirs[at - 2] !== before - 1) return undefined
  // She may have put the sentence in quotation marks, or a footnote behind it.
  const hasSign = isStop(find[at - 1]) && own[before + 1]?.lead === ''
  if (!isClause) return hasSign && !heirs.includes(before + 1) ? before + 2 : before + 1
  // She has replaced the words before which it goes.
  if (!isSignNext && after < 0) return before + 1
  // It goes behind all that she has added to the word.
  const next = changed.find((place) => place > before)
  const end = own.findIndex((atom, k) => k > before && (atom.first || isSign(atom) || k === next))
  if (end < 0) return own.length
  return isSignNext && !own[end]?.first && !isSign(own[end]) ? undefined : end
}

/** Where words go that begin a paragraph. With `endsLine`, they are whole ones, which must not part hers. */
function placeOfLine(versions: Versions, at: number, endsLine: boolean): number | undefined {
  const { find, own } = versions
  const heirs = withChangedWords(find, own, versions.heirs, true)
  const [before, after] = [heirs[at - 1] ?? NONE, heirs[at] ?? NONE]
  // Where she has joined the two paragraphs that it parts, they are parted again.
  if (endsLine && after === before + 1 && isStop(own[before])) {
    own[after] = { ...(own[after] as Atom), lead: PARAGRAPH_BREAK, first: true }
    return after
  }
  if (!endsLine) return own[after]?.first ? after : undefined
  const line = find.slice(0, at).findLastIndex(({ first }) => first)
  const beside = Math.max(...heirsOfWords(find.slice(line, at), heirs.slice(line, at)))
  return paragraphAt(own, beside)?.[1] ?? paragraphAt(own, after)?.[0]
}

/**
 * The atom of hers before which a paragraph break goes that the editor has put before the atom `at` of `find`. Where that
 * begins a sentence, hers may have other words there. Undefined when there is no such sentence any more.
 */
export function placeOfBreak({ find, own, changed }: Versions, at: number): number | undefined {
  const [before, after] = [changed[at - 1] ?? NONE, startOfWord(own, changed[at])]
  if (!startsSentence(find, at)) return after
  const isRewritten = before >= 0 && !changed.includes(before + 1)
  let start = after ?? (isRewritten ? before + 1 : own.length)
  while (!changed.includes(start - 1) && !startsSentence(own, start)) start--
  return own[start] && startsSentence(own, start) ? start : undefined
}
