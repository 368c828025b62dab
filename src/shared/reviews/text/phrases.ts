// The words and phrases by which a passage is known again, wherever it stands and whoever has corrected it.

import { cached } from '../../values'
import { lcsPairs } from './lcs'
import { linesOf } from './lines'
import { looseText } from './locate'
import { wordsBy } from './words'

const WORD = /[\p{L}\p{N}\p{M}]+(?:'[\p{L}\p{N}\p{M}]+)*/gu

/** In small letters, for a word that is moved may begin a sentence there. */
export const wordsIn = (text: string): string[] => wordsBy(WORD, looseText(text).toLowerCase())

/** The words alone, to tell texts that differ only by signs, capitals or fields. */
export const bareText = (text: string): string => wordsIn(text).join(' ')

/**
 * Whether a word tells one passage from another. Short ones such as "the" are in every sentence, but two Chinese characters
 * say as much as a long one.
 */
export const isTelling = (word: string) => word.length > 3 || /\d|\p{sc=Han}{2}/u.test(word)

/** So many words in a row do not come and go by chance. */
export const LONG_RUN = 5
export const isLong = (text: string) => wordsIn(text).length >= LONG_RUN

/** Every run of so many words, which is a phrase if there are three. */
export function phrasesIn(words: readonly string[], length = 3): Set<string> {
  return new Set(words.slice(length - 1).map((_, index) => words.slice(index, index + length).join(' ')))
}

/** Fewer words than a phrase has may stand anywhere. */
export const hasPhrase = (text: string) => wordsIn(text).length > 2

/** Of a text that is shorter than a phrase, all its words. */
export function phrasesOf(text: string): string[] {
  const words = wordsIn(text)
  return [...phrasesIn(words, Math.min(3, words.length))]
}

/** To make a set of a text's phrases takes about as long as this many scans. */
const SCANS_BEFORE_SET = 16

/** Returns whether a phrase, as `phrasesOf` gives them, stands in the text. */
export function phraseSearch(text: string): (phrase: string) => boolean {
  const ofLength = cached((length: number) => phrasesIn(wordsIn(text), length))
  let [bare, scans] = ['', 0]
  return (phrase) => {
    if (scans++ >= SCANS_BEFORE_SET) return ofLength(phrase.split(' ').length).has(phrase)
    bare ||= ` ${bareText(text)} `
    return bare.includes(` ${phrase} `)
  }
}

/** Whether the other text has any phrase of one, or all of one that is shorter than that. */
export const hasPhraseOf = (other: string, one: string) => phrasesOf(one).some(phraseSearch(other))

/** Returns the items that have any of some phrases or lines, each with how many. */
export function sharingSearch<T>(items: readonly T[], keysOf: (item: T) => Iterable<string>) {
  const holders = new Map<string, T[]>()
  for (const item of items)
    for (const key of keysOf(item)) {
      const all = holders.get(key)
      if (all) all.push(item)
      else holders.set(key, [item])
    }
  return (phrases: readonly string[]): Map<T, number> => {
    const counts = new Map<T, number>()
    for (const phrase of phrases)
      for (const item of holders.get(phrase) ?? []) counts.set(item, (counts.get(item) ?? 0) + 1)
    return counts
  }
}

/** A text that has this share of a passage has the passage, if corrected. */
export const LEAST_STANDING = 0.5

/** Whether a later text has at least half of a passage's words, in their order. A scene break is known by its signs. */
export function isMostLeft(passage: string, later: string): boolean {
  const words = wordsIn(passage)
  const [was, now] = words.length > 0 ? [words, wordsIn(later)] : [linesOf(passage), linesOf(later)]
  const kept = lcsPairs(was, now).length
  return kept > 0 && kept >= was.length * LEAST_STANDING
}

/** Returns whether a passage stands in the text, corrected or not. */
export function hasMostOf(text: string): (passage: string) => boolean {
  const isOn = phraseSearch(text)
  return (passage) => {
    const phrases = linesOf(passage).flatMap(phrasesOf)
    return phrases.length > 0 && phrases.filter(isOn).length >= phrases.length * LEAST_STANDING
  }
}
