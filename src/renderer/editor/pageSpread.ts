// Which pages of a picture book print as a spread, told from the page's document. A default spread is never stored:
// the designer and the book package both make it from the text.

import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import type { Node } from '@tiptap/pm/model'
import type { EditorState, Transaction } from '@tiptap/pm/state'
import { fieldText } from '../../shared/book/details/fields'
import type { BookValues } from '../../shared/book/details/fieldValues'
import { isRtl } from '../../shared/book/languages'
import type { PageKind } from '../../shared/book/pages/pages'
import { bookPath } from '../../shared/book/pictures/bookPath'
import type { ProjectRecord } from '../../shared/book/project'
import { isBookPath } from '../../shared/cover/cleanLayer'
import {
  EMPTY_SPREAD,
  MAX_SPREAD_PARAGRAPH,
  otherSide,
  readSpreadComment,
  type SpreadDesign,
  type SpreadLook,
  spreadComment,
} from '../../shared/spread/design'
import { addSpreadPicture, addSpreadText, wordsPlace } from '../../shared/spread/edits'
import { is, isField, isPictureLine, valueOfField } from './model/nodeQueries'
import { hasScheme } from './pictureAddresses'

const SPREAD_WORD_LIMIT = 150
const SINGLE_PAGES = /^\s*<!--\s*SINGLE PAGES\s*-->\s*$/i

export type SpreadState = 'own' | 'default' | 'single' | 'none'

export interface SpreadBookInfo extends SpreadLook {
  /** The chapters folder. */
  chapters: string
  /** The book is a picture book. */
  children: boolean
  /** None for a page outside the book. */
  kind?: PageKind
}

interface BlockAt {
  block: Node
  from: number
}

interface DefaultSpread {
  /** Its pictures have the ratio 1: see `withRatios`. */
  design: SpreadDesign
  /** The page breaks and pictures that it takes over. */
  gone: BlockAt[]
  pictures: number
  words: number
}

export function spreadBookInfo(project: Pick<ProjectRecord, 'folders' | 'meta' | 'pageSetup'>): SpreadBookInfo {
  const { folders, meta, pageSetup } = project
  return {
    chapters: folders.chapters,
    children: meta.bookType === 'children',
    font: pageSetup.fontFamily || 'Georgia, serif',
    size: Number.parseFloat(pageSetup.fontSize) || 12,
    first: isRtl(meta.language) ? 'right' : 'left',
  }
}

export function blocksOf(doc: Node): BlockAt[] {
  const blocks: BlockAt[] = []
  doc.forEach((block, from) => void blocks.push({ block, from }))
  return blocks
}

const isParagraph = (block: Node) => is(block, 'paragraph')
const rawOf = (block: Node): string => (is(block, 'rawBlock') ? block.attrs.raw : '')

/** What is no text, and so cannot stand in a words box. */
function isFigure(node: Node): boolean {
  return is(node, 'image') || isField(node, 'contents', 'publisherMark')
}

/** Whether a words box could show all that the book would print of this block. */
export function fitsWordsBox(block: Node): boolean {
  if (is(block, 'rawBlock', 'note', 'pageBreak')) return true
  return block.isTextblock && (isParagraph(block) ? !block.children.some(isFigure) : block.childCount === 0)
}

function textOf(paragraph: Node, values?: BookValues): string {
  const leafText = (leaf: Node) => {
    if (is(leaf, 'hardBreak')) return '\n'
    if (!is(leaf, 'field') || isFigure(leaf)) return ''
    return values ? valueOfField(leaf, values) : fieldText(leaf.attrs.name)
  }
  return paragraph.textBetween(0, paragraph.content.size, '', leafText).trim()
}

/** What `para` counts. A field counts while it is empty too, or filling it in would renumber the boxes. */
export function paragraphTexts(blocks: readonly Node[], values: BookValues): string[] {
  return blocks.filter((block) => isParagraph(block) && textOf(block)).map((block) => textOf(block, values))
}

// Asked for at every key.
const designs = new WeakMap<Node, SpreadDesign | null>()

/** A damaged comment is not the page's spread, and stays as it is. */
export function spreadDesignBlock(doc: Node): (BlockAt & { design: SpreadDesign }) | undefined {
  for (const found of blocksOf(doc)) {
    const raw = rawOf(found.block)
    if (raw && !designs.has(found.block)) designs.set(found.block, readSpreadComment(raw))
    const design = designs.get(found.block)
    if (design) return { ...found, design }
  }
  return undefined
}

function singlePagesMarker(doc: Node): BlockAt | undefined {
  return blocksOf(doc).find(({ block }) => SINGLE_PAGES.test(rawOf(block)))
}

/** What a default spread is made of. */
interface SpreadParts extends Pick<DefaultSpread, 'gone' | 'words'> {
  /** That of the first page and that of the second. Either may be missing. */
  pictures: { file: string; fill: boolean }[]
  paragraphs: number
  /** How many paragraphs stand before the first page break. Undefined without a break. */
  beforeBreak?: number
}

/** None where a spread would lose something of the page. */
function spreadPartsOf(doc: Node, { chapters }: SpreadBookInfo): SpreadParts | undefined {
  const parts: SpreadParts = { pictures: [], gone: [], paragraphs: 0, words: 0 }
  for (const found of blocksOf(doc)) {
    const { block } = found
    if (is(block, 'pageBreak')) {
      parts.beforeBreak ??= parts.paragraphs
      parts.gone.push(found)
    } else if (isPictureLine(block)) {
      const { src, size } = block.child(0).attrs
      if (!src || hasScheme(src)) continue
      const [page, file] = [parts.beforeBreak === undefined ? 0 : 1, bookPath(chapters, src)]
      // A second picture would cover the first.
      if (parts.pictures[page] || !isBookPath(file)) return undefined
      parts.pictures[page] = { file, fill: size === 'page' }
      parts.gone.push(found)
    } else if (!fitsWordsBox(block)) return undefined
    else if (isParagraph(block) && textOf(block)) {
      if (++parts.paragraphs > MAX_SPREAD_PARAGRAPH) return undefined
      parts.words += textOf(block).split(/\s+/).length
    }
  }
  return parts
}

/** Without a page break, each page gets half of the words. */
function designFrom({ pictures, paragraphs, beforeBreak }: SpreadParts, book: SpreadBookInfo): SpreadDesign {
  const share = beforeBreak ?? Math.ceil(paragraphs / 2)
  let design = EMPTY_SPREAD
  for (const [page, side] of [book.first, otherSide(book.first)].entries()) {
    const picture = pictures[page]
    const [para, to] = page === 0 ? [1, share] : [share + 1, paragraphs]
    if (picture) design = addSpreadPicture(design, side, picture.file, 1, picture.fill, `${side}-picture-1`).design
    if (para <= to)
      design = addSpreadText(design, side, para, to, book, { id: `${side}-words`, ...wordsPlace(picture) }).design
  }
  return design
}

/** Whatever the kind of the page. None where it has nothing for a spread, or would lose something. */
export function defaultSpreadFromPage(doc: Node, book: SpreadBookInfo): DefaultSpread | undefined {
  const parts = spreadPartsOf(doc, book)
  const pictures = parts?.pictures.filter(Boolean).length ?? 0
  if (!parts || (pictures === 0 && parts.paragraphs === 0)) return undefined
  return { design: designFrom(parts, book), gone: parts.gone, pictures, words: parts.words }
}

export function defaultSpreadOf(doc: Node, book: SpreadBookInfo): DefaultSpread | undefined {
  const { children, kind } = book
  if (!children || (kind !== 'plain' && kind !== 'chapter')) return undefined
  if (spreadDesignBlock(doc) || singlePagesMarker(doc)) return undefined
  const spread = defaultSpreadFromPage(doc, book)
  return spread && spread.words <= SPREAD_WORD_LIMIT && (spread.pictures > 0 || kind === 'plain') ? spread : undefined
}

export function spreadStateOf(doc: Node, book: SpreadBookInfo): SpreadState {
  if (spreadDesignBlock(doc)) return 'own'
  if (defaultSpreadOf(doc, book)) return 'default'
  return book.children && singlePagesMarker(doc) && defaultSpreadFromPage(doc, book) ? 'single' : 'none'
}

/** The first write also takes out of the text what the default spread took over. */
export function spreadWritten(
  { doc, tr, schema }: EditorState,
  design: SpreadDesign,
  book: SpreadBookInfo,
): Transaction | undefined {
  const raw = spreadComment(design)
  const own = spreadDesignBlock(doc)
  if (own) return own.block.attrs.raw === raw ? tr : tr.setNodeMarkup(own.from, null, { ...own.block.attrs, raw })
  const adopted = defaultSpreadFromPage(doc, book)
  if (!adopted) return undefined
  const gone = adopted.gone.concat(singlePagesMarker(doc) ?? []).sort((a, b) => b.from - a.from)
  for (const { from, block } of gone) tr.delete(from, from + block.nodeSize)
  return closeHistory(tr.insert(0, schema.node('rawBlock', { raw })))
}

/**
 * Without `ownStep`, writes in quick succession, as a slider's, are one undo step. Returns whether the page now holds
 * the design.
 */
export function writeSpreadIntoPage(editor: Editor, design: SpreadDesign, book: SpreadBookInfo, ownStep = false) {
  const tr = editor.isEditable && spreadWritten(editor.state, design, book)
  if (!tr) return false
  if (!tr.docChanged) return true
  editor.view.dispatch(ownStep ? closeHistory(tr) : tr)
  if (ownStep) editor.view.dispatch(closeHistory(editor.state.tr))
  return true
}
