// Whoever joins a long chapter to another may bring more words by one edit than a review holds in one. It travels as
// several, each of which goes on from the last paragraph of the one before.

import { withoutBold } from './emphasis'
import { type Change, PARAGRAPH_BREAK } from './lines'
import { type DraftEdit, isChange, MAX_TEXT, type SuggestedEdit } from './review'

export const isTooLong = ({ find, replace }: Change) => Math.max(find.length, replace.length) > MAX_TEXT

/** What travels of an edit: itself if it is short enough, or if its paragraphs are too long. */
export function partsOf(edit: DraftEdit): DraftEdit[] {
  if (!isTooLong(edit)) return [edit]
  const parts: DraftEdit[] = []
  let [find, lines] = [edit.find, [] as string[]]
  const part = (more: string[] = []) => ({ ...edit, find, replace: [...lines, ...more].join(PARAGRAPH_BREAK) })
  for (const line of edit.replace.split(PARAGRAPH_BREAK)) {
    if (lines.length > 0 && isTooLong(part([line]))) {
      parts.push(part())
      lines = lines.slice(-1)
      find = lines.join()
    }
    lines.push(line)
  }
  parts.push(part())
  return parts.some(isTooLong) ? [edit] : parts
}

/** The edits as they were before they were parted. */
export function withoutParts(edits: readonly SuggestedEdit[]): SuggestedEdit[] {
  const whole: SuggestedEdit[] = []
  for (const edit of edits) {
    const last = whole.at(-1)
    if (last && goesOn(last, edit))
      whole.splice(-1, 1, { ...last, replace: last.replace + edit.replace.slice(edit.find.length) })
    else whole.push(edit)
  }
  return whole
}

function goesOn(edit: SuggestedEdit, next: SuggestedEdit): boolean {
  const isLong = edit.replace.length + next.replace.length > MAX_TEXT
  const isBehind = next.replace.startsWith(next.find + PARAGRAPH_BREAK)
  if (!isLong || !isBehind || edit.page !== next.page || !isChange(edit) || !isChange(next)) return false
  const last = edit.replace.slice(edit.replace.lastIndexOf(PARAGRAPH_BREAK) + PARAGRAPH_BREAK.length)
  // Bold is taken off what an edit brings, but not off what it quotes.
  return withoutBold(last) === withoutBold(next.find)
}
