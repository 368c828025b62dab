// An edit that quotes its page: where its words are, and whether it is made there already.

import { type Change, linesOf } from '../text/lines'
import {
  type FindPlace,
  findWordPlaces,
  HEADING_MARKER,
  locateChange,
  locateParagraph,
  paragraphsAt,
  placeIn,
  proseOf,
  type TextBlock,
} from '../text/locate'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { suggestionEdits } from '../text/suggestionEdits'
import { meetInWord } from '../text/words'

export interface Edit extends Change {
  id?: string
  style?: string
  /** Edits of different people are never tied. */
  by?: string
  isWhole?: boolean
  standsOn?: string
  movesTo?: readonly string[]
  /** The other pages from which its words come. */
  takenFrom?: readonly unknown[]
  rebased?: Change
}

/** `replace` is what the words there become: the replacement in the author's own words. */
export interface Placed {
  status: 'placed'
  at: FindPlace
  replace: string
  /** The edit's own replacement but for the sentences in which the author has changed the same words. She keeps those. */
  inPart?: string
}

/** `at` is where its words stand. One that is `changed` is merged with the author's words, or else made `asSent`. */
export type Quoted =
  | Placed
  | { status: 'accepted'; at: FindPlace }
  | { status: 'changed'; at?: FindPlace; asSent?: Placed }
  | { status: 'ambiguous' | 'not_found'; at?: undefined }

/** No editor's change is longer, and a stranger's would take minutes. */
const MOST_LINES = 300
export const isTooLong = ({ find, replace }: Change) => linesOf(find).length + linesOf(replace).length > MOST_LINES

/** `together` are this one and all that move words to it or from it. */
export function asQuoted(blocks: readonly TextBlock[], edit: Edit, together: readonly Edit[]): Quoted {
  const { find, replace, style } = edit
  if (style) {
    const found = locateParagraph(blocks, find)
    return found.status === 'placed' ? { ...found, replace } : { status: found.status }
  }
  const found = locateChange(blocks, find)
  if (found.status === 'placed') return quotedAt(blocks, edit, found.at, together)
  if (found.status === 'ambiguous') return { status: 'ambiguous' }
  return { status: isTooLong(edit) ? 'not_found' : 'changed' }
}

/** A search for words passes over the fields at both ends. */
function holds(outer: FindPlace, { from, original }: FindPlace): boolean {
  const [lead = '', words = ''] = original.split(/([^\s\ufffc].*[^\s\ufffc]|[^\s\ufffc])/s)
  return outer.from <= from + lead.length && from + lead.length + words.length <= outer.to
}

export function quotedAt(
  blocks: readonly TextBlock[],
  { find, replace }: Edit,
  at: FindPlace,
  together: readonly Edit[],
): Quoted {
  const placed = (at: FindPlace, words = replace): Placed => ({ status: 'placed', at, replace: words })
  // It only added a picture, which brings no words that could show it as made.
  if (find === replace) return placed(at)
  // An equally long place counts only as written: loosely, a change of quotes or italics would always look made.
  const isMade = (place: FindPlace) =>
    holds(place, at) && (place.to - place.from > at.to - at.from || at.original === replace)
  if (findWordPlaces(blocks, replace).some(isMade)) return { status: 'accepted', at }
  if (linesOf(at.original).join('\n') !== linesOf(find.replace(HEADING_MARKER, '')).join('\n'))
    return { status: 'changed', at }

  const prose = proseOf(blocks)
  const own = prose.paragraphs.slice(...paragraphsAt(blocks, at))
  const [first, last] = [own[0], own.at(-1)]
  const [before, after] = [first?.text.slice(0, at.from - first.pos) ?? '', last?.text.slice(at.to - last.pos) ?? '']
  if (!replace) {
    // Without the space that the cut would leave beside another one, or at an end of the paragraph.
    const [leads, trails] = [/\s$/.test(before), /^\s/.test(after)]
    if (trails && (leads || !before)) return placed(placeIn(prose, at.from, at.to + 1))
    return placed(leads && !after ? placeIn(prose, at.from - 1, at.to) : at)
  }
  // Both may have written right behind a sign, such as a scene break's last star.
  const lead = meetInWord(before.slice(-1), replace.charAt(0)) ? ' ' : ''
  const trail = meetInWord(replace.slice(-1), after.charAt(0)) ? ' ' : ''
  const asSent = placed(at, lead + replace + trail)
  if (!(before + after).trim()) return asSent
  // Of two sentences that change places, the mark of a footnote would stay with the wrong one.
  const onlyCuts = ({ find, replace }: Edit) => suggestionEdits(find, replace).every(({ insert }) => !insert.trim())
  const goes = (sentence: string) =>
    together.some((one) => one.find.includes(sentence) && !one.replace.includes(sentence) && onlyCuts(one))
  // What he adds to his paragraph comes behind what she has written on in it, and may be there.
  const isHers = (sentence: string) => sentence.includes(' ') && (before + after).includes(sentence) && !goes(sentence)
  const isBesideHers = suggestionEdits(find, replace).some(
    ({ from, to, gone, insert }) =>
      ((gone + insert).includes('\n') || insert.trim().split(SENTENCE_GAP).some(isHers)) &&
      ((from === 0 && before.trim()) || (to === find.length && after.trim())),
  )
  return isBesideHers ? { status: 'changed', at, asSent } : asSent
}

/** Whether she has written on in the paragraphs that an edit quotes. */
export function quotesPart(blocks: readonly TextBlock[], { isWhole }: Edit, at?: FindPlace): boolean {
  if (!at || !isWhole) return false
  const own = proseOf(blocks).paragraphs.slice(...paragraphsAt(blocks, at))
  return own.map(({ trimmed }) => trimmed).join('\n') !== linesOf(at.original).join('\n')
}
