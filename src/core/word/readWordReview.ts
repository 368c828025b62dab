// Reads the tracked changes and the comments of a Word file: each paragraph as it was, and as it is now.

import { refuse } from '../../shared/errors'
import { squeeze } from '../../shared/values'
import { plainHyphens } from '../../shared/word/asRead'
import { withoutNonXml } from '../../shared/word/docxBook'
import type { NewPicture, TrackedChanges, TrackedParagraph } from '../../shared/word/trackedChanges'
import { openWordFile } from './wordFile'
import { XmlScanner } from './xml'

const NOT_WORD = 'This file is not a Word document (.docx).'
/** Text boxes and tracked changes nest a few deep; a hostile file would overflow the stack. */
const MAX_NESTING = 100
/** A longer anchor runs over several paragraphs, and only its start is used. */
const MAX_ANCHOR = 10_000

const SIGNS = new Map([
  ['w:tab', ' '],
  ['w:ptab', ' '],
  ['w:br', '\n'],
  ['w:cr', '\n'],
  ['w:noBreakHyphen', '-'],
])
const TRACKED = new Map<string, 'inserted' | 'deleted'>([
  ['w:ins', 'inserted'],
  ['w:moveTo', 'inserted'],
  ['w:del', 'deleted'],
  ['w:moveFrom', 'deleted'],
])

const NAMELESS = { name: '', description: '' }

/** The context of the element being read. */
interface Place {
  paragraph?: TrackedParagraph
  inserted?: boolean
  deleted?: boolean
  nesting: number
}

/** Offsets into the text before the changes. */
interface Range {
  start: number
  end?: number
  paragraph?: TrackedParagraph
}

/** A line break, and the gap between a row's cells, must not be taken for any other space when words are compared. */
function tidy(text: string): string {
  return text.trim().replace(/\s{2,}|[^\S\n ]/g, (run) => (run.includes('\n') ? '\n' : run.length >= 4 ? '\t' : ' '))
}

/** Of a footnote or its mark. Comments have the same numbers. */
function noteId(xml: XmlScanner, name: string): string {
  return `${name.replace('Reference', '')} ${xml.attr('w:id')}`
}

class ChangeReader {
  private readonly paragraphs: TrackedParagraph[] = []
  private readonly comments: { id?: string; author: string; text: string }[] = []
  private readonly margins: TrackedParagraph[] = []
  private readonly objects = { picturesDeleted: 0, pageBreaksInserted: 0, pageBreaksDeleted: 0 }
  private readonly pictures: (Omit<NewPicture, 'paragraph'> & { holder?: TrackedParagraph })[] = []
  /** Of the drawing that is being read. */
  private names = NAMELESS
  private formatting = 0
  private readonly activity = new Map<string, number>()
  private readonly ranges = new Map<string | undefined, Range>()
  /** Ranges that have begun, and hold no text yet. */
  private emptyRanges: Range[] = []
  private oldText = ''
  /** Counts texts, to tell whether an alternative gave any. */
  private taken = 0

  read(xml: XmlScanner, outer: Place): void {
    if (outer.nesting > MAX_NESTING) refuse(NOT_WORD)
    const place = { ...outer, nesting: outer.nesting + 1 }
    for (const name of xml.inside()) {
      const tracked = TRACKED.get(name)
      if (tracked) {
        this.count(xml.attr('w:author'))
        this.read(xml, { ...place, [tracked]: true })
      } else if (name === 'w:p') this.readParagraph(xml, place)
      else if (name === 'w:pPr') this.readMark(xml, place)
      else if (name === 'mc:AlternateContent') this.readAlternatives(xml, place)
      else if (name.startsWith('w:comment')) this.noteRange(name, xml.attr('w:id'), place)
      else if (/^w:(foot|end)noteReference$/.test(name)) this.noteRange(name, noteId(xml, name), place)
      else if (!this.skipsFormatting(xml, name)) this.readText(xml, name, place)
    }
  }

  private readParagraph(xml: XmlScanner, place: Place): void {
    const paragraph = { was: '', now: '', added: false, joined: false }
    this.read(xml, { ...place, paragraph })
    this.paragraphs.push(Object.assign(paragraph, { was: tidy(paragraph.was), now: tidy(paragraph.now) }))
    this.oldText += ' '
  }

  private readMark(xml: XmlScanner, { paragraph }: Place): void {
    for (const name of xml.inside()) {
      const tracked = TRACKED.get(name)
      // Inside these, an insertion is that of a list number.
      if (name === 'w:numPr') xml.skip()
      if (this.skipsFormatting(xml, name) || !tracked || !paragraph) continue
      this.count(xml.attr('w:author'))
      paragraph[tracked === 'inserted' ? 'added' : 'joined'] = true
    }
  }

  private skipsFormatting(xml: XmlScanner, name: string): boolean {
    if (!name.startsWith('w:') || !name.endsWith('Change')) return false
    this.formatting++
    xml.skip()
    return true
  }

  /** A text box is stored twice, and an emoji only in the fallback: the first alternative with any text counts. */
  private readAlternatives(xml: XmlScanner, place: Place): void {
    const { taken } = this
    for (const _ of xml.inside()) {
      if (this.taken > taken) xml.skip()
      else this.read(xml, place)
    }
  }

  private readText(xml: XmlScanner, name: string, place: Place): void {
    const words = () => plainHyphens(withoutNonXml(xml.text())).replaceAll('\n', ' ')
    if (name === 'w:t') this.add(words(), place)
    else if (name === 'w:delText') this.add(words(), { ...place, deleted: true })
    else if (name === 'w:br' && xml.attr('w:type') === 'page') this.notePageBreak(place)
    else if (name === 'w:drawing' || name === 'w:pict') this.names = NAMELESS
    else if (name === 'wp:docPr' || name === 'pic:cNvPr') this.readNames(xml)
    else if (name === 'a:blip' || name === 'v:imagedata') this.notePicture(place)
    else this.add(SIGNS.get(name) ?? '', place)
  }

  private notePageBreak({ inserted, deleted }: Place): void {
    if (inserted !== deleted) this.objects[inserted ? 'pageBreaksInserted' : 'pageBreaksDeleted']++
  }

  /** The drawing's own come first, then those of each picture in it, often with the name of its file. */
  private readNames(xml: XmlScanner): void {
    const { name, description } = this.names
    this.names = { name: xml.attr('name') || name, description: xml.attr('descr') || description }
  }

  private notePicture({ paragraph, inserted, deleted }: Place): void {
    if (inserted === deleted) return
    this.taken++
    if (deleted) this.objects.picturesDeleted++
    else this.pictures.push({ ...this.names, before: paragraph?.now ?? '', holder: paragraph })
  }

  /** Kept apart, since a running head has the words of the title page. */
  readMargin(xml: XmlScanner): void {
    const { length } = this.paragraphs
    this.read(xml, { nesting: 0 })
    for (const paragraph of this.paragraphs.splice(length))
      if (paragraph.was !== paragraph.now) this.margins.push(paragraph)
  }

  /** No page has notes of this kind, so what the editor writes in one is a comment where its mark stands. */
  readNotes(xml: XmlScanner): void {
    for (const name of xml.inside()) {
      if (!/^w:(foot|end)note$/.test(name)) continue
      const id = noteId(xml, name)
      const { length } = this.paragraphs
      this.read(xml, { nesting: 0 })
      const changed = this.paragraphs.splice(length).filter(({ was, now }) => was !== now)
      const text = changed.map(({ was, now }) => now || was).join(' ')
      if (text) this.comments.push({ id, author: '', text: `Footnote: ${squeeze(text)}` })
    }
  }

  private add(text: string, { paragraph, inserted, deleted }: Place): void {
    if (!text || !paragraph) return
    this.taken++
    if (!deleted) paragraph.now += text
    if (inserted) return
    paragraph.was += text
    this.oldText += text
    for (const range of this.emptyRanges) if (range.end === undefined) range.paragraph = paragraph
    this.emptyRanges = []
  }

  private noteRange(name: string, id: string | undefined, { paragraph }: Place): void {
    const at = this.oldText.length
    const range = this.ranges.get(id) ?? { start: at }
    this.ranges.set(id, range)
    if (name === 'w:commentRangeStart') this.emptyRanges.push(range)
    else {
      range.end ??= at
      range.paragraph ??= paragraph
    }
  }

  private count(author: string | undefined): void {
    if (author) this.activity.set(author, (this.activity.get(author) ?? 0) + 1)
  }

  readComments(xml: XmlScanner): void {
    for (const element of xml.inside()) {
      if (element !== 'w:comment') continue
      const [id, author = ''] = [xml.attr('w:id'), xml.attr('w:author')]
      let text = ''
      for (const name of xml.inside())
        text += name === 'w:t' ? xml.text() : name === 'w:p' ? ' ' : (SIGNS.get(name) ?? '')
      this.count(author)
      if (text.trim()) this.comments.push({ id, author, text: squeeze(text) })
    }
  }

  review(): TrackedChanges {
    const { paragraphs, formatting, margins, objects } = this
    const indexes = new Map<unknown, number>(paragraphs.map((paragraph, index) => [paragraph, index]))
    const indexOf = (paragraph: unknown) => indexes.get(paragraph) ?? -1
    const pictures = this.pictures.map(({ holder, ...picture }) => ({ ...picture, paragraph: indexOf(holder) }))
    const comments = this.comments.map(({ id, author, text }) => {
      const { start, end = start, paragraph }: Range = this.ranges.get(id) ?? { start: 0 }
      const anchor = squeeze(this.oldText.slice(start, Math.min(end, start + MAX_ANCHOR)))
      return { author, text, anchor, paragraph: indexOf(paragraph) }
    })
    const authors = [...this.activity].sort(([, a], [, b]) => b - a).map(([name]) => name)
    return { paragraphs, comments, pictures, authors, formatting, margins, objects }
  }
}

export async function readWordReview(bytes: Uint8Array): Promise<TrackedChanges> {
  const file = await openWordFile(bytes).catch(() => refuse(NOT_WORD))
  const reader = new ChangeReader()
  reader.readComments(new XmlScanner(file.related('comments')))
  reader.read(new XmlScanner(file.document), { nesting: 0 })
  for (const kind of ['footnotes', 'endnotes']) reader.readNotes(new XmlScanner(file.related(kind)))
  for (const part of file.allRelated('header', 'footer')) reader.readMargin(new XmlScanner(part))
  return reader.review()
}
