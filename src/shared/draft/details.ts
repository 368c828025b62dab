// What a draft says about its book: on its first page, and in the book.json files that lie in its folders.

import { BOOK_TYPES, type BookType } from '../book/details/details'
import { frontMatterValue } from '../book/text/markdownFrontMatter'
import { loose } from '../book/text/renamedHeading'
import { asText, compact, oneOf, onlyTrue } from '../values'
import { ARTICLE, KIND } from './headingWords'
import { CONTENTS_HEAD } from './knownHeadings'
import { isOneSentence } from './layout'
import { countWords, endsSentence, maskText, plainTextOf } from './lines'
import { DEDICATION, HEAD_OF_NOTE, IMPRINT, labelOf, readsLikeHeading, readsLikeSubtitle, signedBy } from './titles'

export interface FrontInfo {
  title?: string
  author?: string
  subtitle?: string
  dedication?: string
  /** Quotations and their sources, each on a line. */
  epigraph?: string
}

export interface AgreedDetails {
  title?: string
  author?: string
  subtitle?: string
  bookType?: BookType
  firstPublished?: string
  publicDomain?: true
}

const MAX_LINE = 120
const MAX_BY_LINE = 80
const MAX_TITLE_PAGE_WORDS = 60
const MAX_BARE_TITLE_WORDS = 12
const MAX_EPIGRAPH_CHARS = 800
const MAX_INSCRIPTION = 300
const NOT_THE_BOOKS = /project gutenberg|^title page$|^\[.*\]$|^\{\{\w+\}\}$|^(<[^<>]*>)+$|^(#\p{L}[^\s#]*\s?)+$/iu
/** What other programs put before the title, and authors on a form. */
const TITLE_MARK = /^(%|title:)\s+/i
const KIND_OF_BOOK = new RegExp(
  String.raw`^(an? ([\p{L}-]+ )?(novel|novella|memoir|story|romance|thriller|mystery|biography|history)|([\p{L}-]+ )?(poems|stories|tales|essays)|((${ARTICLE}) ([\p{L}-]+ )?)?[\p{L}-]*(${KIND}))$`,
  'iu',
)
const FULL_NAME = /^\p{Lu}[\p{L}.’'-]*( [\p{L}.’'-]+){1,4}$/u
/** A word in small letters, other than those that a name may hold. */
const SMALL_WORD = / (?!(d[aei]l?|d[ao]s|della|la|v[ao]n|de[nr]|ter|bin|al|y) )\p{Ll}/u
const NOBODY = new RegExp(`^(an?|the|${ARTICLE}) | (stories|tales|poems|essays)$`, 'i')
/** Who said the quotation above it, as in "— Ann Lee, *Tides*". */
const SOURCE = /^\p{Pd}+\s*(?!an? )\p{L}.*[^\p{Pd}\s]$/iu
const QUOTATION = /^["“„‘'«]/
/** The last quotation mark of a line, caught if it opens a quotation. */
const LAST_QUOTE = /^.*(?:(?:^|[\s(])(["“„‘'«])|["”“’'»](?![\p{L}\p{N}]))/u
const QUOTATION_END = /[.!?…]\s?["”“’'»]$/
/** "“Cold burns.” — Ada Lane" on one line. */
const SOURCE_BEHIND = /^(["“„‘'«].*[.!?…]\s?["”“’'»])\s*(?=\p{Pd}\s*\p{L})/u
/** "Homer", "Psalm 107:23", "*Tides*, IV" */
const BARE_SOURCE = /^\*?\p{Lu}[^.!?…]*[\p{L}\p{N}”)]$/u
/** A dedication's page has it all in italics. */
const EMPHASIS = /([*_])([^*_]+)\1/g
/** What reviewers say is set as an epigraph is. */
const PRAISE = /^(advance )?praise for /i
const OTHER_PAGE = new RegExp(
  `${PRAISE.source}|^(copyright|©|isbn|all rights|first published|dedication|epigraph|(also|other books|books) by|by the same author)`,
  'i',
)

/** It stands where a subtitle would. */
const DRAFT = /^(\(?working title\)?|([\p{L}\d]+ )?draft|draft .*\d.*)$/iu

function authorByRole(lines: readonly string[]): string | undefined {
  return lines
    .map((line) => plainTextOf(/^\s*:author:\s(.*)/s.exec(line)?.[1] ?? ''))
    .find((name) => name && !/\{\{\w+\}\}/.test(name))
}

export function isFullName(line = ''): boolean {
  return FULL_NAME.test(line) && [SMALL_WORD, NOBODY, IMPRINT, DEDICATION].every((other) => !other.test(line))
}

/** Whether these are a title, a subtitle and an author's name, with nothing to say which is which. */
function areThreeNames([title = '', subtitle = '', author, ...others]: readonly string[]): boolean {
  const isTitled = readsLikeHeading(title) && /^\p{Lu}.*[\p{L}\p{N}]$/u.test(subtitle)
  return isTitled && isFullName(author) && others.every((line) => IMPRINT.test(line))
}

/** On the line "by Ann Lee", or below a lone "by" or "A Novel", or on the last of three. */
function authorAt(lines: readonly string[], at: number): string | undefined {
  const line = lines[at] ?? ''
  if (
    at > 1 &&
    KIND_OF_BOOK.test(lines[at - 1] ?? '') &&
    FULL_NAME.test(line) &&
    !/^by /i.test(line) &&
    !DEDICATION.test(line)
  )
    return line
  if (at === 2 && areThreeNames(lines) && !lines.some((other) => signedBy(other) !== undefined)) return line
  const name = signedBy(line) ?? /^by (.+)/i.exec(line)?.[1]
  const author = name === '' ? lines[at + 1] : name
  return author && author.length <= MAX_BY_LINE ? author : undefined
}

const ADDRESS = /^(?!.*\bisbn\b)(?:(?:tel|phone|e-?mail)\b|.*(?:@|(?<!\d)\d{3}[ -]\d{3,4}\b|(?:\d[ ()./-]*){9}))/i
/** A manuscript's title page begins with its author's address and its length. */
const CONTACT = new RegExp(String.raw`${ADDRESS.source}|^word ?count\b|^agent:|\d words\b`, 'i')
/** It may stand on the line of her name. */
const LENGTH = /(^|,?\s+)\(?(word ?count\b.*|(about |approx(\.|imately)? |c\. ?)?\d[\d., ]{3,}words\)?)$/i
/** Part of an address, or of a form: "12 Quay Road", "Agent: Jon Reed". */
const CONTACT_DETAIL = /[\d@:]/

function isNameOf(author: string | undefined, line: string): boolean {
  return author !== undefined && loose(signedBy(line) || line) === loose(author)
}

function belowAddress(lines: readonly string[]): readonly string[] {
  return lines.slice(lines.findLastIndex((line) => CONTACT.test(line)) + 1)
}

/** Where the author's name stands though nothing says "by": right above her address, at the top or below the title. */
function nameAt(lines: readonly string[], hasLength: boolean): number {
  const detail = lines.findIndex((line, at) => at > 0 && CONTACT_DETAIL.test(line.replace(LENGTH, '')))
  const name = lines.slice(0, detail < 0 ? undefined : detail).findLastIndex(isFullName)
  const hasAddress = lines.some((line) => ADDRESS.test(line) && !endsSentence(line))
  if (name !== 0) return hasAddress || hasLength ? name : -1
  // "Salt Road" may also be a title, with "A Novel" below. So may a name above it, with "A Novel" below both.
  const [author, title = '', kind = '', ...others] = lines
  const isAboveTitle = KIND_OF_BOOK.test(kind) && !others.some(isFullName)
  const isSender = hasAddress || isAboveTitle || lines.slice(1).some((line) => isNameOf(author, line))
  return isSender && !KIND_OF_BOOK.test(title) ? 0 : -1
}

/** The title, and what stands between it and the author's name. */
function titleAbove(byLine: number, lines: readonly string[], hasSender: boolean): readonly (string | undefined)[] {
  if (byLine < 0) {
    const [title, subtitle = ''] = hasSender ? belowAddress(lines.slice(1)) : lines
    return KIND_OF_BOOK.test(subtitle) ? [title, subtitle] : [title]
  }
  const named = belowAddress(lines.slice(0, byLine))
  if (named.length === 0) return lines.slice(0, 1)
  const hasAddress = hasSender || named.length < byLine
  if (!hasAddress || named.length < 3) return named.length === 2 ? named : named.slice(0, 1)
  // The rest of the address comes first.
  return named.slice(/^an? /i.test(named.at(-1) ?? '') ? -2 : -1)
}

/** What the lines of a title page say. `byLine` is the position of the author's name below the title. */
function readTitlePage(typed: readonly string[]) {
  const end = typed.findLastIndex((line) => line.replace(LENGTH, '')) + 1
  const [first = '', ...others] = typed.slice(0, end)
  const alone = first.replace(LENGTH, '')
  const lines = [isFullName(alone) ? alone : first, ...others]
  const name = nameAt(lines, end < typed.length)
  const sender = name === 0 ? lines[0] : undefined
  const byLine = lines.findIndex(
    (line, at) => authorAt(lines, at) || (at > 0 && (at === name || isNameOf(sender, line))),
  )
  const [title = '', subtitle] = titleAbove(byLine, lines, sender !== undefined)
  return { lines, byLine, title, subtitle, author: authorAt(lines, byLine) ?? lines[name] }
}

/** The author whom these lines of a title page name. */
export function authorOn(lines: readonly string[]): string | undefined {
  const { author } = readTitlePage(lines)
  return isFullName(author) ? author : undefined
}

export function isContact(line: string): boolean {
  return CONTACT.test(line) && !endsSentence(line)
}

/** What stands above a first chapter may also be a dedication, say. */
function isBookTitle(title: string, author: string | undefined): boolean {
  const isDedication = !author && DEDICATION.test(title)
  return readsLikeHeading(title) && !isDedication && title !== author && !OTHER_PAGE.test(title)
}

/** Takes out "To" on a line of its own with the names below it, in the same paragraph or the next: that is a dedication. */
function takeInscription(lines: string[]): string | undefined {
  const from = lines.findIndex((line, at) => /^(to|for|in memory of)$/i.test(line) && !lines[at - 1])
  const names = lines.findIndex((line, at) => from >= 0 && at > from && line)
  if (names < 0) return undefined
  const length = [...lines.slice(names), ''].indexOf('') + names - from
  const text = lines
    .slice(from, from + length)
    .filter(Boolean)
    .join(' ')
  // Right above the author's name, it is the title.
  const isTitle = /^by /i.test(lines.slice(from + length).find(Boolean) ?? '')
  if (isTitle || text.length > MAX_INSCRIPTION) return undefined
  lines.splice(from, length)
  return text
}

/** Its first sentence may run over several lines. One more line belongs to it where nothing else stands before the end. */
function dedicationIn(lines: readonly string[], end = 0): string | undefined {
  // "For whom the bell tolls" may be a line of a quotation.
  let isQuoted = false
  const from = lines.findIndex((line, at) => {
    const above = lines[at - 1] ?? ''
    // "The publisher has made every effort / to ensure", on a copyright page
    const isInSentence = !readsLikeHeading(above) && isOneSentence(above, line)
    const isOther = isQuoted || isInSentence || HEAD_OF_NOTE.test(above)
    const isFirst = !isOther && line.length <= MAX_LINE && DEDICATION.test(line)
    const mark = LAST_QUOTE.exec(line)
    if (mark) isQuoted = mark[1] !== undefined
    return isFirst
  })
  if (from < 0) return undefined
  const goesOn = (line: string, before: string) => /,$/.test(before) || /^\p{Ll}/u.test(line)
  const stop = lines.findIndex((line, at) => at > from && !goesOn(line, lines[at - 1] ?? ''))
  const first = lines.slice(from, stop < 0 ? undefined : stop)
  const [other = '', ...more] = lines.slice(from + first.length, end)
  const isWhole = from === 0 && more.length === 0 && other.length <= MAX_LINE && !OTHER_PAGE.test(other)
  return first.join(' ') + (other && isWhole ? `\n${other}` : '')
}

/** On a page of its own, a quotation needs no dash before its source, or no source. */
function epigraphAlone(lines: readonly string[]): string | undefined {
  const [first = ''] = lines
  const end = QUOTATION.test(first) ? lines.findIndex((line) => QUOTATION_END.test(line)) : -1
  const [source = '', ...others] = lines.slice(Math.max(0, end) + 1)
  const isNamed = isFullName(source.replace(/,.*/, ''))
  const isQuotation = end < 0 ? isNamed && first.endsWith('.') : isNamed || !source || BARE_SOURCE.test(source)
  if (!isQuotation || others.length > 0 || lines.some((line) => OTHER_PAGE.test(line))) return undefined
  return source ? [...lines.slice(0, -1), `— ${source}`].join('\n') : lines.join('\n')
}

/** From the first quotation to the last source. Without quotation marks, it is told only from a page of its own. */
function epigraphIn(lines: readonly string[], byLine: number): { from: number; text: string } | undefined {
  const source = lines.findIndex((line, at) => at > byLine && SOURCE.test(line))
  const end = lines.findLastIndex((line) => SOURCE.test(line)) + 1
  const isAlone = byLine < 0 && end === lines.length && !DEDICATION.test(lines[0] ?? '')
  const quoted = lines.findIndex((line, at) => at > byLine && QUOTATION.test(line))
  const from = quoted < 0 && isAlone ? 0 : quoted
  const text = lines.slice(from, end).join('\n')
  if (from >= 0 && from < source && text.length <= MAX_EPIGRAPH_CHARS) return { from, text }
  const alone = byLine < 0 ? epigraphAlone(lines) : undefined
  return alone && alone.length <= MAX_EPIGRAPH_CHARS ? { from: 0, text: alone } : undefined
}

/** Reads the text above a draft's first chapter. */
export function frontInfo(front: string): FrontInfo {
  const raw = maskText(front).lines
  const plain = raw.map((line) => plainTextOf(line.replace(/^\\(?=-)|\\$/g, '')))
  const inscription = takeInscription(plain)
  const all = plain
    .map((line) => line.replace(TITLE_MARK, '').replace(/^author:\s+/i, 'by '))
    .filter((line) => line && !NOT_THE_BOOKS.test(line))
    .flatMap((line) => line.replace(SOURCE_BEHIND, '$1\n').split('\n'))
  const contents = all.findIndex((line) => CONTENTS_HEAD.test(line))
  const { lines, byLine, title, subtitle, ...page } = readTitlePage(contents < 0 ? all : all.slice(0, contents))
  const author = page.author ?? authorByRole(raw)
  const short = (line: string | undefined, most = MAX_LINE) => (line && line.length <= most ? line : undefined)
  const epigraph = lines.some((line) => PRAISE.test(line)) ? undefined : epigraphIn(lines, byLine)
  const isTitled = epigraph?.from !== 0 && isBookTitle(title, author)
  const others = epigraph ? lines.toSpliced(epigraph.from, epigraph.text.split('\n').length) : lines
  // "To the Lighthouse" may be the title.
  const below = isTitled ? dedicationIn(others.slice(1)) : dedicationIn(others, epigraph?.from ?? lines.length)
  const dedication = inscription ?? below
  return compact({
    title: short(frontMatterValue(front, 'title') ?? (isTitled ? title : undefined)),
    author: frontMatterValue(front, 'author') ?? author,
    subtitle: DRAFT.test(subtitle ?? '') ? undefined : short(subtitle),
    dedication: dedication?.replace(EMPHASIS, '$2'),
    epigraph: epigraph?.text,
  })
}

/**
 * Whether the page above a manuscript's first chapter only names the book, as the book's own title page does. A poem
 * may be as short, have the collection's title, or a line such as "By the river".
 */
export function isTitlePage(text: string, bookTitle: string): boolean {
  const { title = '', author } = frontInfo(text)
  const words = countWords(text)
  const isSigned = author !== undefined && readsLikeSubtitle(author) && words <= MAX_TITLE_PAGE_WORDS
  const isBare = title !== '' && loose(title) === loose(bookTitle) && words <= MAX_BARE_TITLE_WORDS
  return (isSigned || isBare) && !labelOf(title)
}

/** What stands above the copyright page, a contents list and the like. */
export function titlePageOf(front: string): string {
  const lines = front.split('\n')
  const end = lines.map(plainTextOf).findIndex((line) => CONTENTS_HEAD.test(line) || OTHER_PAGE.test(line))
  return lines.slice(0, end < 0 ? undefined : end).join('\n')
}

/** For a page right below the title page. A story or poem may well begin with such a line. */
export function isDedicationPage(text: string): boolean {
  const [sentence] = frontInfo(text).dedication?.split('\n') ?? []
  return sentence !== undefined && countWords(sentence) === countWords(text.replace(/^#+ /, ''))
}

/** The Book Details on which all of these records agree. */
export function agreedDetails(metas: readonly Record<string, unknown>[]): AgreedDetails {
  const agreed = (field: keyof AgreedDetails) => {
    const [value, other] = new Set(metas.map((meta) => asText(meta[field]).trim()).filter(Boolean))
    return other ? undefined : value
  }
  return compact({
    title: agreed('title'),
    author: agreed('author'),
    subtitle: agreed('subtitle'),
    bookType: oneOf(
      BOOK_TYPES.map(({ id }) => id),
      agreed('bookType'),
    ),
    firstPublished: agreed('firstPublished'),
    publicDomain: onlyTrue(metas.length > 0 && metas.every((meta) => meta.publicDomain === true)),
  })
}
