// A review carries words alone. What else its author may want is told in sentences, for her to do by hand.

import { clipText, groupBy, listText, piecesOf, plainCountText, squeeze } from '../values'
import type { Change } from './text/lines'
import { OBJECT } from './text/locate'
import { asWords } from './text/suggestionEdits'

/** What the sentences call whoever has made the review. */
export const YOUR_EDITOR = 'your editor'

/** The name of the page of which a sentence tells. */
export const PAGE_TOLD = /(?<=^On “|the page “).+?(?=”)/

/** A review holds no more sentences than these. */
export const MAX_BY_HAND = 500
/** A sentence holds little more. */
export const LONGEST_QUOTE = 1500

/** The rest would be dropped without a word. */
export function withinLimit(byHand: string[], moreSaid: (count: number) => string): string[] {
  if (byHand.length <= MAX_BY_HAND) return byHand
  return [...byHand.slice(0, MAX_BY_HAND - 1), moreSaid(byHand.length - MAX_BY_HAND + 1)]
}

/** On one line, without its line breaks and fields. */
export function plainLine(text: string): string {
  return squeeze(asWords(text))
}

export function quote(text: string, most?: number): string {
  return `“${clipText(plainLine(text), most)}”`
}

/** The paragraph or object after which something stands on a page. */
export function placeAfter(text: string | undefined): string {
  return text === undefined ? 'at the start' : `after ${quote(text, 60)}`
}

/** Where a change stands in a text: behind its last words, or else before the first. */
export function placeWithin(text: string, start: string): string {
  const before = plainLine(start)
  const end = before.length > 60 ? `…${before.slice(-60).replace(/^\S*\s/, '')}` : before
  return end ? `after “${end}”` : `before ${quote(text, 60)}`
}

/** Where a text begins to differ from another. */
export function placeOfChange(text: string, other: string): string {
  let at = 0
  while (at < text.length && text[at] === other[at]) at++
  return placeWithin(text, text.slice(0, at))
}

/** More would not go into one sentence. */
const MOST_PLACES = 15

/** Where a text has line breaks, fields or the like that the other, of the same words, has not. */
export function placesOfObjects(text: string, other: string): string {
  const there = groupBy(objectsIn(other), ({ letters }) => letters)
  const offsets = objectsIn(text).flatMap(({ at, letters }) => (there.get(letters)?.pop() ? [] : at))
  const places = offsets.slice(0, MOST_PLACES).map((at) => placeWithin(text, text.slice(0, at)))
  const more = offsets.length - places.length
  return listText([...new Set(places), ...(more > 0 ? [`in ${plainCountText(more, 'other place')}`] : [])])
}

/** Each with its offset, and the number of letters before it. */
function objectsIn(text: string): { at: number; letters: number }[] {
  let [at, letters] = [-1, 0]
  const before = text.split(OBJECT).slice(0, -1)
  return before.map((words) => {
    at += words.length + 1
    letters += words.replace(/\s+/g, '').length
    return { at, letters }
  })
}

/** Words that may be nowhere else, within a sentence. What has no room there comes in as many more as it needs. */
export function saidWithin(start: string, words: string, end: string, goesOn = 'This goes on'): string[] {
  const [first, ...rest] = piecesOf(words, LONGEST_QUOTE)
  return [`${start}“${first}”${end}`, ...rest.map((piece) => `${goesOn}: “${piece}”`)]
}

export function saidWhole(what: string, words: string, goesOn?: string): string[] {
  return saidWithin(`${what}: `, words, '', goesOn)
}

/** A comment in a Word file whose words are on no page. */
export function commentSaid(words: string, text: string): string {
  return words ? `A comment on ${quote(words)}: ${text}` : `A comment: ${text}`
}

/** Of a picture or the like, with the words that it holds or that tell it from others. */
export function objectSaid(did: string, what: string, ...words: (string | null | undefined)[]): string[] {
  const said = plainLine(words.filter(Boolean).join(': '))
  return said ? saidWithin(`${did} ${what} (`, said, ').') : [`${did} ${what}.`]
}

/** Of an edit whose words went to where only the author can put them. Made alone, it would lose them. */
export function halfMoveSaid(page: string, { find, replace }: Change, sender: string, where = 'elsewhere'): string[] {
  const from = `On “${page}”, ${sender} took words of ${quote(find)} ${where}`
  if (!replace.trim()) return [`${from}. Cut them here once you have put them there.`]
  return saidWhole(`${from}, and left here`, plainLine(replace), `On “${page}”, this goes on`)
}

/** What stands among a paragraph's words as an `OBJECT`, which does not tell what it is. */
export const NAMELESS_OBJECT = 'a line break, a field, a footnote’s mark or a picture'

export function newObjectSentence(page: string, where: string, sender = YOUR_EDITOR): string {
  return `On “${page}”, ${where}, ${sender} added ${NAMELESS_OBJECT}. Put it in yourself if you want it.`
}
