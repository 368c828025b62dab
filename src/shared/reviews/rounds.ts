// Rounds of changes, each of which was made on a text that has the earlier ones.

import { isChange, type SuggestedEdit } from './review'
import { linesOf, PARAGRAPH_BREAK } from './text/lines'

/**
 * The changes for a text that has neither round's. A later change of paragraphs that an earlier one has written becomes
 * one with it, since nobody could place it before that is accepted. All others are returned as they are.
 */
export function joinRounds(earlier: readonly SuggestedEdit[], later: readonly SuggestedEdit[]): SuggestedEdit[] {
  let standing = [...earlier]
  const alone: SuggestedEdit[] = []
  for (const edit of later) {
    const at = standing.findIndex((first) => onTopOf(first, edit))
    const both = standing[at] && onTopOf(standing[at], edit)
    if (both) standing = standing.with(at, both)
    else alone.push(edit)
  }
  // What was taken back is no change.
  return [...standing, ...alone].filter((edit) => !isChange(edit) || edit.style || edit.find !== edit.replace)
}

function onTopOf(first: SuggestedEdit, then: SuggestedEdit): SuggestedEdit | undefined {
  if (first.page !== then.page || ![first, then].every((edit) => isChange(edit) && !edit.style)) return undefined
  const find = withParagraphs(then.find, first.replace, first.find)
  if (find !== undefined) return { ...then, find }
  const replace = withParagraphs(first.replace, then.find, then.replace)
  return replace === undefined ? undefined : { ...then, find: first.find, replace }
}

/** The text with these whole paragraphs of it replaced. Undefined when it does not have them. */
function withParagraphs(text: string, old: string, now: string): string | undefined {
  const [lines, wanted] = [linesOf(text), linesOf(old)]
  const at = lines.findIndex((_, index) => wanted.every((line, offset) => lines[index + offset] === line))
  if (!old.trim() || at < 0) return undefined
  return lines.toSpliced(at, wanted.length, ...(now.trim() ? linesOf(now) : [])).join(PARAGRAPH_BREAK)
}
