// What accepting a suggestion does to the document. Only words are ever taken out: pictures, Notes and page breaks
// between the paragraphs of a suggestion stay.

import { Mark, type Node, type ResolvedPos } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { Transform } from '@tiptap/pm/transform'
import { readsAsSceneBreak } from '../../../../shared/book/text/ornaments'
import { sideOf } from '../../../../shared/reviews/placing/clashingEdits'
import type { Italics } from '../../../../shared/reviews/text/emphasis'
import { isSceneBreak, PARAGRAPH_BREAK } from '../../../../shared/reviews/text/lines'
import { OBJECT } from '../../../../shared/reviews/text/locate'
import { suggestionEdits } from '../../../../shared/reviews/text/suggestionEdits'
import { cached, groupBy } from '../../../../shared/values'
import { leadingTabs } from '../../look/blockClasses'
import { is, isEmptyTextblock } from '../../model/nodeQueries'
import type { Range } from '../ranges'
import { changesOf, decisionOf, type PageEdit, type SuggestionItem } from '../suggestionItem'
import { CHARACTER, wordBlocksOf } from '../textBlocks'
import { removeAboveList } from './emptiedItems'
import { removeEmptiedRows } from './emptiedRows'
import { arrivingFootnotes } from './footnotes'
import { type MovedWords, movedWords } from './movedWords'
import { addParagraphs, holderOf, type NewParagraph, splitBlock } from './newParagraphs'
import { applyParagraphStyle } from './paragraphStyles'
import { inheritedMarks } from './replacedWords'

export function applySuggestionsToDoc(doc: Node, items: readonly SuggestionItem[]): Node {
  return applySuggestions(new Transform(doc), items).doc
}

/** From the last change to the first, so that the earlier positions stay valid. None of the items may clash. */
export function applySuggestions<T extends Transform>(tr: T, items: readonly SuggestionItem[]): T {
  const { doc } = tr
  // Only what is decided together can go along, whatever else is accepted at once.
  const together = groupBy(items, decisionOf)
  const footnotes = arrivingFootnotes(doc)
  const movedBy = cached((decision: string) => {
    const own = together.get(decision) ?? []
    const cuts = own.flatMap(changesOf)
    return movedWords(
      [{ doc, cuts }, ...own.flatMap(({ takenFrom = [] }) => takenFrom)],
      cuts.map(({ insert }) => insert),
      footnotes.asHere,
    )
  })
  const steps = items.flatMap((item): Step[] => {
    const { from, to, style, emph } = item
    const look = item.bold ? { bold: doc.type.schema.mark('bold') } : { moved: movedBy(decisionOf(item)) }
    if (style) return [{ from, to, apply: () => applyParagraphStyle(tr, from, style) }]
    if (emph?.length) return [{ from, to, apply: () => applyWithItalics(tr, item, emph, look) }]
    return changesOf(item).map((edit) => ({
      ...edit,
      apply: (place) => applyEdit(tr, { ...edit, ...place, insert: insertAt(tr.doc, place, edit.insert) }, look),
    }))
  })
  const left = apart(doc, steps)
  const start = tr.mapping.maps.length
  let emptyEnd = emptyEndOf(tr)
  for (let step = left.pop(); step; step = left.pop()) {
    const [$from, $to] = [doc.resolve(step.from), doc.resolve(step.to)]
    const done = tr.mapping.maps.length
    // With a paragraph that is cut, the place of the words that come to its start may go.
    if ($from.parentOffset === 0 && $from.pos < $to.pos)
      while (left.at(-1)?.from === $from.pos) left.pop()?.apply({ from: $from.pos, to: $from.pos })
    const map = (at: number) => tr.mapping.slice(done).map(at)
    // A cut at the end of the paragraph has taken the space before it along, and one of all of it, the paragraph.
    const { pos, deletedAcross: isGone } = tr.mapping.slice(start).mapResult($to.start())
    const $end = tr.doc.resolve(pos)
    const end = isGone ? (Selection.findFrom($end, -1, true)?.to ?? pos) : $end.end()
    step.apply({ from: Math.min(map($from.pos), end), to: Math.min(map($to.pos), end) })
    emptyEnd = emptyEndOf(tr) ?? emptyEnd
  }
  // Where what stood last on the page was cut before, an empty paragraph is left above the new ones.
  const at = emptyEnd && tr.mapping.slice(emptyEnd.since).map(emptyEnd.at)
  const line = at === undefined ? null : tr.doc.nodeAt(at)
  if (at !== undefined && line && line !== tr.doc.lastChild && isEmptyTextblock(line))
    removeBlock(tr, tr.doc.resolve(at + 1))
  footnotes.addTexts(tr)
  return tr
}

/** Where the empty paragraph begins with which the page ends, if it does, after so many steps. */
function emptyEndOf({ doc, mapping }: Transform): { at: number; since: number } | undefined {
  const { lastChild, content } = doc
  if (!lastChild || !isEmptyTextblock(lastChild)) return undefined
  return { at: content.size - lastChild.nodeSize, since: mapping.maps.length }
}

/** Words that were to come before others are the paragraph's last where those have gone. */
function insertAt(doc: Node, { from, to }: Range, insert: string): string {
  const { parent, parentOffset } = doc.resolve(from)
  const isLast = from === to && parentOffset === parent.content.size && /\S$/.test(parent.textContent)
  // The paragraph that was to be joined has gone.
  if (isLast && /^ +$/.test(insert)) return ''
  return isLast && /^\S.* $/.test(insert) ? ` ${insert.trimEnd()}` : insert
}

interface Step extends Partial<PageEdit> {
  from: number
  to: number
  apply(place: Range): void
}

/** In order. Two that take out words side by side may both take the space between them, or one in which words are added. */
function apart(doc: Node, steps: readonly Step[]): Step[] {
  const added = steps.flatMap(({ from, to }) => (from === to ? from : []))
  const insideOf = (step: Range) => added.filter((at) => step.from < at && at < step.to)
  let end = 0
  return steps
    .map((step) => {
      const isBlankUpTo = (at: number) => !doc.textBetween(step.from, at, ' ', OBJECT).trim()
      return { ...step, from: Math.max(step.from, ...insideOf(step).filter(isBlankUpTo)) }
    })
    .toSorted((a, b) => a.from - b.from || a.to - b.to || sideOf(a) - sideOf(b))
    .map((step) => {
      const from = Math.max(step.from, end)
      end = Math.max(from, Math.min(step.to, ...insideOf(step)))
      // Without the space behind, the one before goes.
      const isSpaced = end < step.to && doc.textBetween(from - 1, from, ' ', OBJECT) === ' '
      return { ...step, from: isSpaced ? from - 1 : from, to: end }
    })
}

/** What turns the words at a place into their replacement. */
export function editsAt(
  doc: Node,
  { from, to, original }: Pick<SuggestionItem, 'from' | 'to' | 'original'>,
  replace: string,
): PageEdit[] {
  const $from = doc.resolve(from)
  const inCells = is($from.node($from.sharedDepth(to)), 'table', 'tableRow')
  return suggestionEdits(original, replace, { inCells }).map((edit) => {
    const $at = doc.resolve(from + edit.from)
    const hasNext = edit.insert.includes(PARAGRAPH_BREAK) && $at.after() < to
    const [next] = hasNext ? wordBlocksOf(doc, $at.after(), to) : []
    return next && holderOf(doc.resolve(next.pos)) !== holderOf($at) ? { ...edit, leavesHolder: true } : edit
  })
}

/** What the new words look like, besides what they inherit. */
interface Look {
  bold?: Mark
  moved?: MovedWords
}

function applyWithItalics(tr: Transform, item: SuggestionItem, emph: Italics[], look: Look): void {
  const { from, replace } = item
  // Italics are found by counting characters, for whole blocks may come and go before and inside the suggestion.
  const countBefore = characterPositions(tr.doc).filter((position) => position < from).length
  for (const edit of changesOf(item).reverse()) applyEdit(tr, edit, look)
  const positions = characterPositions(tr.doc)
  const countTo = (offset: number) => countBefore + (replace.slice(0, offset).match(CHARACTER)?.length ?? 0)
  for (const { start, end } of emph) {
    const [first, last] = [positions[countTo(start)], positions[countTo(end) - 1]]
    if (first !== undefined && last !== undefined) tr.addMark(first, last + 1, tr.doc.type.schema.mark('italic'))
  }
}

function characterPositions(doc: Node): number[] {
  return wordBlocksOf(doc, 0, doc.content.size).flatMap(({ pos, text }) =>
    [...text.matchAll(CHARACTER)].map(({ index }) => pos + index),
  )
}

/** An edit against the document before it is applied. Its insertion is cut at the paragraph breaks. */
interface ResolvedEdit {
  $from: ResolvedPos
  $to: ResolvedPos
  /** The words before the first break and after the last, with the marks that they inherit. */
  first: Node[]
  last: Node[]
  /** A new paragraph for each of these pieces of the insertion that has words. */
  paragraphs(start: number, end?: number): NewParagraph[]
  hasBreak: boolean
  /** The first piece has no words. */
  blank: boolean
  /** Whether the edit reaches the start of its first block, and the end of its last. */
  nothingBefore: boolean
  nothingAfter: boolean
}

/** `from` and `to` are positions here. */
function applyEdit(tr: Transform, { from, to, insert, leavesHolder }: PageEdit, { bold, moved }: Look): void {
  const { doc } = tr
  const done = tr.mapping.maps.length
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)]
  const inherited = inheritedMarks($from, $to)
  const words = (text = '', marks = inherited) =>
    (!$from.parent.type.spec.code && moved?.contentFor(text, marks)) ||
    textNodes(doc, text.replaceAll(OBJECT, ' '), marks, bold)
  const newParagraph = (text: string): NewParagraph => {
    const content = words(text, Mark.none)
    const $was = moved?.lineOf(text)
    const holder = holderOf($from)
    const comesFromOutside = $was !== undefined && holderOf($was) !== holder
    return { content, $was, isOutside: !!holder && (leavesHolder || comesFromOutside || isSceneBreak(text)) }
  }
  const pieces = insert.split(PARAGRAPH_BREAK)
  const apply = $from.sameParent($to) ? applyInBlock : applyAcrossBlocks
  apply(tr, {
    $from,
    $to,
    first: words(pieces[0]),
    last: words(pieces.at(-1)),
    paragraphs: (start, end) =>
      pieces
        .slice(start, end)
        .reverse()
        .flatMap((text) => (text.match(CHARACTER) ? newParagraph(text) : []))
        .reverse(),
    hasBreak: pieces.length > 1,
    blank: !pieces[0]?.trim(),
    nothingBefore: isEmptyTextblock($from.parent.cut(0, $from.parentOffset)),
    nothingAfter: isEmptyTextblock($to.parent.cut($to.parentOffset)),
  })
  if (!$from.sameParent($to)) removeEmptiedRows(tr, doc, { from, to }, done)
  // A scene break is centred, and the words that take its place are an ordinary paragraph.
  const [start, was] = [$from.start(), isSceneBreak($from.parent.textContent)]
  const now = insert.trim() ? tr.doc.nodeAt(start - 1) : null
  if (was && now?.attrs.textAlign === 'center' && !isSceneBreak(now.textContent))
    tr.setNodeAttribute(start - 1, 'textAlign', null)
  else if (!was && $from.depth === 1 && now && is(now, 'paragraph') && readsAsSceneBreak(now.textContent.trim()))
    tr.delete(start, start + leadingTabs(now)).setNodeAttribute(start - 1, 'textAlign', 'center')
}

function applyInBlock(tr: Transform, edit: ResolvedEdit): void {
  const { $from, first, last, paragraphs, nothingBefore, nothingAfter } = edit
  const [from, to] = [$from.pos, edit.$to.pos]
  if (!edit.hasBreak) {
    if (edit.blank && nothingBefore && nothingAfter) removeBlock(tr, $from)
    else if (first.length > 0) tr.replaceWith(from, to, first)
    else tr.delete(nothingAfter ? beforeSpaces($from) : from, nothingBefore ? afterSpaces(edit.$to) : to)
  } else if (nothingAfter) {
    addParagraphs(tr, $from, 'after', paragraphs(1))
    tr.replaceWith(from, to, first)
  } else if (nothingBefore && from === to) {
    tr.insert(from, last)
    addParagraphs(tr, tr.doc.resolve(from), 'before', paragraphs(0, -1))
  } else {
    tr.insert(to, last)
    splitBlock(tr, to)
    addParagraphs(tr, tr.doc.resolve(from), 'after', paragraphs(1, -1))
    tr.replaceWith(from, to, first)
  }
}

/** What the author has written behind a cut sentence may begin its paragraph now. */
function afterSpaces({ pos, nodeAfter }: ResolvedPos): number {
  return pos + (/^ */.exec(nodeAfter?.text ?? '')?.[0].length ?? 0)
}

/** What she has written before a cut sentence may end its paragraph. */
function beforeSpaces({ pos, nodeBefore }: ResolvedPos): number {
  return pos - (/ *$/.exec(nodeBefore?.text ?? '')?.[0].length ?? 0)
}

/** Works from the last block to the first, so that the earlier positions stay valid. */
function applyAcrossBlocks(tr: Transform, edit: ResolvedEdit): void {
  const { $from, $to, first, last, paragraphs, nothingBefore, nothingAfter } = edit
  const [from, to] = [$from.pos, $to.pos]
  const between = wordBlocksOf(tr.doc, $from.after(), $to.before()).reverse()
  const removeBetween = () => {
    for (const { pos } of between) removeBlock(tr, tr.doc.resolve(pos))
  }
  if (edit.hasBreak) {
    tr.replaceWith($to.start(), to, last)
    removeBetween()
    addParagraphs(tr, tr.doc.resolve(from), 'after', paragraphs(1, -1))
    tr.replaceWith(from, $from.end(), first)
  } else if (nothingBefore && !nothingAfter) {
    tr.replaceWith($to.start(), to, first)
    removeBetween()
    removeBlock(tr, tr.doc.resolve(from))
  } else if (!nothingAfter && onlyTextBetween($from, $to)) {
    tr.delete(from, to).insert(from, first)
  } else {
    const rest = nothingAfter ? [] : $to.parent.cut($to.parentOffset).children
    removeBlock(tr, $to)
    removeBetween()
    if (nothingBefore && edit.blank) removeBlock(tr, tr.doc.resolve(from))
    else tr.replaceWith(from, $from.end(), [...first, ...rest])
  }
}

/** Bold leaves out the white space at both ends. */
function textNodes({ type: { schema } }: Node, text: string, marks: readonly Mark[], bold?: Mark): Node[] {
  const parts = bold ? text.split(/(\S.*\S|\S)/s) : [text]
  return parts.flatMap((part) => (part ? schema.text(part, bold && part.trim() ? bold.addToSet(marks) : marks) : []))
}

/** Such blocks can be joined by one deletion, through which positions in the last one, such as the caret, are mapped. */
function onlyTextBetween($from: ResolvedPos, $to: ResolvedPos): boolean {
  if ($from.node(-1) !== $to.node(-1)) return false
  const blocks = $from.node(-1).children.slice($from.index(-1), $to.index(-1) + 1)
  return blocks.every((block) => is(block, 'paragraph', 'heading'))
}

/**
 * Also removes a list item or quotation that held nothing else. A block that its parent needs is only emptied, and a page
 * without words has no title.
 */
function removeBlock(tr: Transform, $inside: ResolvedPos): void {
  let { depth } = $inside
  const holdsOnlyIt = (node: Node) => node.childCount === 1 && !node.type.spec.isolating
  while (depth > 1 && holdsOnlyIt($inside.node(depth - 1))) depth--
  const parent = $inside.node(depth - 1)
  const index = $inside.index(depth - 1)
  if (!parent.canReplace(index, index + 1)) {
    if (removeAboveList(tr, $inside, depth)) return
    if (depth > 1) tr.delete($inside.start(), $inside.end())
    else tr.replaceWith($inside.before(1), $inside.after(1), parent.type.schema.node('paragraph'))
    return
  }
  // Where empty lines part the paragraphs, two of them would meet.
  const [before, after] = [parent.maybeChild(index - 1), parent.maybeChild(index + 1)]
  const spare = [before, after].every((line) => line && is(line, 'paragraph') && line.childCount === 0)
  tr.delete($inside.before(depth), $inside.after(depth) + (spare ? 2 : 0))
}
