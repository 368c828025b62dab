import type { LanguageCode } from '../../shared/book/languages'
import type { FontSubset } from '../../shared/fonts/catalogue'

/** The most common words of each language; together about a quarter of any text in it. */
const COMMON_WORDS: [LanguageCode, string][] = [
  ['en', 'the and of to was that he it with his her for you had she'],
  ['es', 'el los las y en una por con se su lo más como pero que'],
  ['fr', 'le les et des est une dans il pas qui du elle au je que'],
  ['de', 'der die und das nicht er sie den ein mit zu war ich es ist'],
  ['it', 'di il e che non la un per una si gli con era del le'],
  ['pt', 'o e não uma do da em um com os ao que se as era'],
  ['nl', 'de het een van en niet dat hij ik te zijn was op ze er'],
]
const SURE = 0.12
const ENOUGH_WORDS = 25

const SCRIPTS: [FontSubset, RegExp][] = [
  ['hebrew', /\p{Script=Hebrew}/gu],
  ['greek', /\p{Script=Greek}/gu],
  ['cyrillic', /\p{Script=Cyrillic}/gu],
  ['vietnamese', /[\u01a0\u01a1\u01af\u01b0\u1ea0-\u1ef1]/g],
]
/** Of all letters. A few words of another script do not decide a book's font. */
const NOTICEABLE = 0.05

const countOf = (text: string, pattern: RegExp) => text.match(pattern)?.length ?? 0

/** Undefined for English, and for a language that books cannot have. */
export function languageOf(text: string): LanguageCode | undefined {
  const letters = countOf(text, /\p{L}/gu)
  if (2 * countOf(text, /\p{Script=Hebrew}/gu) > letters) return 'he'
  if (4 * countOf(text, /[\p{Script=Hiragana}\p{Script=Katakana}]/gu) > letters) return 'ja'
  const words = text.toLowerCase().match(/\p{L}+/gu) ?? []
  const [best] = COMMON_WORDS.map(([language, common]) => {
    const list = new Set(common.split(' '))
    return { language, share: words.filter((word) => list.has(word)).length / words.length }
  }).sort((a, b) => b.share - a.share)
  return best && best.language !== 'en' && best.share > SURE && words.length >= ENOUGH_WORDS ? best.language : undefined
}

/** The letters beyond Latin that a font for this text must have; undefined for none. */
export function lettersOf(text: string): FontSubset[] | undefined {
  const letters = countOf(text, /\p{L}/gu)
  const found = SCRIPTS.filter(([, script]) => countOf(text, script) > NOTICEABLE * letters)
  return found.length > 0 ? found.map(([subset]) => subset) : undefined
}
