// A review carries no formatting. Where the editor has changed it, the author is told.

import type { Node } from '@tiptap/pm/model'
import { quote } from '../../../shared/reviews/byHand'
import { commonEnds } from '../../../shared/reviews/lcs'
import { OBJECT, type TextBlock } from '../../../shared/reviews/locate'
import { isWordless } from '../../../shared/reviews/pageEdits'
import { type Change, isSceneBreak, linesBrought, linesOf, linesTaken } from '../../../shared/reviews/suggestionEdits'
import { groupBy, listText, plainCountText } from '../../../shared/values'
import { findNode, is } from '../model/nodeQueries'
import { isStruck } from './pageParagraphs'
import { LETTER, textBlocksOf, wordsAmong } from './textBlocks'

/**
 * The lines that will lose formatting which the page has elsewhere too, as a ship's name in a new sentence its italics.
 * Undefined where the pages have objects, where only one of them has words that are so formatted, or where a heading, a
 * list's item or the like has another place: then the edits must be tried, which takes long.
 */
export function linesLosingMore(edits: readonly Change[], base: Node, returned: Node): Set<string> | undefined {
  const isMore = (node: Node) => (node.isAtom && !node.isText) || !!node.type.spec.code
  const [was, now] = [formattedWords(base), formattedWords(returned)]
  const [before, after] = [groupBy(was, ({ key }) => key), groupBy(now, ({ key }) => key)]
  const styled = new Set([...was, ...now].flatMap((words) => (words.isStyled ? lineOf(words) : [])))
  const hasMore =
    [base, returned].some((doc) => findNode(doc, isMore)) ||
    before.size !== after.size ||
    [...after.keys()].some((key) => !before.has(key)) ||
    (styled.size > 0 && edits.flatMap(linesBetweenEnds).some((line) => styled.has(line)))
  if (hasMore) return undefined
  const repeated = [...after].flatMap(([key, all]) => (all.length > (before.get(key)?.length ?? 0) ? all : []))
  const having = new Set(repeated.map(lineOf))
  if (having.size === 0) return having
  const [wasOn, nowOn] = [groupBy(was, lineOf), groupBy(now, lineOf)]
  const countOn = (words: typeof wasOn, lines: string[]) => lines.flatMap((line) => words.get(line) ?? []).length
  const losing = edits.flatMap((edit) => {
    const lines = linesBrought(edit)
    // A new word looks like the one that it replaces.
    const isLosing = lines.some((line) => having.has(line)) && countOn(nowOn, lines) > countOn(wasOn, linesTaken(edit))
    return isLosing ? lines.filter((line) => having.has(line)) : []
  })
  return new Set(losing)
}

/** Those that an edit brings, takes or puts in another order. */
function linesBetweenEnds({ find, replace }: Change): string[] {
  const [before, after] = [linesOf(find), linesOf(replace)]
  const { head, tail } = commonEnds(before, after)
  return [before, after].flatMap((lines) => lines.slice(head, lines.length - tail))
}

interface FormattedWords {
  /** The same for the same words that look alike. */
  key: string
  block: Node
  /** They are a line that must be watched when it moves. Every scene break is centred anyway. */
  isStyled?: boolean
}

const lineOf = ({ block }: FormattedWords) => block.textContent.trim()

function formattedWords(doc: Node): FormattedWords[] {
  const words: FormattedWords[] = []
  doc.descendants((node, _, holder, index) => {
    const isPlain = holder === doc && is(node, 'paragraph') && node.hasMarkup(node.type)
    // A new paragraph behind a list or quotation may become a part of it, and so may one before that at the page's start.
    const isBesideHolder = isPlain && isHolder(doc.maybeChild(index === 0 ? 1 : index - 1))
    if (is(node, 'paragraph', 'heading') && (!isPlain || isBesideHolder)) {
      const key = JSON.stringify([holder?.type.name, node.attrs, node.textContent])
      words.push({ key, block: node, isStyled: !isSceneBreak(node.textContent) })
    }
    for (const { type } of node.marks) words.push({ key: `${type.name} ${node.text}`, block: holder ?? node })
  })
  return words
}

const isHolder = (node: Node | null) => !!node && (!node.isTextblock || !!node.attrs.marker)

/** More would not go into one sentence. */
const MOST_NAMED = 20

/** What was struck through counts as cut. Of lines that `made` has not, those in `losing` are told of. */
export function formattingChange(
  page: string,
  made: Node,
  returned: Node,
  sender: string,
  losing: ReadonlySet<string> = new Set(),
): string[] {
  const blocks = textBlocksOf(returned)
  const wordsOf = blocks.some(({ text }) => text.includes(OBJECT)) ? lettersOf : ({ text }: TextBlock) => text.trim()
  const standing = groupBy(textBlocksOf(made), wordsOf)
  const changed = blocks.flatMap((block) => {
    const { node, holder, text } = block
    const before = standing.get(wordsOf(block)) ?? []
    const same = before.findIndex((old) => looksAs(old.node, node) && old.holder?.type === holder?.type)
    // The editor may have repeated the paragraph.
    if (same >= 0) before.splice(same, 1)
    const isChanged = same < 0 && (before.length > 0 || losing.has(text.trim()))
    return isWordless(text) || node.children.some(isStruck) || !isChanged ? [] : (before[0] ?? block)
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
