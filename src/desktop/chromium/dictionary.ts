import american from 'dictionary-en'
import british from 'dictionary-en-gb'
import nspell from 'nspell'

export interface Dictionary {
  isRight(word: string): boolean
  /** The likeliest first. */
  suggest(word: string): string[]
  add(word: string): void
}

/** The commonest slips of typing, which nspell ranks low or misses: a forgotten apostrophe, and swapped neighbours. */
function slipsMended(word: string): string[] {
  // From the end, since the first letter is the least likely to be wrong.
  const gaps = Array.from({ length: word.length - 1 }, (_, back) => word.length - 1 - back)
  const withApostrophe = gaps.map((at) => `${word.slice(0, at)}'${word.slice(at)}`)
  const swapped = gaps.map((at) => word.slice(0, at - 1) + word.charAt(at) + word.charAt(at - 1) + word.slice(at + 1))
  const isCapitalised = /^\p{Lu}\P{Lu}*$/u.test(word)
  const inSameCase = (other: string) =>
    isCapitalised ? other.charAt(0).toUpperCase() + other.slice(1).toLowerCase() : other
  return [...withApostrophe, ...swapped.map(inSameCase)]
}

/** Of the English that this computer is set to: everywhere but in the United States it is spelled much as in Britain. */
export function englishDictionary(locale = Intl.DateTimeFormat().resolvedOptions().locale): Dictionary {
  const { aff, dic } = /^en-(?!US)/.test(locale) ? british : american
  const checker = nspell(Buffer.from(aff), Buffer.from(dic))
  // The word list has "cafe" and "naive" only without their accents.
  const isListed = (word: string) =>
    checker.correct(word) || checker.correct(word.normalize('NFD').replace(/\p{M}/gu, ''))
  return {
    // A learned name is right in the possessive too.
    isRight: (word) => isListed(word) || isListed(word.replace(/['’]s$/, '')),
    suggest: (word) => [...new Set([...slipsMended(word).filter(isListed), ...checker.suggest(word)])],
    add: (word) => void checker.add(word),
  }
}
