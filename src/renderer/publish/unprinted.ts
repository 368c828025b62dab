// Raw blocks are never printed, nor are paragraphs whose details are all empty. This warns about those that an author
// would expect in the book.

import type { Node } from '@tiptap/pm/model'
import type { BookValues } from '../../shared/book/details/fieldValues'
import { replaceComments } from '../../shared/book/text/delimited'
import { isFrontMatter } from '../../shared/book/text/markdownFrontMatter'
import { isFootnote } from '../../shared/pageHtml/blockRules'
import { clipText, squeeze } from '../../shared/values'
import { fieldsAllEmpty, is } from '../editor/model/nodeQueries'
import { wordCount } from '../editor/wordCount'

const SCRIPT_OR_STYLE = /<(script|style)\b.*?(?:<\/\1>|$)/gis
const PICTURE = /^!\[|<(img|svg)\b/i
const LINK_DEFINITION = /^\[[^\]]+\]:/
const QUOTED_LENGTH = 60
/** The most words that only label a detail, as in "First published in Great Britain by {{publisher}}". */
const LABEL_WORDS = 8

/** A warning for each kind of thing that the book lacks of this page. The page's name goes before it. */
export function unprinted(doc: Node, values: BookValues): string[] {
  const passages: string[] = []
  const footnotes: string[] = []
  const unfilled: string[] = []
  let hasPicture = false
  doc.descendants((node) => {
    const { raw } = node.attrs
    if (is(node, 'paragraph') && fieldsAllEmpty(node, values) && wordCount(node) > LABEL_WORDS)
      unfilled.push(node.textContent)
    if (is(node, 'rawInline')) hasPicture ||= PICTURE.test(visiblePart(raw, ''))
    if (!is(node, 'rawBlock') || isFrontMatter(raw)) return
    const seen = visiblePart(raw, ' ')
    const words = seen.replace(/<[^<>]*>/g, ' ')
    hasPicture ||= PICTURE.test(seen)
    if (isFootnote(raw)) footnotes.push(words)
    else if (/[\p{L}\p{N}]/u.test(words) && !LINK_DEFINITION.test(raw)) passages.push(words)
  })
  const retype = 'Type the words into the page to have them in the book.'
  return [
    passages.length > 0 && `has words in hidden Markdown, which were left out (${quoted(passages)}). ${retype}`,
    footnotes.length > 0 && `has footnotes, which were left out (${quoted(footnotes)}). ${retype}`,
    unfilled.length > 0 &&
      `has a paragraph that was left out, since the Book Details in it are empty (${quoted(unfilled)}). Fill them in, or take them out of it.`,
    hasPicture && 'has a picture in hidden Markdown, which was left out. Insert it from a file instead.',
  ].filter((sentence) => typeof sentence === 'string')
}

function visiblePart(html: string, gap: string): string {
  return replaceComments(html, gap).replace(SCRIPT_OR_STYLE, gap)
}

function quoted([first = '', ...others]: string[]): string {
  const start = clipText(squeeze(first), QUOTED_LENGTH)
  return `“${start}”${others.length > 0 ? ` and ${others.length} more` : ''}`
}
