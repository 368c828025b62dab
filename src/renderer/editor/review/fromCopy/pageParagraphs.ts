// A page's document as the paragraphs that a review compares.

import type { Node } from '@tiptap/pm/model'
import { Transform } from '@tiptap/pm/transform'
import { fieldText } from '../../../../shared/book/details/fields'
import { fileNameOf } from '../../../../shared/book/folders'
import type { BookFormat } from '../../../../shared/book/formats'
import type { PageParagraph } from '../../../../shared/reviews/fromCopy/pageSteps'
import type { TableCell } from '../../../../shared/reviews/fromCopy/tableCells'
import { isWordless } from '../../../../shared/reviews/text/locate'
import { cached, decoded } from '../../../../shared/values'
import { parsePageText } from '../../formats/pageText'
import { is } from '../../model/nodeQueries'
import { schemaFor } from '../../model/schema'
import { textWithObjects } from '../textBlocks'

/** Given the texts that were struck through in the base page, any others that are struck through count as cut. */
export function pageParagraphs(doc: Node, struckBefore?: ReadonlySet<string>): PageParagraph[] {
  const paragraphs: PageParagraph[] = []
  let afterPicture = false
  let last: { holder: unknown; cell?: TableCell } = { holder: doc }
  let tables = 0

  function walk(parent: Node, holder: Node, cell?: TableCell) {
    for (const node of parent.children) {
      if (is(node, 'note')) {
        if (node.textContent.trim()) paragraphs.push({ text: node.textContent.trim(), note: true })
      } else if (node.isTextblock) {
        const text = struckBefore ? textWithoutStruck(node, struckBefore) : textWithObjects(node).trim()
        if (!text) continue
        // A classic page's list is only a run of paragraphs that have markers.
        const here = { holder: node.attrs.marker ? 'list' : node.type.spec.code ? node : holder, cell }
        const apart = afterPicture || here.holder !== last.holder
        const holds = isWordless(text) ? objectsIn(node) : undefined
        paragraphs.push({
          text,
          holds,
          heading: is(node, 'heading'),
          apart,
          walled: cell !== last.cell,
          cell,
        })
        afterPicture = false
        last = here
      } else if (node.isAtom) afterPicture = true
      else if (is(node, 'table')) {
        const cells = node.children.flatMap((row) => row.children)
        const table = tables++
        const columns = node.child(0).childCount
        for (const [index, each] of cells.entries()) walk(each, each, { table, index, columns, of: cells.length })
      } else walk(node, is(node, 'listItem') ? holder : node, cell)
    }
  }
  walk(doc, doc)
  return paragraphs
}

/** As a reader would write it, without the folder that it is in. */
export function pictureName(src: string | null | undefined): string {
  return fileNameOf(decoded(src ?? ''))
}

function objectsIn(block: Node): string {
  return block.children
    .map(({ type, attrs }) => (type.name === 'field' ? fieldText(attrs.name) : pictureName(attrs.src)))
    .join('')
}

export function struckTexts(doc: Node): Set<string> {
  const texts = new Set<string>()
  doc.descendants((node) => {
    if (!node.isTextblock) return true
    if (!node.children.some(isStruck)) return false
    for (const { text, struck } of runsOf(node)) if (struck && text.trim()) texts.add(text.trim())
    return false
  })
  return texts
}

export function isStruck({ marks }: Node): boolean {
  return marks.some(({ type }) => type.name === 'strike')
}

/** The block's text, parted where striking begins and ends. */
function runsOf(block: Node): { text: string; struck: boolean }[] {
  const whole = textWithObjects(block)
  const runs: { text: string; struck: boolean }[] = []
  block.forEach((child, offset) => {
    const text = whole.slice(offset, offset + child.nodeSize)
    const struck = isStruck(child)
    const last = runs.at(-1)
    if (last?.struck === struck) last.text += text
    else runs.push({ text, struck })
  })
  return runs
}

function textWithoutStruck(block: Node, struckBefore: ReadonlySet<string>): string {
  let after = ''
  let gap = false
  for (const { text, struck } of runsOf(block).reverse()) {
    if (struck && !struckBefore.has(text.trim())) gap = true
    else {
      after = gap ? closeStruckGap(text, after) : text + after
      gap = false
    }
  }
  return after.trim()
}

/** One space is left where the struck words had any beside them, but none before punctuation. */
function closeStruckGap(before: string, after: string): string {
  const [left, right] = [before.replace(/(?<![ \t])[ \t]+$/, ''), after.replace(/^[ \t]+/, '')]
  const spaced = (left !== before || right !== after) && /^[^,.;:!?]/.test(right)
  return left + (spaced ? ' ' : '') + right
}

export interface ReadPage {
  doc: Node
  paragraphs: PageParagraph[]
  title?: string
  /** The prose without the title, which a rename changes. */
  body: string[]
}

/** Without Notes. */
export const textsIn = ({ paragraphs }: ReadPage) => paragraphs.flatMap(({ text, note }) => (note ? [] : text))

/** Reads each text once. */
export type ReadPages = (text: string) => ReadPage

export function pageReader(format: BookFormat | undefined): ReadPages {
  return cached((text: string) => {
    const doc = withoutNoteAuthors(parsePageText(text, format, schemaFor(format)))
    const paragraphs = pageParagraphs(doc)
    const prose = paragraphs.filter(({ note }) => !note)
    const title = prose[0]?.heading ? prose[0].text : undefined
    const body = prose.length > 1 && title !== undefined ? prose.slice(1) : prose
    return { doc, paragraphs, title, body: body.map(({ text }) => text) }
  })
}

/** Who a Note is by is no formatting: a house signs its staff's and its author's anew in each version it sends. */
function withoutNoteAuthors(doc: Node): Node {
  const tr = new Transform(doc)
  doc.descendants((node, pos) => {
    if (is(node, 'note')) tr.setNodeMarkup(pos, null, {})
    return !node.isTextblock
  })
  return tr.doc
}
