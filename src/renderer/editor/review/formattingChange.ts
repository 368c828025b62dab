// A review carries no formatting. Where the editor has changed it, the author is told.

import type { Node } from '@tiptap/pm/model'
import { quote } from '../../../shared/reviews/byHand'
import { OBJECT, type TextBlock } from '../../../shared/reviews/locate'
import { isWordless } from '../../../shared/reviews/pageEdits'
import { groupBy, listText, plainCountText } from '../../../shared/values'
import { findNode, is } from '../model/nodeQueries'
import { isStruck } from './pageParagraphs'
import { LETTER, textBlocksOf, wordsAmong } from './textBlocks'

/** Whether the pages have more than plain words: objects, or words that only one of them has so formatted. */
export function mayLoseMore(base: Node, returned: Node): boolean {
  const isMore = (node: Node) => (node.isAtom && !node.isText) || !!node.type.spec.code
  const [was, now] = [formattedWords(base), formattedWords(returned)]
  return (
    [base, returned].some((doc) => findNode(doc, isMore)) ||
    was.size !== now.size ||
    [...now].some((words) => !was.has(words))
  )
}

function formattedWords(doc: Node): Set<string> {
  const words = new Set<string>()
  doc.descendants((node, _, holder, index) => {
    const isPlain = holder === doc && is(node, 'paragraph') && node.hasMarkup(node.type)
    // A new paragraph behind a list or quotation may become a part of it.
    const isBehindHolder = isPlain && isHolder(doc.maybeChild(index - 1))
    if (is(node, 'paragraph', 'heading') && (!isPlain || isBehindHolder))
      words.add(JSON.stringify([holder?.type.name, node.attrs, node.textContent]))
    for (const { type } of node.marks) words.add(`${type.name} ${node.text}`)
  })
  return words
}

const isHolder = (node: Node | null) => !!node && (!node.isTextblock || !!node.attrs.marker)

/** More would not go into one sentence. */
const MOST_NAMED = 20

/** What was struck through counts as cut. */
export function formattingChange(page: string, made: Node, returned: Node, sender: string): string[] {
  const blocks = textBlocksOf(returned)
  const wordsOf = blocks.some(({ text }) => text.includes(OBJECT)) ? lettersOf : ({ text }: TextBlock) => text.trim()
  const standing = groupBy(textBlocksOf(made), wordsOf)
  const changed = blocks.flatMap((block) => {
    const { node, holder, text } = block
    const before = standing.get(wordsOf(block)) ?? []
    const isAsBefore = before.some((old) => looksAs(old.node, node) && old.holder?.type === holder?.type)
    return isWordless(text) || node.children.some(isStruck) || isAsBefore ? [] : before.slice(0, 1)
  })
  const named = changed.slice(0, MOST_NAMED).map(({ node }) => quote(wordsAmong(node.children), 60))
  const more = changed.length - named.length
  const paragraphs = listText(more > 0 ? [...named, plainCountText(more, 'other paragraph')] : named)
  return paragraphs
    ? [
        `On “${page}”, the formatting of ${paragraphs} was changed too (bold, italics, headings or layout). Ask ${sender} what they had in mind.`,
      ]
    : []
}

/** Where the editor has a new object, `made` has a space or nothing. */
function lettersOf({ text }: TextBlock): string {
  return text.replace(/[\s\ufffc]+/g, '')
}

/** For blocks with the same words. What became of the objects among them is told otherwise. */
function looksAs(block: Node, other: Node): boolean {
  return block.eq(other) || (block.sameMarkup(other) && markedLetters(block) === markedLetters(other))
}

function markedLetters({ children }: Node): string {
  const marked = ({ text = '', marks }: Node) => text.match(LETTER)?.map((letter) => letter + JSON.stringify(marks))
  return children.flatMap(marked).join('')
}
