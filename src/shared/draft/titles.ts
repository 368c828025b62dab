// Telling a title from prose, and reading the number that was typed into it.

import {
  fromRoman,
  numberFromOrdinal,
  numberFromWords,
  SPELLED_NUMBER,
  SPELLED_ORDINAL,
} from '../book/numbering/numerals'
import { isTimeOrInitials, type TypedForm } from '../book/numbering/typedNumbers'
import { plainLineText } from '../book/text/classicLines'
import {
  AUTHOR,
  CHAPTER,
  CLOSING,
  FOR,
  FOREIGN_CHAPTER,
  FOREIGN_PART,
  FRAME,
  OPENING,
  PART,
  THANKS,
  WORD_END,
} from './headingWords'
import { hasRoleOrEntryMark, isBlank, isProseLine, plainTextOf } from './lines'

const MAX_TITLE_CHARS = 80
const MAX_TITLE_WORDS = 12
const MAX_LABEL_CHARS = 40
/** Some old titles tell the chapter's whole story. */
const MAX_HEADING_CHARS = 160

/** French spells out the first of a count, and no other: "ACTE PREMIER", "ACTE II". */
const PREMIER = 'premier|première'
const NUMBER = String.raw`\d{1,3}|[ivxlc]{1,8}|${PREMIER}|${SPELLED_NUMBER}|${SPELLED_ORDINAL}`

const pattern = (source: string) => new RegExp(source, 'iu')

const CHAPTER_WORD = pattern(`^(?:${CHAPTER})$`)
const PART_WORD = pattern(`^(?:${PART})$`)
const ONCE_WORDS = `${OPENING}|${CLOSING}|${THANKS}|${AUTHOR}`
/** "Foreword by Ann Lee" */
const ONCE = pattern(`^(?:${ONCE_WORDS})(?: (?:by|von|de|par|por|di|door) [^.!?]{1,60})?[.:]?$`)
/** These may have a name on the line. "Conclusion: Why It Matters" heads a section. */
const FRAMING = pattern(String.raw`^(?:${FRAME}|interlude)(?:[.:]?$|\s*[:–—-]\s+\S)`)
const OPENS_WITH_LABEL = pattern(`^(?:${CHAPTER}|${PART}|${ONCE_WORDS}|appendix|interlude)${WORD_END}`)
const STOP_OR_NOTHING = /^(\s*([.:—–]|--|$)|\s+-|-(\s|$))/
/** "Chapter 3", "LETTER IV", "Part the Second" */
const LABELLED = pattern(String.raw`^([\p{L}\p{M}]+)\.?\s+(?:the\s+)?(${NUMBER})${WORD_END}`)
/** "First Act", "3. Kapitel" */
const TURNED = pattern(String.raw`^(?:the\s+)?(?:(${SPELLED_ORDINAL})|(\d{1,3})\.)\s+(\p{L}+)[.:]?$`)
/** "Erstes Kapitel", "Première partie", "Capítulo primero: El tren" */
const FOREIGN = pattern(
  String.raw`^(?:\p{L}+\s+(${CHAPTER})|\p{L}{4,}\s+(${FOREIGN_PART})|(${FOREIGN_CHAPTER}|${FOREIGN_PART})\s+\p{L}[\p{L}\p{M}"״׳'’]*)(?=$|\s*[.:–—-]\s)`,
)
/** "第一章", "제1장 나루" */
const EASTERN = pattern(
  String.raw`^[第제]\s?[\p{Nd}〇零一二三四五六七八九十百]+\s?(${CHAPTER}|${FOREIGN_PART})(?=$|[\s:：])`,
)
const ORDINAL = pattern(String.raw`^(?:\p{L}+\.?\s+)?(?:the\s+)?(?:${SPELLED_ORDINAL})${WORD_END}`)
const NUMBERED = pattern(`^(${NUMBER})${WORD_END}`)

/** As in "Written and illustrated by" and "A novel by". */
const CREDIT =
  /^(?:(?:an?|and|&|written|told|retold|illustrated|words|text|pictures|illustrations|drawings|photographs|story|stories|tales|poems|essays|novel|novella|memoir) )+(?=by(?: |$))/i
const BY_LINE =
  /^(?:[Bb]y|BY|[Vv]on|VON|[Pp]ar|PAR|[Pp]or|POR|[Dd]i|DI|[Dd]oor|מאת):?((?: (?:[\p{Lu}\p{Lo}]\S*|and|und|et|de|der|la|van|von))*)$/u

/** The author in "by Ann Lee" or "VON ANN LEE", empty for no more than "by" above the name. "By the river" has none. */
export function signedBy(plain: string): string | undefined {
  const [credit = ''] = CREDIT.exec(plain) ?? []
  const name = BY_LINE.exec(plain.slice(credit.length))?.[1]?.trim()
  // "Tales by Moonlight" is a title.
  return credit && name && !name.includes(' ') ? undefined : name
}

/** "For Tom, who kept the lamp". A story that begins "For three days" reads like one, too. */
export const DEDICATION = new RegExp(`^(to|(this book is )?(for|dedicated to)|in (loving )?memory of|${FOR}) `, 'i')

/** What stands below these is no dedication, as in "Acknowledgements", "For their help I thank Tom". */
export const HEAD_OF_NOTE = new RegExp(
  `^(${THANKS}|${AUTHOR}|${OPENING}|(a |author['’]s )?notes?( .*)?|(content|trigger) warnings?|thanks|thank you)[.:]?$`,
  'iu',
)

/** At the foot of a title page: "Lane Press", "Second Draft", "Hull, March 2026". */
export const IMPRINT =
  /(^| )(press|books|publishers|publishing|draft|edition|version|manuscript)$|^(\p{L}+,? )?(\d{1,2}\.? )?(\p{L}+ )?(19|20)\d\d$/iu

export interface HeadingForm {
  /** What is numbered, in lower case: "chapter", "letter", or nothing. */
  word: string
  /** Undefined where the number is none that we can read. */
  value?: number
  roman: boolean
  spelled: boolean
  /** What follows the number on the line. */
  name: string
}

// What closes somebody's words in one language opens them in another: “No.” „Nein.“ »Nein.« « Non. »
const CLOSED = String.raw`(?:\s?["”’'»«“‘」』])*$`
const ENDS_IN_STOP = pattern(`[.。۔।]${CLOSED}`)
/** Or in a line to write on, as "Name: ____". */
const ENDS_IN_COMMA = pattern(`[,;:_、，；：،؛]${CLOSED}`)
const ENDS_IN_CRY = pattern(`[!?…—–-]${CLOSED}`)
/** Some languages open them with a dash, as in "—¿Dónde?", which "– 1 –" is not. */
const SPEECH = /^[*_]*(?:["“”‘'«»„‚「『]|[–—-]\s?[^\s–—-].*[^\s–—-]$)/

export function beginsInSpeech(plain: string): boolean {
  return SPEECH.test(plain)
}

/** It ends as no title does, or is a line of dialogue. */
export function endsLikeProse(plain: string): boolean {
  const end = plain.slice(-40).replace(/[*_]|<\/\w+>/g, '')
  return ENDS_IN_STOP.test(end) || ENDS_IN_COMMA.test(end) || (beginsInSpeech(plain) && ENDS_IN_CRY.test(end))
}

/** After a label and its number, as in "Book two rooms for the night." */
function goesOnAsSentence(rest: string): boolean {
  return /^,?\s+\p{Ll}/u.test(rest) && endsLikeProse(rest)
}

function opensWithLabel(plain: string): boolean {
  const label = OPENS_WITH_LABEL.exec(plain)?.[0]
  if (!label) return false
  return headingForm(plain)?.value !== undefined || STOP_OR_NOTHING.test(plain.slice(label.length))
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

/**
 * Markdown also writes a heading as a title above a row of these signs. On a page, any line above one is a heading
 * (`headingsOf`), but in a draft, hyphens under a sentence were meant as a scene break.
 */
export function headingUnderline(row = '', above = '', before = ''): string | undefined {
  const [, sign] = /^ {0,3}(=|-)\1+\s*$/.exec(row) ?? []
  return sign && isBlank(before) && isProseLine(above) && readsLikeTitle(above) ? sign : undefined
}

/** Every word but the little ones. */
function isCapitalised(plain: string): boolean {
  const isLittle = (word: string) =>
    (word.match(/\p{L}/gu)?.length ?? 0) <= 3 || /^(from|into|onto|over|than|upon|with)$/.test(word)
  return (
    !/^\P{L}*\p{Ll}/u.test(plain) && plain.split(' ').every((word) => isLittle(word) || /^\P{L}*\p{Lu}/u.test(word))
  )
}

/** Sure of it, whatever stands around the line. */
export function readsLikeSubtitle(plain: string): boolean {
  const isSpeech = beginsInSpeech(plain) || /["“”„«»]/.test(plain)
  return (
    plain.length <= MAX_TITLE_CHARS &&
    !isSpeech &&
    !/[.!?,;:]$/.test(plain) &&
    /\p{L}/u.test(plain) &&
    isCapitalised(plain)
  )
}

/** "9:40 a.m." and "Washington, D.C." end in no sentence's stop. */
function withoutStopOfLetters(plain: string): string {
  return plain.replace(/(?<=\.\p{L})\.$/u, '')
}

/** Sure of it where the line is set apart. */
export function readsLikeHeading(line: string): boolean {
  const plain = withoutStopOfLetters(line)
  // Some write their titles in small letters.
  const isLabel = plain.length <= MAX_LABEL_CHARS && !/[.!?…。！？۔؟]["”’'」』]?$/.test(plain)
  // It neither begins nor ends somebody's words.
  const isSpeech = beginsInSpeech(plain) || /^[^"“„]*["”“]$/.test(plain)
  return couldBeTitle(plain) && !isSpeech && (isLabel || isCapitalised(plain))
}

/** Where a heading is expected. It may be a question or somebody's words, and long; old ones end in a full stop. */
export function couldBeTitle(line: string): boolean {
  const plain = withoutStopOfLetters(line)
  if (plain.length > MAX_HEADING_CHARS || !/[\p{L}\p{N}]/u.test(plain) || ENDS_IN_COMMA.test(plain)) return false
  return !ENDS_IN_STOP.test(plain) || /\.\.\.$/.test(plain) || (isCapitalised(plain) && plain.length <= MAX_TITLE_CHARS)
}

function numbered(word: string, token: string, name: string): HeadingForm | undefined {
  const isPremier = PREMIER.split('|').includes(token.toLowerCase())
  const spelled = isPremier ? 1 : (numberFromWords(token) ?? numberFromOrdinal(token))
  const value = /^\d/.test(token) ? Number(token) : (spelled ?? fromRoman(token))
  if (!value) return undefined
  const roman = !spelled && !/^\d/.test(token)
  return { word: word.toLowerCase(), value, roman, spelled: spelled !== undefined, name: withoutSeparators(name) }
}

/** Reads a heading that is numbered. Undefined for any other line. */
export function headingForm(plain: string): HeadingForm | undefined {
  // In a text with wrapped lines, any line of a paragraph may begin with such a word.
  const [first, ...others] = plain.split(' ')
  const isLabel = others.length === 1 && kindOfWord(first) === 'chapter'
  const isProse = /^\p{Ll}/u.test(plain) && !isLabel && (endsLikeProse(plain) || others.length > 3)
  if (isProse || plain.endsWith(',')) return undefined
  const [, ordinal, figures, turned = ''] = TURNED.exec(plain) ?? []
  if (ordinal || (figures && kindOfWord(turned))) return numbered(turned, ordinal ?? figures ?? '', '')
  const [labelled, word = '', number = ''] = LABELLED.exec(plain) ?? []
  const rest = plain.slice(labelled?.length)
  // "IV. Eighty-Six" is the fourth.
  const isOwnLabel = STOP_OR_NOTHING.test(rest) && !NUMBERED.test(word)
  if (labelled && (kindOfWord(word) ? !goesOnAsSentence(rest) : isOwnLabel)) {
    const form = numbered(word, number, rest)
    if (form) return form
  }
  const [label, ...words] = FOREIGN.exec(plain) ?? EASTERN.exec(plain) ?? []
  const name = withoutSeparators(plain.slice(label?.length))
  if (label === undefined || (name && endsLikeProse(plain))) return withoutLabel(plain)
  return { word: words.find(Boolean)?.toLowerCase() ?? '', roman: false, spelled: true, name }
}

/** "3. The Storm", "IV", "Twelve" */
function withoutLabel(plain: string): HeadingForm | undefined {
  const token = NUMBERED.exec(plain)?.[0]
  if (!token) return undefined
  const rest = plain.slice(token.length)
  const separator = /^\.?\s*[—–:-]*\s*/.exec(rest)?.[0] ?? ''
  if (rest.length > separator.length && !separator.trim()) return undefined
  // "3:10 to Yuma", "Two-Faced" and "X-Ray" are titles as they stand.
  if (/^[.:]\d|^-\p{L}/u.test(rest) || isTimeOrInitials(token, rest)) return undefined
  const form = numbered('', token, rest)
  return form?.roman && token !== token.toUpperCase() ? undefined : form
}

function withoutSeparators(text: string): string {
  return text.replace(/^[\s.:：)—–-]+/, '')
}

export function kindOfWord(word = ''): 'chapter' | 'part' | undefined {
  return CHAPTER_WORD.test(word) ? 'chapter' : PART_WORD.test(word) ? 'part' : undefined
}

/** A heading that is no more than "Prologue", say. */
export function isOnceWord(plain: string): boolean {
  return ONCE.test(plain)
}

/** What a heading such as "Chapter 3", "Prologue" or "Part Two" begins. */
export function labelOf(plain: string): 'chapter' | 'part' | undefined {
  if (isOnceWord(plain) || (FRAMING.test(plain) && !endsLikeProse(plain))) return 'chapter'
  const form = headingForm(plain)
  return form && kindOfWord(form.word)
}

/** The number that the book can write by itself. `rest` is the title without its label and number, and may be empty. */
export function headingNumber(title: string): (TypedForm & { value: number; rest: string }) | undefined {
  const plain = plainTextOf(title)
  const { word = '', value, roman = false, spelled = false, name: rest = '' } = headingForm(plain) ?? {}
  // That is "Chapter One", and neither "Chapter the First" nor "Letter One".
  if (!value || !/^(ch(ap(ter)?)?)?$/.test(word) || ORDINAL.test(plain)) return undefined
  return { value, rest, roman, word: word !== '', spelled }
}

/** "Chapter1", "ch.1" */
const UNSPACED = pattern(String.raw`^(${CHAPTER}|${PART})[.-]?(?=\d)`)

/** Without the marks that some type around a heading, as in "~ 1 ~" and "1)", or draw after it. */
export function undecorated(typed: string): string {
  const plain = typed.replace(UNSPACED, '$1 ').replace(/^(\d+)\)$/, '$1')
  const [before = ''] = /^[\p{S}\p{Pd}*#•·]+\s+/u.exec(plain) ?? []
  const [after = ''] = /\s[\p{S}\p{Pd}*#•·]+$/u.exec(plain) ?? []
  const heading = plain.slice(before.length, plain.length - after.length).trim()
  return after && (before || after.length > 3) && /[\p{L}\p{N}]/u.test(heading) ? heading : plain
}

export function joinedTitle(label: string, title: string): string {
  return title ? `${label}${/[.:!?—–-]$/.test(label) ? '' : ':'} ${title}` : label
}
