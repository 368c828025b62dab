import type { Change } from './lines'
import { findPlaces, proseOf, type TextBlock } from './locate'
import { lettersAround, meetInWord } from './words'

const LONGEST_WORD = 100

/** A change of a part of a word, such as of “colour” in “colours” or of a Hebrew noun behind its prefix, as one of the whole word. */
export function withWholeWords<C extends Change>(blocks: readonly TextBlock[], change: C): C {
  const { find, replace } = change
  if (!find.trim() || findPlaces(blocks, find).length > 0) return change
  const { text, search } = proseOf(blocks)
  const [from, second] = search(find)
  if (from === undefined || second !== undefined) return change
  const to = from + find.length
  const [before, behind] = [text.slice(Math.max(0, from - LONGEST_WORD), from), text.slice(to, to + LONGEST_WORD)]
  const [start, end] = lettersAround(before, behind)
  const lead = meetInWord(before, find) ? before.slice(before.length - start) : ''
  const trail = meetInWord(find, behind) ? behind.slice(0, end) : ''
  return { ...change, find: lead + find + trail, replace: lead + replace + trail }
}
