// A review carries no formatting. Where the editor has changed it, the author is told.

import type { Node } from '@tiptap/pm/model'
import { quote } from '../../../../shared/reviews/byHand'
import { commonEnds } from '../../../../shared/reviews/text/lcs'
import { type Change, isSceneBreak, linesBrought, linesOf, linesTaken } from '../../../../shared/reviews/text/lines'
import { isWordless, OBJECT, type TextBlock } from '../../../../shared/reviews/text/locate'
import { groupBy, listText, plainCountText } from '../../../../shared/values'
import { findNode, is } from '../../model/nodeQueries'
import { CHARACTER, textBlocksOf, wordsAmong } from '../textBlocks'
import { isStruck } from './pageParagraphs'

/**
 * The lines that will lose formatting which the page has elsewhere too, as a ship's name in a new sentence its italics.
 * Undefined where only trying the edits tells, which takes long.
 */
export function linesLosingMore(edits: readonly Change[], base: Node, returned: Node): Set<string> | undefined {
  const [was, now] = [formattedWords(base), formattedWords(returned)]
  const mustBeTried = hasObjects(base) || hasObjects(returned) || !haveSameKeys(was, now) || moveStyled(edits, was, now)
  if (mustBeTried) return undefined
  const repeating = linesRepeating(was, now)
  if (repeating.size === 0) return repeating
  const [wasOn, nowOn] = [groupBy(was, lineOf), groupBy(now, lineOf)]
  const countOn = (words: typeof wasOn, lines: string[]) => lines.flatMap((line) => words.get(line) ?? []).length
  // A new word looks like the one that it replaces.
  const isLosing = (edit: Change) => countOn(nowOn, linesBrought(edit)) > countOn(wasOn, linesTaken(edit))
  const bringing = edits.filter(({ replace }) => linesOf(replace).some((line) => repeating.has(line)))
  const losing = bringing.flatMap((edit) => (isLosing(edit) ? linesBrought(edit) : []))
  return new Set(losing.filter((line) => repeating.has(line)))
}

/** The lines with words that stand there so formatted more often than before. */
function linesRepeating(was: FormattedWords[], now: FormattedWords[]): Set<string> {
  const before = groupBy(was, ({ key }) => key)
  const timesBefore = (key: string) => before.get(key)?.length ?? 0
  const repeated = [...groupBy(now, ({ key }) => key)].filter(([key, all]) => all.length > timesBefore(key))
  return new Set(repeated.flatMap(([, all]) => all.map(lineOf)))
}

function moveStyled(edits: readonly Change[], was: FormattedWords[], now: FormattedWords[]): boolean {
  const styled = new Set([...was, ...now].flatMap((words) => (words.isStyled ? lineOf(words) : [])))
  return styled.size > 0 && edits.flatMap(linesBetweenEnds).some((line) => styled.has(line))
}

function hasObjects(doc: Node): boolean {
  return !!findNode(doc, (node) => (node.isAtom && !node.isText) || !!node.type.spec.code)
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

function haveSameKeys(some: FormattedWords[], others: FormattedWords[]): boolean {
  const keysOf = (words: FormattedWords[]) => new Set(words.map(({ key }) => key))
  const [keys, otherKeys] = [keysOf(some), keysOf(others)]
  return keys.size === otherKeys.size && [...keys].every((key) => otherKeys.has(key))
}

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
  const marked = ({ text = '', marks }: Node) => text.match(CHARACTER)?.map((letter) => letter + JSON.stringify(marks))
  return children.flatMap(marked).join('')
}
