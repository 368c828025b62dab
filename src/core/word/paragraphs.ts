// Reads a Word document's body as paragraphs: their words, emphasis, pictures and breaks, with every tracked change
// accepted. What a page cannot hold is counted, so that the author can be told.

import { extname } from 'node:path'
import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { canBeShifted, SHIFTS, type Shift, shiftedSigns } from '../../shared/book/text/shiftedSigns'
import { labelOf } from '../../shared/draft/titles'
import { oneOf, squeeze } from '../../shared/values'
import { type NumberParagraph, readNumbering } from './numbering'
import { type Align, alignAt, type Emphasis, type Look, levelOfOutline, lookAt, readStyles, type Style } from './styles'
import type { WordFile } from './wordFile'
import { XmlScanner } from './xml'

/** "\n" in its text is a line break. */
export interface Span extends Required<Emphasis> {
  text: string
  /** The author has crossed it out. */
  struck?: boolean
  highlighted?: boolean
}

export interface WordPicture {
  /** In the archive. */
  entry: { name: string; data: Buffer }
  alt: string
  /** Its width in the document. */
  inches?: number
}

export interface WordParagraph {
  spans: Span[]
  /** 1 to 6, or 0 for body text. */
  heading: number
  /** It is set as the book's title. */
  title?: boolean
  /** What Word writes before it by itself, such as "Chapter IV." or "2." */
  number?: string
  align?: Align
  /** How far the ruler sets it in, in twentieths of a point. */
  ruler?: number
  /** Its own and that of its first words. */
  look?: Look
  list: boolean
  /** An entry of the table of contents that Word makes. */
  contents?: boolean
  /** It is the first in a table's cell. */
  cell: boolean
  breakBefore: boolean
  breakAfter: boolean
  /** A line is drawn under it, which is what Word makes of a typed "***". */
  lineBelow?: boolean
  /** It had words that Word hides. */
  hidden?: boolean
  pictures: WordPicture[]
}

export const OMISSIONS = [
  'footnote',
  'endnote',
  'comment',
  'text box',
  'equation',
  'symbol',
  'picture',
  'chart',
  'embedded object',
  'hidden passage',
  'phonetic guide',
] as const
export type Omission = (typeof OMISSIONS)[number]

/** What a page holds only as something else. */
export const CHANGES = [
  { from: 'table', to: 'paragraphs' },
  { from: 'numbered step', to: 'bullets' },
  { from: 'cropped or rotated picture', to: 'the original' },
] as const
export type Change = (typeof CHANGES)[number]['from']

const EMU_PER_INCH = 914400
/** In the units of a picture's rotation, and in those of what is cropped from it: about 1 %, and less than a degree. */
const FULL_TURN = 21_600_000
const LEAST_SEEN = 1000
const PICTURE_EXTS = ['.png', '.jpg', '.jpeg', '.gif', '.webp']
/** Alternatives may be nested without end. */
const MAX_NESTING = 16

const OMITTED = new Map<string, Omission>([
  ['w:footnoteReference', 'footnote'],
  ['w:endnoteReference', 'endnote'],
  ['w:commentReference', 'comment'],
  ['m:oMath', 'equation'],
  ['w:sym', 'symbol'],
  ['w:object', 'embedded object'],
  ['w:altChunk', 'embedded object'],
  // How a word is read, in small letters above it
  ['w:rt', 'phonetic guide'],
])
const SIGNS = new Map([
  ['w:tab', '\t'],
  ['w:ptab', '\t'],
  ['w:noBreakHyphen', '-'],
  ['w:cr', '\n'],
])

/** Whether they differ in no more than their text. */
export function areAlike(one: Span, other: Span): boolean {
  return (
    one.bold === other.bold &&
    one.italic === other.italic &&
    one.struck === other.struck &&
    one.highlighted === other.highlighted
  )
}

export function hasText({ spans }: WordParagraph): boolean {
  return spans.some(({ text }) => /\S/.test(text))
}

export function plainOf({ spans }: WordParagraph): string {
  return squeeze(spans.map(({ text }) => text).join(''))
}

export function linesIn({ spans }: WordParagraph): string[] {
  return spans
    .map(({ text }) => text)
    .join('')
    .split('\n')
    .map(squeeze)
    .filter(Boolean)
}

function newParagraph(): WordParagraph {
  return { spans: [], heading: 0, list: false, cell: false, breakBefore: false, breakAfter: false, pictures: [] }
}

/** A paragraph begins at its tag and lasts until the next one's, so a tag that is never closed loses nothing. */
class BodyReader {
  readonly paragraphs = [newParagraph()]
  readonly omitted: Omission[] = []
  readonly changed: Change[] = []
  private paragraph = this.paragraphs[0] as WordParagraph
  private emphasis: Emphasis = {}
  private shift?: Shift
  private isStruck = false
  private isHighlighted = false
  /** That of the paragraph's style, and that of the words being read. */
  private styleHides = false
  private isHidden = false
  private paragraphHasText = false
  /** The next paragraph continues this one, whose end was deleted with Track Changes, say. */
  private runsOn = false
  private opensCell = false
  /** Counts texts and pictures, to tell whether an alternative gave anything. */
  private taken = 0
  private readonly styles
  private readonly numberOf: NumberParagraph
  /** The last paragraph of the section above. */
  private sectionEnd?: WordParagraph

  constructor(
    private readonly xml: XmlScanner,
    private readonly file: WordFile,
  ) {
    this.styles = readStyles(file.related('styles'))
    this.numberOf = readNumbering(file.related('numbering'))
  }

  read(name: string, nesting = 0): void {
    const { xml } = this
    switch (name) {
      case 'w:p':
        this.beginParagraph()
        break
      case 'w:tbl':
        this.changed.push('table')
        break
      case 'w:tc':
        this.opensCell = true
        this.runsOn = false
        break
      case 'w:pPr':
        this.readParagraphProperties()
        break
      case 'w:sectPr':
        this.readSection()
        break
      case 'w:r':
        this.emphasis = {}
        this.shift = undefined
        this.isStruck = this.isHighlighted = false
        this.isHidden = this.styleHides
        break
      case 'w:rPr':
        this.readRunProperties()
        break
      case 'w:t':
        this.addWords(xml.text().replace(/[\0-\x1f\xa0]/g, ' '))
        break
      case 'w:br':
        if (xml.attr('w:type') === 'page') this.breakPage()
        else this.add('\n')
        break
      case 'w:del':
      case 'w:moveFrom':
        xml.skip()
        break
      case 'w:drawing':
      case 'w:pict':
        this.readDrawing()
        break
      case 'mc:AlternateContent':
        if (nesting < MAX_NESTING) this.readAlternatives(nesting + 1)
        break
      default:
        this.readOther(name)
    }
  }

  private beginParagraph(): void {
    this.isHidden = this.styleHides = false
    // Of a paragraph that was deleted whole, not even the heading level or the page break stays.
    if (this.runsOn && !this.paragraphHasText)
      Object.assign(this.paragraph, { heading: 0, list: false, breakBefore: false })
    if (!this.runsOn) {
      this.paragraph = { ...newParagraph(), cell: this.opensCell }
      this.paragraphHasText = false
      this.paragraphs.push(this.paragraph)
    }
    this.runsOn = this.opensCell = false
  }

  private readOther(name: string): void {
    this.add(SIGNS.get(name) ?? '')
    const omission = OMITTED.get(name)
    if (!omission) return
    this.omitted.push(omission)
    this.xml.skip()
  }

  private addWords(text: string): void {
    this.add(this.shift && canBeShifted(text) ? shiftedSigns(text, this.shift) : text)
  }

  private add(text: string): void {
    if (!text) return
    if (this.isHidden) {
      if (!this.paragraph.hidden && /\S/.test(text)) {
        this.paragraph.hidden = true
        this.omitted.push('hidden passage')
      }
      return
    }
    const { bold = false, italic = false } = this.emphasis
    const { isStruck, isHighlighted } = this
    const span = { text, bold, italic, ...(isStruck && { struck: true }), ...(isHighlighted && { highlighted: true }) }
    const last = this.paragraph.spans.at(-1)
    if (last && areAlike(last, span)) last.text += text
    else this.paragraph.spans.push(span)
    this.paragraphHasText ||= /\S/.test(text)
    this.taken++
  }

  private breakPage(): void {
    if (this.paragraphHasText) this.paragraph.breakAfter = true
    else this.paragraph.breakBefore = true
    // The words on either side of the break are not one word.
    this.add(' ')
  }

  private readParagraphProperties(): void {
    const { xml, paragraph } = this
    let styleId: string | undefined
    let list: string | undefined
    let level: number | undefined
    for (const name of xml.inside()) {
      if (name === 'w:pStyle') {
        styleId = xml.attr('w:val')
        const {
          heading = 0,
          title,
          contents,
          breakBefore = false,
          align,
          look,
          list: own,
          hidden = false,
        } = this.styles.get(styleId) ?? {}
        Object.assign(paragraph, {
          heading,
          title,
          contents,
          breakBefore: paragraph.breakBefore || breakBefore,
          align,
          look: { ...look, ...paragraph.look },
        })
        this.styleHides = hidden
        // Some programs write the style last.
        list ??= own
      } else if (name === 'w:outlineLvl') paragraph.heading ||= levelOfOutline(xml)
      else if (name === 'w:pageBreakBefore') paragraph.breakBefore = xml.toggled()
      else if (name === 'w:ind') paragraph.ruler = Number(xml.attr('w:left') ?? xml.attr('w:start')) || 0
      else if (name === 'w:jc') paragraph.align = alignAt(xml)
      else if (name === 'w:pBdr') paragraph.lineBelow = this.isLineBelow()
      else if (name === 'w:numPr') paragraph.list = true
      else if (name === 'w:ilvl') level = Number(xml.attr('w:val'))
      // The list number 0 takes a paragraph out of its style's list.
      else if (name === 'w:numId') {
        list = xml.attr('w:val')
        paragraph.list = list !== '0'
      } else if (name === 'w:sectPr') this.readSection()
      else if (name === 'w:del' || name === 'w:moveFrom') this.runsOn = true
      // A drop cap is a paragraph of its own, and the next one has the rest of its word.
      else if (name === 'w:framePr' && (xml.attr('w:dropCap') ?? 'none') !== 'none') this.runsOn = true
      else if (name === 'w:spacing') paragraph.look = { ...paragraph.look, ...lookAt(xml, name) }
      // These are the properties of the paragraph's end mark.
      else if (name !== 'w:rPr') xml.skip()
    }
    // Its style may put it into a list, too.
    paragraph.list ||= list !== undefined && list !== '0'
    const number = list && this.numberOf(list, level, styleId)
    if (number) paragraph.number = number
  }

  /** Its type says how the section itself began. */
  private readSection(): void {
    const { xml, paragraph, sectionEnd } = this
    let type = 'nextPage'
    for (const name of xml.inside()) {
      if (name === 'w:type') type = xml.attr('w:val') ?? type
      else if (name === 'w:sectPrChange') xml.skip()
    }
    if (sectionEnd && !/^(continuous|nextColumn)$/.test(type)) sectionEnd.breakAfter = true
    this.sectionEnd = paragraph
  }

  /** Other borders make a box. */
  private isLineBelow(): boolean {
    const sides: string[] = []
    for (const side of this.xml.inside()) if (!/^(nil|none)$/.test(this.xml.attr('w:val') ?? '')) sides.push(side)
    return sides.join() === 'w:bottom'
  }

  private readRunProperties(): void {
    const { xml, styles, paragraph } = this
    const emphasis: Emphasis = {}
    const look = {}
    let style: Style | undefined
    let hidden: boolean | undefined
    for (const name of xml.inside()) {
      if (name === 'w:b') emphasis.bold = xml.toggled()
      else if (name === 'w:i') emphasis.italic = xml.toggled()
      else if (name === 'w:strike' || name === 'w:dstrike') this.isStruck ||= xml.toggled()
      else if (name === 'w:highlight') this.isHighlighted = xml.attr('w:val') !== 'none'
      else if (name === 'w:vanish') hidden = xml.toggled()
      else if (name === 'w:vertAlign') this.shift = oneOf(SHIFTS, xml.attr('w:val')?.replace('script', ''))
      else if (name === 'w:rStyle') style = styles.get(xml.attr('w:val'))
      else {
        Object.assign(look, lookAt(xml, name))
        xml.skip()
      }
    }
    this.isHidden = hidden ?? style?.hidden ?? this.styleHides
    if (!this.paragraphHasText && !this.isHidden) paragraph.look = { ...paragraph.look, ...style?.look, ...look }
    this.emphasis = { bold: style?.bold, italic: style?.italic, ...emphasis }
  }

  private readDrawing(): void {
    const { xml, omitted } = this
    const ids: string[] = []
    let alt = ''
    let inches: number | undefined
    let hasWords = false
    let isOriginal = true
    const endTextBox = () => {
      if (hasWords) omitted.push('text box')
      hasWords = false
    }
    for (const name of xml.inside()) {
      if (name === 'a:blip' || name === 'v:imagedata') {
        const id = xml.attr('r:embed') ?? xml.attr('r:id') ?? xml.attr('r:link')
        if (id !== undefined) ids.push(id)
      } else if (name === 'wp:extent') inches ??= Number(xml.attr('cx')) / EMU_PER_INCH || undefined
      else if (name === 'a:srcRect' || name === 'a:xfrm')
        isOriginal &&= !['l', 't', 'r', 'b', 'rot'].some(
          (attribute) => Math.abs(Number(xml.attr(attribute) ?? 0)) % FULL_TURN >= LEAST_SEEN,
        )
      else if (name === 'wp:docPr') alt ||= squeeze(xml.attr('descr') ?? '')
      else if (name === 'w:txbxContent') endTextBox()
      else if (name === 'w:t' || name === 'a:t' || name === 'm:t') hasWords ||= /\S/.test(xml.text())
      else if (name === 'v:textpath') hasWords ||= Boolean(xml.attr('string'))
      else if (/^(c|cx):chart$|^dgm:relIds$/.test(name)) omitted.push('chart')
      else if (name === 'mc:Fallback') xml.skip()
      else if (/^(t|true|1)$/.test(xml.attr('o:hr') ?? '')) this.paragraph.lineBelow = true
      else if (name.startsWith('v:'))
        inches ??=
          Number(/(?<![\w-])width:\s*([\d.]+)pt/.exec(xml.attr('style') ?? '')?.[1]) / POINTS_PER_INCH || undefined
    }
    endTextBox()

    // Of a group of pictures only the first comes, since only the group's size is known.
    for (const [place, id] of ids.entries()) {
      const entry = place === 0 ? this.file.embedded(id) : undefined
      if (entry && PICTURE_EXTS.includes(extname(entry.name).toLowerCase())) {
        this.paragraph.pictures.push({ entry, alt, inches })
        if (!isOriginal) this.changed.push('cropped or rotated picture')
        this.taken++
      } else omitted.push('picture')
    }
  }

  /** The same thing is stored in several ways. The first that gives anything counts. */
  private readAlternatives(nesting: number): void {
    const { xml, omitted, taken } = this
    const omittedBefore = omitted.length
    let firstOmitted: Omission[] = []
    for (const _ of xml.inside()) {
      if (this.taken > taken) {
        xml.skip()
        continue
      }
      for (const name of xml.inside()) this.read(name, nesting)
      if (this.taken > taken) continue
      const own = omitted.splice(omittedBefore)
      if (firstOmitted.length === 0) firstOmitted = own
    }
    if (this.taken === taken) for (const omission of firstOmitted) omitted.push(omission)
  }
}

/** What goes before the text. "3 Ships" would number nothing. */
export function numbered(number: string, text: string): string {
  return text && /^[\p{L}\p{N}]+$/u.test(number) ? `${number}. ` : `${number} `
}

export function readParagraphs(file: WordFile): Pick<BodyReader, 'paragraphs' | 'omitted' | 'changed'> {
  const xml = new XmlScanner(file.document)
  const reader = new BodyReader(xml, file)
  for (const name of xml.inside()) {
    // The page's colour or picture
    if (name === 'w:background') xml.skip()
    else reader.read(name)
  }
  // In a chapter's own file, the count begins again at 1.
  const isCounted = reader.paragraphs.filter(({ heading, number }) => heading && number).length > 1
  for (const paragraph of reader.paragraphs) {
    const { heading, number = '', spans } = paragraph
    if (!(heading ? number && isCounted : labelOf(number))) continue
    spans.unshift({ text: numbered(number, plainOf(paragraph)), bold: false, italic: false })
    paragraph.number = undefined
  }
  return reader
}
