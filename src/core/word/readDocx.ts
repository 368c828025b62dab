// Turns a Word document into Markdown chapters and the pictures that they show.

import { parse } from 'node:path'
import { fieldText } from '../../shared/book/details/fields'
import { nameForDisk } from '../../shared/book/names'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { imageSize } from '../../shared/book/pictures/imageSize'
import { pictureSizeOf } from '../../shared/book/pictures/pictureSizes'
import { IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { isBroken, layoutOf, repeatedBreaks } from '../../shared/draft/layout'
import { endsSentence, isRowOfMarks, isWriteIn } from '../../shared/draft/lines'
import type { ChapterStart } from '../../shared/draft/manuscript'
import { endsLikeProse, labelOf } from '../../shared/draft/titles'
import { escapeAttribute } from '../../shared/escapeHtml'
import { KDP_DPI, printSharpness, sizeForWidth } from '../../shared/print/sharpness'
import { groupBy, median, squeeze, sum } from '../../shared/values'
import { freeName } from '../files/freeName'
import { beginsPage, MAX_TITLE_CHARS, piecesOf } from './chapterPieces'
import {
  type Change,
  hasText,
  linesIn,
  type Omission,
  plainOf,
  readParagraphs,
  type Span,
  type WordParagraph,
  type WordPicture,
} from './paragraphs'
import { alignedMarkdown, headingMarkdown, linesOfSpans, spansToMarkdown } from './spansToMarkdown'
import { withVerse } from './verse'
import { openWordFile } from './wordFile'

export interface WordChapter {
  /** Fit for a file, but two chapters may have the same. */
  name: string
  text: string
  /** How many it shows, and how many of those would print soft on the default page. */
  pictures: { count: number; soft: number }
  hasTable: boolean
  /** Of "front" matter, such as a title page, the book makes its own. */
  kind: ChapterStart['kind']
}

export interface WordDraft {
  title: string
  chapters: WordChapter[]
  /** The files that the chapters expect in the images folder. */
  media: { file: string; data: Buffer }[]
  /** One entry for each thing that was left out. */
  omitted: Omission[]
  /** The same for what came in as something else. */
  changed: Change[]
}

const MAX_NAME_CHARS = 60
/** Lines of verse are shorter. */
const MIN_PROSE_CHARS = 80
/** In twentieths of a point. */
const LEAST_LINE = 200
const SCENE_BREAK = '---'
/** No page has this sign, but the author can have a chapter parted there. */
const PAGE_BEGINS = '\f'
const EMPTY_LINE = '<p></p>'
const LINE_BREAK: Span = { text: '\n', bold: false, italic: false }
const CONTENTS_FIELD = fieldText('contents')

/** Some of the paragraph's lines as one of their own. */
function linesFrom(paragraph: WordParagraph, lines: Span[][], from: number, to: number): WordParagraph {
  const isLast = to === lines.length
  return {
    ...paragraph,
    spans: lines.slice(from, to).flatMap((line, at) => (at > 0 ? [LINE_BREAK, ...line] : line)),
    pictures: from === 0 ? paragraph.pictures : [],
    breakBefore: paragraph.breakBefore && from === 0,
    breakAfter: paragraph.breakAfter && isLast,
    lineBelow: paragraph.lineBelow && isLast,
  }
}

/** Whether most lines end only because they were full, as in a mail. */
function areWrapped(paragraphs: readonly WordParagraph[]): boolean {
  return layoutOf(paragraphs.flatMap(linesIn)).width !== undefined
}

/**
 * What was pasted from a web page or a mail may have a line break for each paragraph, and be one paragraph in Word. Where
 * the text around it is wrapped, its lines are joined later.
 */
function withoutLineBreaks(paragraph: WordParagraph, isWrapped: boolean): WordParagraph[] {
  const lines = linesOfSpans(paragraph.spans)
  if (lines.length < 3 || paragraph.heading || paragraph.list || paragraph.cell) return [paragraph]
  const texts = lines.map((line) => line.map(({ text }) => text).join(''))
  // The story may begin in the paragraph of its heading.
  const gap = labelOf(texts[0] ?? '') ? texts.indexOf('') : -1
  const heading = gap > 0 ? [linesFrom(paragraph, lines, 0, gap)] : []
  const story = texts.slice(gap + 1)
  const filled = story.filter(Boolean)
  // Verse and addresses have lines that stand together.
  const alone = story.filter((text, at) => text && !story[at - 1] && !story[at + 1])
  const isProse = sum(filled.map(({ length }) => length)) > MIN_PROSE_CHARS * filled.length
  if (isProse || 2 * alone.length > filled.length || (isWrapped && layoutOf(story).width))
    return [...heading, ...story.map((_, at) => linesFrom(paragraph, lines, gap + 1 + at, gap + 2 + at))]
  return gap > 0 ? [...heading, linesFrom(paragraph, lines, gap + 1, lines.length)] : [paragraph]
}

/** Some type a whole manuscript in the style of a heading or of the title. */
function endHeadingsOfProse(paragraphs: readonly WordParagraph[]): void {
  const chars = (alike: readonly WordParagraph[]) => sum(alike.map((paragraph) => plainOf(paragraph).length))
  const byStyle = groupBy(paragraphs.filter(hasText), ({ heading, title }) => heading || title)
  for (const alike of byStyle.values()) {
    const isProse = chars(alike) > MIN_PROSE_CHARS * alike.length && 2 * chars(alike) > chars(paragraphs)
    if (isProse) for (const paragraph of alike) Object.assign(paragraph, { heading: 0, title: false })
  }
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

/** Set to the middle, any signs part scenes, such as "…" or "<>". */
function isSceneBreak(plain: string, { align }: WordParagraph): boolean {
  const isSet = align === 'center' && /^[^\p{L}\p{N}!?"“”‘’]+$/u.test(plain)
  return (isRowOfMarks(plain) || isSet) && !isWriteIn(plain)
}

function blockOf(paragraph: WordParagraph, isFirst: boolean): string {
  // Word's page numbers would be wrong in the book, so the book's own list takes the place of its entries.
  if (paragraph.contents) return CONTENTS_FIELD
  const plain = plainOf(paragraph)
  if (isSceneBreak(plain, paragraph)) return SCENE_BREAK
  if (paragraph.heading) return headingMarkdown(paragraph.heading, plain)
  if (paragraph.list) return `- ${spansToMarkdown(paragraph.spans)}`
  const lines = linesIn(paragraph)
  // A poem may begin with three lines that are as short.
  const isShort = plain.length <= MAX_TITLE_CHARS && lines.length < 3
  const isTitle = isFirst && isShort && !endsLikeProse(plain)
  return isTitle ? headingMarkdown(1, plain) : spansToMarkdown(paragraph.spans)
}

function isBody(paragraph: WordParagraph | undefined): boolean {
  if (!paragraph || !hasText(paragraph)) return false
  const { heading, list, cell, contents } = paragraph
  return !heading && !list && !cell && !contents && !isSceneBreak(plainOf(paragraph), paragraph)
}

const hasPicture = ({ pictures }: WordParagraph) => pictures.length > 0

function isEmptyLine(paragraph: WordParagraph): boolean {
  const { pictures, lineBelow, breakBefore, breakAfter } = paragraph
  return !hasText(paragraph) && pictures.length === 0 && !lineBelow && !breakBefore && !breakAfter
}

/** The space that its own settings keep above it, in lines. */
function spaceAbove({ look }: WordParagraph): number {
  return Math.floor(Number(look?.['w:spacing'] ?? 0) / LEAST_LINE)
}

/**
 * The paragraphs of body text that do not simply follow the one above. Some go on from it: in a text that was pasted from
 * a PDF, each line is a paragraph. Some have more empty lines or space above them than most: many an author sets scenes
 * apart so.
 */
function unlikeMost(paragraphs: readonly WordParagraph[]): Map<WordParagraph, 'goesOn' | 'apart'> {
  const lines = paragraphs.map((paragraph) => (isBody(paragraph) ? linesIn(paragraph) : ['']))
  const layout = layoutOf(lines.flat())
  const found = new Map<WordParagraph, 'goesOn' | 'apart'>()
  const gaps = new Map<WordParagraph, number>()
  let last = -1
  for (const [at, paragraph] of paragraphs.entries()) {
    if (isEmptyLine(paragraph)) continue
    const [above, line] = [lines[last]?.at(-1), lines[at]?.[0]]
    if (above && line) {
      if (at === last + 1 && isBroken(above, line, layout)) found.set(paragraph, 'goesOn')
      else gaps.set(paragraph, at - last - 1 + spaceAbove(paragraph))
    }
    last = at
  }
  const usual = median([...gaps.values()])
  for (const [paragraph, gap] of gaps) if (gap > usual) found.set(paragraph, 'apart')
  return found
}

/** An address or an inscription. More lines are verse. */
const MOST_ALIGNED = 3

/** Short ones have others beside them. Where lines have tags of their own, nothing keeps a stanza together. */
function stanzasIn(paragraphs: readonly WordParagraph[]): Set<WordParagraph> {
  const filled = paragraphs.filter(hasText)
  const isCentred = filled.map((each) => each.align === 'center' && linesIn(each).length > 1)
  const isShort = (at: number) => isCentred[at] && (isCentred[at - 1] || isCentred[at + 1])
  return new Set(filled.filter((each, at) => linesIn(each).length > MOST_ALIGNED || isShort(at)))
}

/** The lines that are set to the middle or the right. How most of the text is set is for the book's look to decide. */
function linesSetApart(paragraphs: readonly WordParagraph[]): Map<WordParagraph, 'center' | 'right'> {
  const byAlign = [...groupBy(paragraphs, ({ align }) => align).values()]
  const chars = (alike: WordParagraph[]) => sum(alike.map((paragraph) => plainOf(paragraph).length))
  const [, ...others] = byAlign.sort((a, b) => chars(b) - chars(a))
  // A number may be that of a page, which the clean-up looks for.
  const stanzas = stanzasIn(paragraphs)
  const isLine = (paragraph: WordParagraph) =>
    isBody(paragraph) && !stanzas.has(paragraph) && /\p{L}/u.test(plainOf(paragraph))
  return new Map(others.flat().flatMap((each) => (each.align && isLine(each) ? [[each, each.align] as const] : [])))
}

/** Short lines, of which many begin or end within a sentence. Those of a dialogue hardly do. */
function isVerse(paragraphs: readonly WordParagraph[]): boolean {
  const lines = paragraphs.flatMap(linesIn)
  const isShort = sum(lines.map(({ length }) => length)) <= MIN_PROSE_CHARS * lines.length
  const whole = lines.filter((line) => endsSentence(line) && /^\P{L}*\p{Lu}/u.test(line))
  return isShort && 4 * whole.length <= 3 * lines.length
}

/** The chapter when it is all verse, or else what the ruler sets in alike, as a song, and each stanza. */
function versesIn(chapter: readonly WordParagraph[]): WordParagraph[][] {
  const body = chapter.filter((paragraph) => isBody(paragraph) && !paragraph.align)
  if (isVerse(body)) return [body]
  const stanzasOf = (paragraphs: WordParagraph[]) =>
    paragraphs.flatMap((each) => (linesIn(each).length > 2 && isVerse([each]) ? [[each]] : []))
  return [...groupBy(body, ({ ruler = 0 }) => ruler).values()].flatMap((alike) =>
    isVerse(alike) ? [alike] : stanzasOf(alike),
  )
}

function toMarkdown(
  paragraphs: readonly WordParagraph[],
  unlike: ReturnType<typeof unlikeMost>,
  setApart: ReturnType<typeof linesSetApart>,
  fileOf: (picture: WordPicture) => string,
): string {
  const start = paragraphs.findIndex(hasText)
  // The only line below a picture is the text of a picture book's page.
  const mayHaveTitle = paragraphs.slice(start + 1).some(hasText) || !paragraphs.slice(0, start + 1).some(hasPicture)
  let text = ''
  let last = ''
  function add(block: string, goesOn = false): void {
    if (block === last && [CONTENTS_FIELD, SCENE_BREAK].includes(block)) return
    const isInList = last.startsWith('- ') && block.startsWith('- ')
    text += `${text === '' || isInList || goesOn ? '' : '\n'}${block}\n`
    last = block
  }
  const isUnderText = () => last !== '' && !last.startsWith('#')
  let newPage = false
  for (const [at, paragraph] of paragraphs.entries()) {
    newPage ||= isUnderText() && beginsPage(paragraphs, at)
    if (unlike.get(paragraph) === 'apart' && isUnderText()) add(EMPTY_LINE)
    for (const picture of paragraph.pictures) add(pictureLine(picture, fileOf(picture)))
    const [goesOn, hasMore] = [paragraph, paragraphs[at + 1]].map((each) => each && unlike.get(each) === 'goesOn')
    const block = hasText(paragraph) && blockOf(paragraph, at === start && mayHaveTitle && !hasMore)
    const align = !goesOn && !hasMore && setApart.get(paragraph)
    if (block) {
      const text = align && !block.startsWith('# ') ? alignedMarkdown(paragraph.spans, align) : block
      add(newPage ? PAGE_BEGINS + text : text, goesOn)
      newPage = false
    }
    // Word draws one line under neighbours that all have it.
    if (paragraph.lineBelow && !paragraphs[at + 1]?.lineBelow && isUnderText()) add(SCENE_BREAK)
  }
  return text
}

/** With an underscore in front, the chapter would be a working page and not in the book. */
function nameOf(chapter: readonly WordParagraph[], place: number): string {
  const first = chapter.find(hasText)
  if (first?.contents) return 'Contents'
  const [picture] = chapter.flatMap(({ pictures }) => pictures)
  const words = squeeze(nameForDisk(first ? plainOf(first) : (picture?.alt ?? ''))).replace(/^[_.\s]+/, '')
  const name = words.length > MAX_NAME_CHARS ? words.slice(0, MAX_NAME_CHARS + 1).replace(/ \S*$/, '') : words
  return nameForDisk(name.slice(0, MAX_NAME_CHARS)).replace(/[.\s]+$/, '') || (first ? `Part ${place + 1}` : 'Picture')
}

/** `prefix` goes before the name of each picture's file. A file that is not alone may hold a single chapter. */
export async function readDocx(bytes: Uint8Array, prefix = '', isAlone = true): Promise<WordDraft> {
  const file = await openWordFile(bytes)
  const { paragraphs: typed, omitted, changed } = readParagraphs(file)
  endHeadingsOfProse(typed)
  // Without its hidden words, a paragraph would pass for the empty line between two scenes.
  const shown = typed.filter((paragraph) => !paragraph.hidden || !isEmptyLine(paragraph))
  // Where a chapter's lines are wrapped, it is judged once more, below.
  const paragraphs = shown.flatMap((paragraph) => withoutLineBreaks(paragraph, false))
  for (const at of repeatedBreaks(paragraphs.map(plainOf)))
    Object.assign(paragraphs[at] ?? {}, { spans: [{ text: '* * *', bold: false, italic: false }] })

  const media = new Map<WordPicture['entry'], string>()
  function fileOf({ entry }: WordPicture): string {
    const { name, ext } = parse(entry.name)
    const stem = (prefix + name).replace(/[^\w.-]+/g, '-').replace(/^\.+/, '') || 'picture'
    const file = media.get(entry) ?? freeName([...media.values()], stem, ext.toLowerCase(), '-')
    media.set(entry, file)
    return file
  }

  const setApart = linesSetApart(paragraphs)
  const pieces = paragraphs.some(hasText) ? piecesOf(paragraphs, isAlone) : []
  for (const { list, number, heading } of pieces.flatMap((piece) => piece.paragraphs.filter(hasText)))
    if (list && number && !heading) changed.push('numbered step')
  const chapters = pieces.map(({ paragraphs: found, kind }, place): WordChapter => {
    const isWrapped = areWrapped(found)
    const typed = isWrapped ? found.flatMap((paragraph) => withoutLineBreaks(paragraph, true)) : found
    const unlike = unlikeMost(typed)
    const chapter = isWrapped ? typed : versesIn(typed).reduce(withVerse, typed)
    const pictures = chapter.flatMap((paragraph) => paragraph.pictures)
    const name = nameOf(chapter, place)
    // The book's own title page and the like have a look of their own.
    const isFront = kind === 'front' || (place === 0 && pieces.length > 1 && !labelOf(name))
    return {
      name,
      text: toMarkdown(chapter, unlike, isFront ? new Map() : setApart, fileOf),
      pictures: { count: pictures.length, soft: pictures.filter(isSoft).length },
      hasTable: chapter.some(({ cell }) => cell),
      kind,
    }
  })
  return {
    title: file.title,
    chapters,
    media: [...media].map(([{ data }, file]) => ({ file, data })),
    omitted,
    changed,
  }
}
