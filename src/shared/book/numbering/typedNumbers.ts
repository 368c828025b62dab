// The chapter numbers that authors type: at the start of a page's name, and in the first line of its text.

import { displayName, spacedName } from '../names'
import { closesComment, opensComment } from '../text/headings'
import { frontMatterOf } from '../text/markdownFrontMatter'
import { fromRoman, isNumberWord, numberFromWords, numberInWords, SPELLED_NUMBER, toRoman } from './numerals'

/** A name or a line, cut around its number. */
interface TypedNumber {
  before: string
  token: string
  after: string
  value: number
}

/** How a chapter's number was typed. */
export interface TypedForm {
  roman: boolean
  /** After the word "Chapter". */
  word: boolean
  spelled: boolean
}

export interface NumberForm extends TypedForm {
  /** Certainly a chapter's number, which the 3 of "3 Wishes" is not. */
  sure: boolean
}

export interface NameNumberRemoval extends NumberForm {
  name: string
}

export interface TextNumberRemoval extends NumberForm {
  text: string
  /** The line held nothing else, and is gone. */
  alone: boolean
}

const NUM = String.raw`\d{1,3}|[ivxlc]{1,8}`
const ALIGNED = '\ufeff?(?::[crj]: )?'
const CHAPTER = String.raw`chapter[ \t]+`

/** Not the half of "3.1 Methods" or "24.7 Hours". */
function numberBetween(before: string, nextCharacter: string, number = NUM): RegExp {
  return new RegExp(String.raw`^(${before})(${number})(?!\.\d)(?=$|[\s${nextCharacter}])`, 'i')
}

const NAME_NUMBER = [
  numberBetween(String.raw`\s*(?:chapter\s+)?`, '.:)_-'),
  numberBetween(String.raw`\s*chapter\s+`, '.:)_-', SPELLED_NUMBER),
]
const LINE_NUMBER = [
  numberBetween(String.raw`${ALIGNED}#{1,3}[ \t]+(?:\*\*)?(?:${CHAPTER})?`, '.:)_*-'),
  numberBetween(String.raw`${ALIGNED}(?:\*\*|__)?${CHAPTER}`, '.:)_*-'),
  numberBetween(String.raw`${ALIGNED}#{1,3}[ \t]+(?:\*\*)?${CHAPTER}`, '.:)_*-', SPELLED_NUMBER),
  numberBetween(String.raw`\ufeff?<h1(?:\s[^>]*)?>\s*(?:${CHAPTER})?`, '.:)<_-'),
]

/** "# Twenty-One" can be taken out, but not counted on: a single chapter may be called "Seven". */
const SPELLED_TITLE = new RegExp(
  String.raw`^(${ALIGNED}#{1,3}[ \t]+(?:\*\*)?)(${SPELLED_NUMBER})(?=[.:]?(?:\*\*)?\s*$)`,
  'i',
)

function saysChapter(before: string): boolean {
  return /chapter\s+$/i.test(before)
}

/** Whether what looks like a number begins a time of day or initials: "7:00 AM", "L.A. Nights". */
export function isTimeOrInitials(token: string, after: string): boolean {
  return /^\d/.test(token) ? /^:\d\d/.test(after) : token.length === 1 && /^\. ?\p{Lu}\./u.test(after)
}

/** Letters need care: "I Remember" and "X-Ray" are titles, and Liv and Vi are people. */
function numberOf(before: string, token: string, after: string): number | undefined {
  if (!saysChapter(before) && isTimeOrInitials(token, after)) return undefined
  if (/^\d/.test(token)) return Number(token)
  const spelled = numberFromWords(token)
  if (spelled !== undefined) return spelled
  const mixedCase = token !== token.toUpperCase() && token !== token.toLowerCase()
  const looseLetter = token.length === 1 && !/^(\r?$|[.:)])/.test(after)
  return saysChapter(before) || !(mixedCase || looseLetter) ? fromRoman(token) : undefined
}

function typedNumber(patterns: readonly RegExp[], text: string): TypedNumber | undefined {
  for (const pattern of patterns) {
    const [match = '', before = '', token = ''] = pattern.exec(text) ?? []
    const after = text.slice(match.length)
    const value = match ? numberOf(before, token, after) : undefined
    if (value !== undefined) return { before, token, after, value }
  }
  return undefined
}

function formOf({ before, token, after }: TypedNumber, alone: boolean): NumberForm {
  const word = saysChapter(before)
  const spelled = numberFromWords(token) !== undefined
  return {
    roman: !spelled && !/^\d/.test(token),
    word,
    spelled,
    // A single chapter may be called "Seven".
    sure: word || (alone && !spelled) || /^[.:)]/.test(after) || /^0\d/.test(token),
  }
}

/** The number, written like the token that it replaces. */
function padded(n: number, token: string): string {
  if (/^[ivxlc]+$/.test(token)) return toRoman(n).toLowerCase()
  if (/^[IVXLC]+$/.test(token)) return toRoman(n)
  if (numberFromWords(token)) {
    const words = numberInWords(n)
    if (token === token.toUpperCase()) return words.toUpperCase()
    return token === token.toLowerCase() ? words.toLowerCase() : words
  }
  return String(n).padStart(token.startsWith('0') ? token.length : 0, '0')
}

export function chapterNumberOfName(fileName: string): number | undefined {
  return typedNumber(NAME_NUMBER, displayName(fileName))?.value
}

/** How many digits the numbers of these names have by their leading zeros: 2 for "01 Ebb" and "12 Flood". */
export function paddedDigits(names: string[]): number {
  return Math.max(0, ...names.map((name) => /^\s*(?:chapter\s+)?(0\d+)/i.exec(name)?.[1]?.length ?? 0))
}

/** Takes and gives a file's name without its extension. Underscores count as spaces, and stay. */
export function withNameNumber(baseName: string, n: number, digits = 0): string {
  const found = typedNumber(NAME_NUMBER, baseName.replaceAll('_', ' ').trimEnd())
  if (!found) return baseName
  const start = found.before.length
  const number = padded(n, found.token).padStart(/^\d/.test(found.token) ? digits : 0, '0')
  return baseName.slice(0, start) + number + baseName.slice(start + found.token.length)
}

export function withoutNameNumber(name: string): NameNumberRemoval | undefined {
  const found = typedNumber(NAME_NUMBER, displayName(name))
  if (!found) return undefined
  const rest = found.after.replace(/^[\s.:)–—-]+/, '')
  return { name: rest, ...formOf(found, rest === '') }
}

/** Only the first line that says anything is looked at, and a page of a million words is not cut into lines for it. */
function numberedLine(
  text: string,
  patterns = LINE_NUMBER,
): (TypedNumber & { start: number; end: number }) | undefined {
  const matter = frontMatterOf(text)
  let start = matter === undefined ? 0 : matter.length + 1
  for (let inComment = false, end = 0; start <= text.length; start = end + 1) {
    end = text.indexOf('\n', start)
    if (end < 0) end = text.length
    const line = text.slice(start, end)
    if (inComment || opensComment(line)) inComment = !closesComment(line)
    else if (line.trim()) {
      const found = typedNumber(patterns, line)
      return found && { ...found, start, end }
    }
  }
  return undefined
}

export function chapterNumberOfText(text: string): number | undefined {
  return numberedLine(text)?.value
}

export function withTextNumber(text: string, n: number): string {
  const found = numberedLine(text)
  if (!found) return text
  return text.slice(0, found.start) + found.before + padded(n, found.token) + found.after + text.slice(found.end)
}

function lineWithout({ before, after }: TypedNumber): string {
  const withoutSeparators = (text: string) => text.replace(/^[\s.:)–—-]+/, '')
  const head = before.replace(/chapter[ \t]+$/i, '')
  const rest = withoutSeparators(after)
  // Where the number alone was bold, its marks go with it: four asterisks would be printed.
  const bold = /(\*\*|__)$/.exec(head)?.[0]
  return bold && rest.startsWith(bold) ? head.slice(0, -2) + withoutSeparators(rest.slice(2)) : head + rest
}

/** What goes with a line that held only the number: the underline that made a heading of it, and an empty line. */
const BELOW_NUMBER = /^(?:\n[^\S\n]*(?:=+|--+)[^\S\n]*(?=\n|$))?(?:\n[^\S\n]*(?=\n|$))?\n?/

export function withoutTextNumber(text: string): TextNumberRemoval | undefined {
  const found = numberedLine(text, [...LINE_NUMBER, SPELLED_TITLE])
  if (!found) return undefined
  const kept = lineWithout(found)
  const alone = kept.replace(/^\ufeff?(:[crj]: )?#*|<[^<>]*>|[*_\s]/gi, '') === ''
  const [above, below] = [text.slice(0, found.start), text.slice(found.end)]
  return { text: above + (alone ? below.replace(BELOW_NUMBER, '') : kept + below), alone, ...formOf(found, alone) }
}

/** Whether a name is no more than what the app calls a new page. */
export function isMadeUpName(name: string): boolean {
  return /^(untitled( chapter)?( \d+)?)?$/i.test(spacedName(name))
}

/** Whether a name says nothing but a number, or "Untitled". */
export function isNumberOnlyName(name: string): boolean {
  // The "03 " of "03 Chapter I" only keeps the files in order.
  const spaced = spacedName(name).replace(/^\d{2,3} (?=\S)/, '')
  if (isMadeUpName(spaced)) return true
  const labelled = /^chapter /i.test(spaced)
  // The last number of "Chapter 2 2" only tells its file from another "Chapter 2".
  const rest = spaced.replace(/^(chapter \S+) [2-9]$/i, '$1').replace(/^chapter |[.:]$/gi, '')
  if (new RegExp(`^(${NUM})$`, 'i').test(rest)) return labelled || rest === rest.toUpperCase()
  return labelled && rest.split(/[\s-]+/).every(isNumberWord)
}

/** What a chapter's name says besides its number: "The Storm" of "Chapter 3 The Storm", and all of "3 Wishes". */
export function titleInName(name: string): string {
  if (isNumberOnlyName(name)) return ''
  const typed = withoutNameNumber(name)
  return typed?.sure && typed.name ? typed.name : name
}

/** The number by which a draft's file sorts. Unlike a page's name, "Twenty-One" and "3.1 Methods" have one. */
export function draftNumber(file: string): number | undefined {
  const name = spacedName(file.replace(/^.*[\\/]/s, '').replace(/\.[a-z]+$/i, ''))
  return chapterNumberOfName(name.replace(/\.\d[\d.]*/, '')) ?? numberFromWords(name)
}
