// Where a line may end and where it may not, beyond what a browser knows. Print and the page on screen both keep to it.

import { type Hyphenator, SOFT_HYPHEN } from './syllables'

const LONG = 30

const LONG_RUN = new RegExp(`\\S{${LONG},}`, 'g')
const LONG_WORD = new RegExp(`[\\p{L}\\p{M}]{${LONG},}`, 'gu')
const OPENING_MARKS = /^[([{<"'“‘«]*/
const CLOSING_MARKS = /[)\]}>"'”’».,;:!?…]+$/
const SCHEME = /^[a-z][a-z\d+.-]*:\/\//i
const ADDRESSES = [SCHEME, /^www\./i, /^[^@/]+@[^@/]+\.[a-z]{2,}/i, /^([\w-]+\.)+[a-z]{2,}\//i]
const BREAK_CHARACTER = /[/.?#_~%&=@+]/

export function isAddress(text: string): boolean {
  return ADDRESSES.some((pattern) => pattern.test(text))
}

/** A line breaks before a slash or a dot, so that it can't be taken for the address's end. */
function addressBreaks(address: string): number[] {
  const afterScheme = SCHEME.exec(address)?.[0].length ?? 0
  const breaks = afterScheme && address.length - afterScheme >= 3 ? [afterScheme] : []
  for (let at = Math.max(3, afterScheme + 1); at <= address.length - 3; at++) {
    const isFirstOfItsRun = BREAK_CHARACTER.test(address.charAt(at)) && !BREAK_CHARACTER.test(address.charAt(at - 1))
    if (isFirstOfItsRun && !/\d\.\d/.test(address.slice(at - 1, at + 2))) breaks.push(at)
  }
  return breaks
}

interface Run {
  text: string
  at: number
}

/** What has no spaces, and would tear a justified line apart or be cut anywhere. The marks around it are left out. */
function longRuns(text: string): Run[] {
  return Array.from(text.matchAll(LONG_RUN), ({ 0: run, index }) => {
    const opening = OPENING_MARKS.exec(run)?.[0].length ?? 0
    return { text: run.slice(opening).replace(CLOSING_MARKS, ''), at: index + opening }
  }).filter(({ text }) => text.length >= LONG)
}

/** Where a line may end in the text's long web addresses. */
export function breaksInAddresses(text: string): number[] {
  return longRuns(text)
    .filter((run) => isAddress(run.text))
    .flatMap((run) => addressBreaks(run.text).map((at) => run.at + at))
}

/** The words that a narrow line cannot hold. In an address a hyphen would be taken for a part of it. */
export function longWords(text: string): Run[] {
  return longRuns(text)
    .filter((run) => !isAddress(run.text))
    .flatMap((run) => Array.from(run.text.matchAll(LONG_WORD), ({ 0: text, index }) => ({ text, at: run.at + index })))
}

/** Where a line may end in such words, with a hyphen. */
export function breaksInWords(text: string, hyphenated: Hyphenator): number[] {
  return longWords(text).flatMap((word) => {
    const syllables = hyphenated(word.text).split(SOFT_HYPHEN).slice(0, -1)
    let at = word.at
    return syllables.map((syllable) => (at += syllable.length))
  })
}

/**
 * After the spaces that French sets inside its quotation marks and before its other marks, not those around »German«
 * ones; and before a dash.
 */
const JOINTS = / (?=[!?:;]|»(?!\p{L}))|(?<=(?<![\p{L}.!?…])«) |(?<=\S)(?=—)/gu

/**
 * The places in a text at which a browser would begin a line, with a dash or in French with an exclamation mark, and no
 * book does. `before` is the letter that the text follows.
 */
export function jointsIn(text: string, before = ''): number[] {
  return Array.from((before + text).matchAll(JOINTS), ({ 0: space, index }) => index + space.length - before.length)
}
