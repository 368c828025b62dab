// A suggestion on the open page.

import { editsClash } from '../../../shared/reviews/placing/clashingEdits'
import type { SuggestedEdit } from '../../../shared/reviews/review'
import type { Italics } from '../../../shared/reviews/text/emphasis'
import { linesTaken } from '../../../shared/reviews/text/lines'
import { isMostLeft } from '../../../shared/reviews/text/phrases'
import type { TextEdit } from '../../../shared/reviews/text/suggestionEdits'
import type { CutPage } from './accepting/movedWords'
import { partByPart } from './accepting/replacedWords'
import { type Range, shifted } from './ranges'

export interface PageEdit extends TextEdit {
  /**
   * Its new paragraphs come behind the list, quotation or cell: the suggestion quotes the next one, too, which is in none or in
   * another.
   */
  leavesHolder?: boolean
}

export interface SuggestionItem
  extends Range,
    Pick<SuggestedEdit, 'id' | 'reason' | 'by' | 'color' | 'style' | 'rebased' | 'movesTo' | 'standsOn'> {
  /** `textBetweenBlocks` of its range. */
  original: string
  /** Without emphasis markers. For a change of style, the same as `original`. */
  replace: string
  /** What accepting it cuts and inserts. The offsets count from `from`. */
  edits: readonly PageEdit[]
  /** The same for suggestions that move words between them, and so are one decision. */
  move?: string
  /** The same for those that are decided with changes of other pages. */
  decision?: string
  /** Where its words go or come from, if that is another page. */
  where?: string
  /** The other pages from which its words come. */
  takenFrom?: readonly CutPage[]
  /** The suggested replacement without the paragraphs that stay on their pages, if any do. */
  brings?: string
  /** The added words become bold. */
  bold?: boolean
  /** The ranges of `replace` that become italic. */
  emph?: Italics[]
  /** Once the author has written in the words that it changes. */
  passage?: Passage
}

/** What stood in the paragraphs of a suggestion when all of it fitted, and where those are now. */
export interface Passage {
  /** More than one where the author has taken some of it elsewhere. */
  ranges: readonly Range[]
  was: string
  wished: string
  /** The suggestion then, with positions that count from where the passage starts. */
  item: SuggestionItem
}

/** The same for all that are decided together. */
export const decisionOf = ({ id, move, decision }: Pick<SuggestionItem, 'id' | 'move' | 'decision'>) =>
  decision ?? move ?? id
export const isAlone = ({ move, decision }: SuggestionItem) => !move && !decision

/** Not while the author is writing another word in the place of those that it changes. */
export function isShown({ style, emph, edits }: SuggestionItem): boolean {
  return style !== undefined || edits.length > 0 || !!emph?.length
}

/** Its changes, with positions in the document. */
export function changesOf({ from, edits }: SuggestionItem): PageEdit[] {
  return edits.flatMap(partByPart).map((edit) => shifted(edit, from))
}

/**
 * Whether two suggestions change the same words. Those that only share a paragraph do not, nor do those between which the
 * author has taken out all words.
 */
export function clash(a: SuggestionItem, b: SuggestionItem): boolean {
  if (a.to < b.from || b.to < a.from) return false
  if ([a, b].some(changesLook))
    return placesIn(a).some((one) => placesIn(b).some((other) => one.from < other.to && other.from < one.to))
  const mayTouch = [a, b].some(({ passage, rebased }) => passage || rebased)
  if (editsClash(changesOf(a), changesOf(b), mayTouch)) return true
  return a.by !== b.by && (editsClash(movedBy(a), changesOf(b)) || editsClash(movedBy(b), changesOf(a)))
}

/** Each paragraph that it moves as one cut, whatever comes in its place: what another editor adds there goes along. */
function movedBy({ from, original, replace, move }: SuggestionItem): TextEdit[] {
  const taken = move ? linesTaken({ find: original, replace }) : []
  if (taken.length === 0) return []
  return [...original.matchAll(/[^\n]+/g)].flatMap(({ 0: gone, index }) => {
    const isMoved = taken.includes(gone.trim()) && !isMostLeft(gone, replace)
    return isMoved ? shifted({ from: index, to: index + gone.length, gone, insert: '' }, from) : []
  })
}

/** Whether both put words of their own there. */
export function writeInOnePlace(a: SuggestionItem, b: SuggestionItem): boolean {
  const written = (item: SuggestionItem) => changesOf(item).filter(({ insert }) => insert.trim())
  return editsClash(written(a), written(b))
}

const changesLook = ({ style, emph }: SuggestionItem) => style !== undefined || !!emph?.length

/** Italics are put in by counting the characters of all its words. */
const placesIn = (item: SuggestionItem): Range[] => (changesLook(item) ? [item] : changesOf(item))

/** Whether it changes words there, or the look of a paragraph that is there. */
export function changesWithin(item: SuggestionItem, { from, to }: Range): boolean {
  const changes = item.edits.length > 0 ? changesOf(item) : [item]
  return changes.some((change) => change.from < to && from < change.to)
}
