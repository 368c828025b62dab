// Whether changes of a page's words meet. Only one of two that do can be marked at a time.

import { PARAGRAPH_BREAK } from '../text/lines'
import { endsSentence } from '../text/sentenceGaps'
import type { TextEdit } from '../text/suggestionEdits'

/**
 * Whether any of one change's edits takes the place of any of another's. They may touch where the author has taken out all
 * words between them.
 */
export function editsClash(edits: readonly TextEdit[], others: readonly TextEdit[], mayTouch = false): boolean {
  // Each of two that touch may take the space between them.
  const bare = (edit: TextEdit) => (mayTouch || !edit.insert ? withoutSpaces(edit) : edit)
  const bareOthers = others.map(bare)
  return edits
    .map(bare)
    .some((one) => bareOthers.some((other) => !isBefore(one, other, mayTouch) && !isBefore(other, one, mayTouch)))
}

function isBefore(one: TextEdit, other: TextEdit, mayTouch: boolean): boolean {
  // A new paragraph stands beside the place where it comes in.
  const gap = other.from + sideOf(other) / 2 - one.to - sideOf(one) / 2
  return mayTouch || canTouch(one, other) ? gap >= 0 : gap > (mayNeed(one, other) || mayNeed(other, one) ? 1 : 0)
}

function canTouch(one: TextEdit, other: TextEdit): boolean {
  // Two editors may each add a paragraph there.
  const areNew = sideOf(one) !== 0 && sideOf(other) !== 0 && one.insert !== other.insert
  const areCuts = !one.insert && !other.insert
  // What joins two paragraphs, or parts one, takes none of their words.
  const isOnlySpace = [one, other].some(({ gone, insert }) => !(gone + insert).trim())
  return areNew || areCuts || isOnlySpace
}

/** Words that the one adds may need the one that the other cuts, on the other side of the space. */
const mayNeed = (added: TextEdit, cut: TextEdit) =>
  !added.gone && !cut.insert && sideOf(added) === 0 && ![added.insert, cut.gone].some(endsSentence)

/**
 * Of changes at one place, the lowest comes first: a new paragraph before the next one (-1), other words (0), or a new
 * paragraph behind the last one (1).
 */
export function sideOf({ gone, insert = '' }: Partial<TextEdit>): number {
  return gone ? 0 : Number(insert.startsWith(PARAGRAPH_BREAK)) - Number(insert.endsWith(PARAGRAPH_BREAK))
}

/** Without the white space at both ends of what it takes out. */
function withoutSpaces(edit: TextEdit): TextEdit {
  const { from, to, gone } = edit
  if (!gone.trim()) return edit
  return { ...edit, from: from + gone.search(/\S/), to: to - (gone.length - gone.trimEnd().length) }
}
