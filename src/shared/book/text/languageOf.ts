// What a text is written in: its language, told by its most common words, and its letters.

import type { FontSubset } from '../../fonts/catalogue'
import { languageBase } from '../languages'

/** Together about a quarter of any text in the language. */
const COMMON_WORDS = new Map(
  Object.entries({
    en: 'the and of to was that he it with his her for you had she',
    es: 'el los las y en una por con se su lo más como pero que',
    fr: 'le les et des est une dans il pas qui du elle au je que',
    de: 'der die und das nicht er sie den ein mit zu war ich es ist',
    it: 'di il e che non la un per una si gli con era del le',
    pt: 'o e não uma do da em um com os ao que se as era',
    nl: 'de het een van en niet dat hij ik te zijn was op ze er',
    pl: 'i w na się nie z do to że jak jest po co ale jego był za od tak przez',
    tr: 've bir bu da de için ne o ile çok gibi ben daha var ama kadar sonra değil diye onu',
    vi: 'và của là có không một được người cho trong đã với những các này đó anh cô',
  }).map(([language, words]) => [language, new Set(words.split(' '))]),
)
const SURE = 0.12
/** Of a text in another language, in which some of the words have a meaning too. */
const FOREIGN = 0.05
const ENOUGH_WORDS = 25
/** In letters. */
const SAMPLE = 100_000
const UNKNOWN = 'und'

const SCRIPTS: [FontSubset, RegExp][] = [
  ['hebrew', /\p{Script=Hebrew}/gu],
  ['greek', /\p{Script=Greek}/gu],
  ['cyrillic', /\p{Script=Cyrillic}/gu],
  ['vietnamese', /[\u01a0\u01a1\u01af\u01b0\u1ea0-\u1ef1]/g],
]
/** Of all letters. A few words of another script do not decide a book's font. */
const NOTICEABLE = 0.05

export function isCommonWord(word: string): boolean {
  return [...COMMON_WORDS.values()].some((words) => words.has(word.toLowerCase()))
}

function wordsOf(text: string): string[] {
  return (
    text
      .slice(0, SAMPLE)
      .toLowerCase()
      .match(/\p{L}+/gu) ?? []
  )
}

function shareOf(words: string[], common: Set<string>): number {
  return words.filter((word) => common.has(word)).length / words.length
}

function countOf(text: string, pattern: RegExp): number {
  return text.match(pattern)?.length ?? 0
}

/** Undefined where too few words tell it, and for a language that is not known here. */
export function languageOf(text: string): string | undefined {
  const letters = countOf(text, /\p{L}/gu)
  if (2 * countOf(text, /\p{Script=Hebrew}/gu) > letters) return 'he'
  if (4 * countOf(text, /[\p{Script=Hiragana}\p{Script=Katakana}]/gu) > letters) return 'ja'
  const words = wordsOf(text)
  const [best] = [...COMMON_WORDS]
    .map(([language, common]) => ({ language, share: shareOf(words, common) }))
    .sort((a, b) => b.share - a.share)
  return best && best.share > SURE && words.length >= ENOUGH_WORDS ? best.language : undefined
}

/**
 * The language whose rules divide the words of a book. A book that nobody gave a language counts as English, and a word
 * divided by the rules of another language is worse than one left whole.
 */
export function languageToDivide(text: string, language: string): string {
  const common = COMMON_WORDS.get(languageBase(language))
  const words = wordsOf(text)
  const isForeign = common && words.length >= ENOUGH_WORDS && shareOf(words, common) < FOREIGN
  return isForeign ? (languageOf(text) ?? UNKNOWN) : language
}

/** The letters beyond Latin that a font for this text must have; undefined for none. */
export function lettersOf(text: string): FontSubset[] | undefined {
  const letters = countOf(text, /\p{L}/gu)
  const found = SCRIPTS.filter(([, script]) => countOf(text, script) > NOTICEABLE * letters)
  return found.length > 0 ? found.map(([subset]) => subset) : undefined
}
