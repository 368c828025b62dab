// Telling a title from prose, and reading the number that was typed into it.

import { fromRoman, numberFromWords } from '../book/numbering/numerals'
import { isTimeOrInitials, type TypedForm } from '../book/numbering/typedNumbers'
import { plainLineText } from '../book/text/classicLines'
import { hasRoleOrEntryMark, isBlank, isProseLine, maskText, plainTextOf } from './lines'

const MAX_TITLE_CHARS = 80
const MAX_TITLE_WORDS = 12

const ONES = 'one|two|three|four|five|six|seven|eight|nine'
const TEENS = 'ten|eleven|twelve|(?:thir|four|fif|six|seven|eigh|nine)teen'
const BELOW_100 = `(?:twenty|thirty|forty|fifty|sixty|seventy|eighty|ninety)(?:[- ](?:${ONES}))?|${TEENS}|${ONES}`
export const ORDINALS = 'first second third fourth fifth sixth seventh eighth ninth tenth'.split(' ')
export const CARDINAL = `(?:${ONES}) hundred(?:(?: and)? (?:${BELOW_100}))?|${BELOW_100}`
const NUMBER_WORD = `${CARDINAL}|(?:the )?(?:${ORDINALS.join('|')}|last)`
const NUMBER = String.raw`(?:\d{1,3}|[ivxlcdm]{1,8}|${NUMBER_WORD})`
const WORD_END = String.raw`(?![\p{L}\p{N}])`
const CHAPTER = String.raw`chapter|chap\.`
const PART = 'part|book|volume'
const ONCE = 'prologue|epilogue|introduction|preface|foreword|afterword|conclusion'
const FIGURES_OR_ROMAN = String.raw`\d{1,3}|[ivxlc]{1,7}`

const pattern = (source: string) => new RegExp(source, 'iu')

const LABEL_RE =
  /^(chapter|part|book|prologue|epilogue|introduction|preface|foreword|afterword|acknowledgments|appendix|interlude)\b/i
const STOP_OR_NOTHING = /^(\s*([.:—–]|--|$)|\s+-|-(\s|$))/
const THEN_NUMBER = pattern(String.raw`^\s+${NUMBER}${WORD_END}`)
const CHAPTER_RE = pattern(String.raw`^(?:${CHAPTER})\s+${NUMBER}${WORD_END}`)
const PART_RE = pattern(String.raw`^(?:${PART})\s+${NUMBER}${WORD_END}`)
/** A heading that is no more than such a word. */
export const ALONE_RE = pattern(`^(?:${ONCE}|interlude)[.:]?$`)
export const ONCE_RE = pattern(`^(?:${ONCE})[.:]?$`)
export const BARE_LABEL_RE = pattern(String.raw`^(?:${CHAPTER}|${PART})\s+${NUMBER}[.:]?$`)
const NUMBERED_RE = pattern(`^(${FIGURES_OR_ROMAN}|${CARDINAL})${WORD_END}`)
const HEADING_NUMBER_RE = pattern(String.raw`^((?:${CHAPTER})\s+)?(${FIGURES_OR_ROMAN}|${NUMBER_WORD})${WORD_END}`)
const LABEL_AND_NUMBER = pattern(
  String.raw`^(?:(?:${CHAPTER}|part|book)\s+)?(?:${FIGURES_OR_ROMAN}|${CARDINAL})${WORD_END}[\s.—–:-]*`,
)

/** It ends as no title does, or is a line of dialogue. */
export function endsLikeProse(plain: string): boolean {
  const end = plain.slice(-40).replace(/[*_]|<\/\w+>/g, '')
  return (
    /[.,;:。，；：।۔،]["”’'»«“」』]*$/.test(end) ||
    (/^[*_]*["“‘'«»„]/.test(plain) && /[!?…—–-]\s?["”’'»«“]*$/.test(end))
  )
}

/** After a label and its number, as in "Book two rooms for the night." */
function goesOnAsSentence(rest: string): boolean {
  return /^,?\s+\p{Ll}/u.test(rest) && endsLikeProse(rest)
}

function opensWithLabel(plain: string): boolean {
  const label = LABEL_RE.exec(plain)?.[0]
  if (!label) return false
  const rest = plain.slice(label.length)
  const number = THEN_NUMBER.exec(rest)?.[0]
  return number ? !goesOnAsSentence(rest.slice(number.length)) : STOP_OR_NOTHING.test(rest)
}

export function readsLikeTitle(line: string): boolean {
  const text = line.trim()
  if (text.length > 4 * MAX_TITLE_CHARS || /^([>|]|([-*+]|\d+[.)]|#{1,6})\s)/.test(text) || hasRoleOrEntryMark(text))
    return false
  const plain = plainLineText(text)
  // The letters in a tag or in a picture's address are no words.
  if (!/\p{L}/u.test(plain.replace(/<[^<>]*>|!\[[^\]]*\]\([^)]*\)/g, ''))) return false
  if (opensWithLabel(plain) && plain.length <= 2 * MAX_TITLE_CHARS) return true
  return plain.length <= MAX_TITLE_CHARS && !endsLikeProse(plain) && plain.split(' ').length <= MAX_TITLE_WORDS
}

export function readsLikeSubtitle(plain: string): boolean {
  if (plain.length > MAX_TITLE_CHARS || /["“”]|[.!?,;:]$/.test(plain) || !/\p{L}/u.test(plain)) return false
  return plain.split(' ').every((word) => (word.match(/\p{L}/gu)?.length ?? 0) <= 3 || /^\P{L}*\p{Lu}/u.test(word))
}

/** What a heading such as "Chapter 3", "Prologue" or "Part Two" begins. */
export function labelOf(plain: string): 'chapter' | 'part' | undefined {
  const labelled = (label: RegExp) => label.test(plain) && !goesOnAsSentence(plain.replace(label, ''))
  const kind = labelled(CHAPTER_RE) || ALONE_RE.test(plain) ? 'chapter' : labelled(PART_RE) ? 'part' : undefined
  // In a text with wrapped lines, any line of a paragraph may begin with such a word.
  const isProse = () => /^\p{Ll}/u.test(plain) && (endsLikeProse(plain) || plain.split(' ').length > 4)
  return kind && !isProse() ? kind : undefined
}

/** "The Storm" of "Chapter 3: The Storm". Empty when no number opens the title. */
export function afterNumber(plain: string): string {
  return LABEL_AND_NUMBER.test(plain) ? plain.replace(LABEL_AND_NUMBER, '') : ''
}

/** The number of a heading without a label, such as "3. The Storm", "IV" or "Twelve". Figures alone are a page number. */
export function numberedHeading(plain: string): number | undefined {
  const token = NUMBERED_RE.exec(plain)?.[0]
  if (!token) return undefined
  const rest = plain.slice(token.length)
  const separator = /^\.?\s*[—–:-]*\s*/.exec(rest)?.[0] ?? ''
  const hasTitle = rest.length > separator.length
  if (hasTitle && !separator.trim()) return undefined
  // "3:10 to Yuma", "Two-Faced" and "X-Ray" are titles as they stand.
  if (/^\d/.test(token)) return hasTitle && !/^[.:]\d/.test(rest) ? Number(token) : undefined
  if (/^-\p{L}/u.test(rest) || isTimeOrInitials(token, rest)) return undefined
  return numberFromWords(token) ?? (token === token.toUpperCase() ? fromRoman(token) : undefined)
}

/** `rest` is the title without its label and number, and may be empty. */
export function headingNumber(title: string): (TypedForm & { rest: string }) | undefined {
  const plain = plainTextOf(title)
  const [match, label, token = ''] = HEADING_NUMBER_RE.exec(plain) ?? []
  if (!match || (!label && numberedHeading(plain) === undefined)) return undefined
  const roman = fromRoman(token) !== undefined
  const rest = plain.slice(match.length).replace(/^[\s.:)—–-]+/, '')
  return { rest, roman, word: label !== undefined, spelled: !roman && !/^\d/.test(token) }
}

/**
 * Writes as "# Title" the headings that are underlined or end in "#" too, as some programs export them. Hyphens under a
 * sentence are a scene break.
 */
export function withHashHeadings(text: string): string {
  const { lines, unmask } = maskText(text)
  const marked: string[] = []
  for (const line of lines) {
    const [, underline] = /^ {0,3}(=|-)\1+\s*$/.exec(line) ?? []
    const above = marked.at(-1) ?? ''
    const isTitle = underline && isProseLine(above) && isBlank(marked.at(-2)) && readsLikeTitle(above)
    if (isTitle) marked.splice(-1, 1, `${underline === '=' ? '#' : '##'} ${above.trim()}`)
    else marked.push(line.replace(/^(#{1,6}\s.*\S)\s+#+\s*$/, '$1'))
  }
  return unmask(marked)
}
