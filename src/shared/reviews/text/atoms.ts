// The words and signs of a passage: what an editor and an author may each have changed.

import type { Span } from './align'
import { PARAGRAPH_BREAK } from './lines'
import { looseText } from './locate'
import { endsSentence } from './sentenceGaps'
import { wordSpans } from './words'

/** A word, or a single sign: words may be added between a word and its full stop. Dots in a row are one. */
const ATOM = /[\p{L}\p{N}\p{M}]+(?:['’][\p{L}\p{N}\p{M}]+)*|\.+|\S/gu

export interface Atom {
  text: string
  /** How it is compared: quotes and emphasis aside. */
  key: string
  /** The white space before it. */
  lead: string
  /** It begins a paragraph. */
  first: boolean
}

export function atomsOf(lines: readonly string[]): Atom[] {
  return lines.flatMap((line) => {
    let end = 0
    return wordSpans(ATOM, line).map((span, k) => {
      const text = line.slice(...span)
      const lead = k === 0 ? PARAGRAPH_BREAK : line.slice(end, span[0])
      end = span[1]
      return { text, key: looseText(text) || text, lead, first: k === 0 }
    })
  })
}

export const isSign = (atom?: Atom) => !!atom && /^[^\p{L}\p{N}]+$/u.test(atom.text)

/** Whether a sentence starts there, or all ends. */
export function startsSentence(atoms: readonly Atom[], at: number): boolean {
  const [atom, before] = [atoms[at], atoms.slice(Math.max(0, at - 3), at)]
  return !atom || atom.first || (atom.lead !== '' && endsSentence(before.map(({ lead, text }) => lead + text).join('')))
}

function spansFrom(atoms: readonly Atom[], starts: (index: number) => boolean): Span[] {
  const places = [...atoms.keys()].filter((index) => index === 0 || starts(index))
  return places.map((start, k) => [start, places[k + 1] ?? atoms.length])
}

const sentenceSpans = (atoms: readonly Atom[]) => spansFrom(atoms, (index) => startsSentence(atoms, index))

export const sentencesOf = (atoms: readonly Atom[]) => sentenceSpans(atoms).map((span) => atoms.slice(...span))

/** Whether no space is before it, as at a comma or at the second word of “well-known”. */
export const touchesWord = (atoms: readonly Atom[], at: number) => atoms[at]?.lead === ''
