// Finds a passage that is only pointed to. Nothing is changed by it, so it need not be there word for word.

import type { Span } from '../text/align'
import { MOST_CELLS } from '../text/lcs'
import {
  type FindResult,
  findWordPlaces,
  looseText,
  placeIn,
  positionalText,
  proseOf,
  type TextBlock,
} from '../text/locate'
import { standingSearch } from './standing'

const WORD = /[\p{L}\p{N}\p{M}]+|\S/gu

/** Also where line breaks, fields or footnotes stand among its words, or the author has changed some of them. */
export function locatePassage(blocks: readonly TextBlock[], passage: string): FindResult {
  const [at, second] = findWordPlaces(blocks, passage)
  if (at) return second ? { status: 'ambiguous' } : { status: 'placed', at }
  // A single line feed ends a line of verse.
  const find = passage.replace(/(?<!\n)\n(?!\n)/g, ' ')
  const span = standingSearch(blocks, [find])(find)
  const paragraphs = proseOf(blocks).paragraphs.slice(...(span ?? [0, 0]))
  const start = paragraphs[0]?.pos ?? 0
  const words = [...positionalText(paragraphs, start).matchAll(WORD)]
  const [from, to] = closestStretch([...passage.matchAll(WORD)].map(keyOf), words.map(keyOf))
  const [first, last] = [words[from], words[to - 1]]
  if (!first || !last) return { status: 'not_found' }
  const end = start + last.index + last[0].length
  return { status: 'placed', at: placeIn(proseOf(blocks), start + first.index, end) }
}

const keyOf = ([word]: RegExpExecArray) => looseText(word) || word

/** How far each takes a text from the passage. Its own words at the ends stay rather than others in their place. */
const [ADDED, CHANGED, CUT] = [1, 1.1, 1.2]

interface Stretch {
  start: number
  distance: number
}

/** The words of a text that are nearest to the passage. */
function closestStretch(passage: string[], text: string[]): Span {
  if (passage.length * text.length > MOST_CELLS) return [0, text.length]
  const nearer = (a: Stretch, b: Stretch) => (b.distance < a.distance ? b : a)
  const further = ({ start, distance }: Stretch, by: number) => ({ start, distance: distance + by })
  // To the passage up to a word, the nearest stretch for each place where it may end.
  let nearest: Stretch[] = [0, ...text].map((_, start) => ({ start, distance: 0 }))
  for (const word of passage) {
    let [before, ...others] = nearest as [Stretch, ...Stretch[]]
    let last = further(before, CUT)
    nearest = [last]
    for (const [index, other] of others.entries()) {
      const paired = further(before, word === text[index] ? 0 : CHANGED)
      last = nearer(paired, nearer(further(last, ADDED), further(other, CUT)))
      nearest.push(last)
      before = other
    }
  }
  const best = nearest.reduce(nearer)
  return [best.start, nearest.indexOf(best)]
}
