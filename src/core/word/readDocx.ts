// Turns a Word document into Markdown chapters and the pictures that they show.

import { parse } from 'node:path'
import { fieldText } from '../../shared/book/details/fields'
import { nameForDisk } from '../../shared/book/names'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { imageSize } from '../../shared/book/pictures/imageSize'
import { pictureSizeOf } from '../../shared/book/pictures/pictureSizes'
import { IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { CONTENTS_HEAD, joinedTitle } from '../../shared/draft/chapters'
import { marksInRow } from '../../shared/draft/lines'
import { BARE_LABEL_RE, endsLikeProse, labelOf, readsLikeSubtitle, readsLikeTitle } from '../../shared/draft/titles'
import { escapeAttribute } from '../../shared/escapeHtml'
import { KDP_DPI, printSharpness, sizeForWidth } from '../../shared/print/sharpness'
import { squeeze } from '../../shared/values'
import { freeName } from '../files/freeName'
import { hasText, type Omission, readParagraphs, type WordParagraph, type WordPicture } from './paragraphs'
import { headingMarkdown, spansToMarkdown } from './spansToMarkdown'
import { openWordFile } from './wordFile'

export interface WordChapter {
  /** Fit for a file, but two chapters may have the same. */
  name: string
  text: string
  /** How many it shows, and how many of those would print soft on the default page. */
  pictures: { count: number; soft: number }
  hasTable: boolean
}

export interface WordDraft {
  title: string
  chapters: WordChapter[]
  /** The files that the chapters expect in the images folder. */
  media: { file: string; data: Buffer }[]
  /** One entry for each thing that was left out. */
  omitted: Omission[]
}

const MAX_NAME_CHARS = 60
const MAX_CHAPTER_LINE_CHARS = 60
const MAX_TITLE_CHARS = 80
const MAX_SCENE_BREAK_MARKS = 7
const SCENE_BREAK = '---'
const EMPTY_LINE = '<p></p>'
const CONTENTS_FIELD = fieldText('contents')
const CHAPTER_LINE =
  /^((chapter|part|book) [\p{L}\p{N}_-]|(prologue|epilogue|introduction|preface|foreword|afterword|acknowledgments)\b)/iu

function plainOf({ spans }: WordParagraph): string {
  return squeeze(spans.map(({ text }) => text).join(''))
}

function isChapterLine(paragraph: WordParagraph): boolean {
  const plain = plainOf(paragraph)
  return (
    !paragraph.contents && plain.length <= MAX_CHAPTER_LINE_CHARS && CHAPTER_LINE.test(plain) && readsLikeTitle(plain)
  )
}

/** "The Dock" under "CHAPTER ONE" belongs to the title. Set as body text, a short line may be the story's first. */
function isTitleUnder(label: WordParagraph, below: WordParagraph): boolean {
  const [plain, title] = [plainOf(label), plainOf(below)]
  const isSetAsTitle = below.heading > 0 || below.spans.every(({ text, bold }) => bold || !text.trim())
  const isLabel = BARE_LABEL_RE.test(plain) && labelOf(plain) === 'chapter'
  if (below.pictures.length > 0 || label.breakAfter || below.breakBefore || below.breakAfter) return false
  return isLabel && isSetAsTitle && !below.contents && !labelOf(title) && readsLikeSubtitle(title)
}

function withTitlesJoined(paragraphs: readonly WordParagraph[]): WordParagraph[] {
  const joined: WordParagraph[] = []
  let label: WordParagraph | undefined
  for (const paragraph of paragraphs) {
    if (!hasText(paragraph)) joined.push(paragraph)
    else if (label && isTitleUnder(label, paragraph)) {
      label.spans = [{ text: joinedTitle(plainOf(label), plainOf(paragraph)), bold: false, italic: false }]
      label = undefined
    } else {
      joined.push(paragraph)
      label = paragraph
    }
  }
  return joined
}

/** The places of the entries in a typed contents list: each comes again further down, without its page number. */
function contentsEntries(paragraphs: readonly WordParagraph[]): number[] {
  const plain = paragraphs.map(plainOf)
  const lastPlace = new Map(plain.map((text, at) => [text.toLowerCase(), at]))
  const entries: number[] = []
  for (let at = plain.findIndex((text) => CONTENTS_HEAD.test(text)) + 1; at > 0 && at < plain.length; at++) {
    const entry = (plain[at] ?? '').toLowerCase()
    if (!entry) continue
    const titles = [entry, entry.replace(/(?<![\s.·…])[\s.·…]+\d+$/, '')]
    if (!titles.some((title) => (lastPlace.get(title) ?? 0) > at)) break
    entries.push(at)
  }
  return entries
}

/** Says for each paragraph whether a chapter may start there. */
function startsIn(paragraphs: readonly WordParagraph[]): boolean[] {
  if (paragraphs.some(({ heading }) => heading === 1)) return paragraphs.map(({ heading }) => heading === 1)
  if (paragraphs.some(({ breakBefore, breakAfter }) => breakBefore || breakAfter))
    return paragraphs.map(({ breakBefore }, at) => breakBefore || paragraphs[at - 1]?.breakAfter === true)
  const lines = paragraphs.map(isChapterLine)
  for (const entry of contentsEntries(paragraphs)) lines[entry] = false
  return lines.filter(Boolean).length > 1 ? lines : []
}

/** Paragraphs without text join the chapter after them, or at the end the one before. */
function chaptersOf(paragraphs: readonly WordParagraph[]): WordParagraph[][] {
  const starts = startsIn(paragraphs)
  const lastText = paragraphs.findLastIndex(hasText)
  const chapters: WordParagraph[][] = lastText < 0 ? [] : [[]]
  let holdsText = false
  for (const [at, paragraph] of paragraphs.entries()) {
    if (starts[at] && holdsText && at <= lastText) {
      chapters.push([])
      holdsText = false
    }
    chapters.at(-1)?.push(paragraph)
    holdsText ||= hasText(paragraph)
  }
  return chapters
}

function sizeOf({ inches }: WordPicture): string {
  return inches ? sizeForWidth(inches, DEFAULT_PAGE_SETUP) : 'full'
}

function isSoft(picture: WordPicture): boolean {
  const pixels = imageSize(picture.entry.data)
  const share = (pictureSizeOf(sizeOf(picture))?.percent ?? 100) / 100
  return pixels !== undefined && printSharpness(pixels, DEFAULT_PAGE_SETUP, { share }).dpi < KDP_DPI
}

function pictureLine(picture: WordPicture, file: string): string {
  return `<img src="${IMAGES_FOLDER}/${file}" alt="${escapeAttribute(picture.alt)}" data-size="${sizeOf(picture)}">`
}

function blockOf(paragraph: WordParagraph, isFirst: boolean): string {
  // Word's page numbers would be wrong in the book, so the book's own list takes the place of its entries.
  if (paragraph.contents) return CONTENTS_FIELD
  const plain = plainOf(paragraph)
  const marks = marksInRow(plain)
  if (marks > 0 && marks <= MAX_SCENE_BREAK_MARKS) return SCENE_BREAK
  if (paragraph.heading) return headingMarkdown(paragraph.heading, plain)
  if (paragraph.list) return `- ${spansToMarkdown(paragraph.spans)}`
  const isTitle = isFirst && plain.length <= MAX_TITLE_CHARS && !endsLikeProse(plain)
  return isTitle ? headingMarkdown(1, plain) : spansToMarkdown(paragraph.spans)
}

function isBody(paragraph: WordParagraph | undefined): boolean {
  if (!paragraph || !hasText(paragraph)) return false
  const { heading, list, cell, contents } = paragraph
  return !heading && !list && !cell && !contents && marksInRow(plainOf(paragraph)) === 0
}

function isEmptyLine(paragraph: WordParagraph): boolean {
  const { pictures, lineBelow, breakBefore, breakAfter } = paragraph
  return !hasText(paragraph) && pictures.length === 0 && !lineBelow && !breakBefore && !breakAfter
}

/** The empty lines between each two paragraphs of body text, by the position of the second. */
function gapsIn(paragraphs: readonly WordParagraph[]): Map<WordParagraph, number> {
  const gaps = new Map<WordParagraph, number>()
  let last = -1
  for (const [at, paragraph] of paragraphs.entries()) {
    if (isEmptyLine(paragraph)) continue
    if (isBody(paragraph) && isBody(paragraphs[last])) gaps.set(paragraph, at - last - 1)
    last = at
  }
  return gaps
}

/** Where paragraphs have more empty lines above them than most, one stays: many an author sets scenes apart so. */
function setApart(paragraphs: readonly WordParagraph[]): Set<WordParagraph> {
  const gaps = gapsIn(paragraphs)
  const usual = [...gaps.values()].sort((a, b) => a - b)[gaps.size >> 1] ?? 0
  return new Set([...gaps].flatMap(([paragraph, gap]) => (gap > usual ? paragraph : [])))
}

function toMarkdown(
  paragraphs: readonly WordParagraph[],
  apart: ReadonlySet<WordParagraph>,
  fileOf: (picture: WordPicture) => string,
): string {
  const first = paragraphs.find(hasText)
  let text = ''
  let last = ''
  function add(block: string): void {
    if (block === last && [CONTENTS_FIELD, SCENE_BREAK].includes(block)) return
    const isInList = last.startsWith('- ') && block.startsWith('- ')
    text += `${text === '' || isInList ? '' : '\n'}${block}\n`
    last = block
  }
  const isUnderText = () => last !== '' && !last.startsWith('#')
  for (const [at, paragraph] of paragraphs.entries()) {
    if (apart.has(paragraph) && isUnderText()) add(EMPTY_LINE)
    for (const picture of paragraph.pictures) add(pictureLine(picture, fileOf(picture)))
    if (hasText(paragraph)) add(blockOf(paragraph, paragraph === first))
    // Word draws one line under neighbours that all have it.
    if (paragraph.lineBelow && !paragraphs[at + 1]?.lineBelow && isUnderText()) add(SCENE_BREAK)
  }
  return text
}

/** With an underscore in front, the chapter would be a working page and not in the book. */
function nameOf(chapter: readonly WordParagraph[], place: number): string {
  const first = chapter.find(hasText)
  if (first?.contents) return 'Contents'
  const words = squeeze(nameForDisk(first ? plainOf(first) : '')).replace(/^[_.\s]+/, '')
  return nameForDisk(words.slice(0, MAX_NAME_CHARS)).replace(/[.\s]+$/, '') || `Part ${place + 1}`
}

/** `prefix` goes before the name of each picture's file. */
export async function readDocx(bytes: Uint8Array, prefix = ''): Promise<WordDraft> {
  const file = await openWordFile(bytes)
  const { paragraphs: read, omitted } = readParagraphs(file)
  const paragraphs = withTitlesJoined(read)

  const media = new Map<WordPicture['entry'], string>()
  function fileOf({ entry }: WordPicture): string {
    const { name, ext } = parse(entry.name)
    const stem = (prefix + name).replace(/[^\w.-]+/g, '-').replace(/^\.+/, '') || 'picture'
    const file = media.get(entry) ?? freeName([...media.values()], stem, ext.toLowerCase(), '-')
    media.set(entry, file)
    return file
  }

  const apart = setApart(paragraphs)
  const chapters: WordChapter[] = []
  for (const [place, chapter] of chaptersOf(paragraphs).entries()) {
    const pictures = chapter.flatMap((paragraph) => paragraph.pictures)
    chapters.push({
      name: nameOf(chapter, place),
      text: toMarkdown(chapter, apart, fileOf),
      pictures: { count: pictures.length, soft: pictures.filter(isSoft).length },
      hasTable: chapter.some(({ cell }) => cell),
    })
  }
  return { title: file.title, chapters, media: [...media].map(([{ data }, file]) => ({ file, data })), omitted }
}
