// What a page is called in the contents and in the running heads.

import type { Node } from '@tiptap/pm/model'
import type { BookValues } from '../../../shared/book/details/fieldValues'
import { displayName } from '../../../shared/book/names'
import { isMadeUpName, titleInName } from '../../../shared/book/numbering/typedNumbers'
import type { BookStyle } from '../../../shared/bookStyle/bookStyle'
import { chapterLabel, numberedTitle } from '../../../shared/bookStyle/chapterNumbers'
import { squeeze } from '../../../shared/values'
import { firstTitleHeading } from './firstTitleHeading'
import { findNode, is, isField, valueOfField } from './nodeQueries'

const CHAPTER_LABEL_NAME = /^(chapter|appendix|part|book)\s+[\w.-]+$/i

/** The words of a text block as a reader gets them, on one line. */
function lineOf(block: Node, values: BookValues): string {
  const pieces = block.children.map((child) => {
    if (is(child, 'field')) return isField(child, 'publisherMark') ? '' : valueOfField(child, values)
    return child.text ?? (is(child, 'hardBreak') ? ' ' : '')
  })
  return squeeze(pieces.join(''))
}

const hasText = (block: Node) => /\S/.test(block.textContent)

/** A manuscript without headings has its titles as centred lines. */
function centredTitle(doc: Node): Node | undefined {
  for (const block of doc.children) {
    if (!is(block, 'paragraph') || !hasText(block)) continue
    if (block.attrs.textAlign !== 'center') return undefined
    if (/\p{L}/u.test(block.textContent) && !CHAPTER_LABEL_NAME.test(block.textContent.trim())) return block
  }
  return undefined
}

/** A longer number is a year, as in the date that names a journal's entry, and "24.7 Hours" is a title as it stands. */
function withoutNumberPrefix(name: string): string {
  return name.replace(/^\d{1,3}(?!\.\d)[a-z]?[ ._-]+/i, '') || name
}

function pageTitleOf(doc: Node, name: string, values: BookValues): string {
  const line =
    findNode(doc, (node) => is(node, 'heading') && node.attrs.level <= 3 && hasText(node)) ?? centredTitle(doc)
  if (line) return lineOf(line, values)
  return isMadeUpName(name) ? '' : withoutNumberPrefix(displayName(name))
}

export function chapterSubtitleOf(doc: Node, values: BookValues): string {
  const subtitle = findNode(doc, (node) => is(node, 'paragraph') && node.attrs.role === 'chapter_subtitle')
  return subtitle ? lineOf(subtitle, values) : ''
}

export interface PageTitles {
  /** "Chapter 3: The Sea"; empty where neither the page nor its name has any. */
  title: string
  /** "The Sea" */
  runningTitle: string
}

/** `number` is that of a chapter which shows one. */
export function pageTitles(
  doc: Node,
  { name, number }: { name: string; number?: number },
  style: BookStyle,
  values: BookValues,
): PageTitles {
  const ownName = number ? titleInName(name) : name
  const own = ownName || firstTitleHeading(doc) ? pageTitleOf(doc, ownName, values) : ''
  if (!number) return { title: own, runningTitle: own }
  return { title: numberedTitle(number, own, style), runningTitle: own || chapterLabel(number, style) }
}
