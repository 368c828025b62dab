// The editor's text without the changes that the author has rejected and he has left as they were. What he has since put in
// their place stays.

import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { hasMostOf } from '../../shared/reviews/phrases'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { suggestionEdits, type TextEdit, withEditsMade } from '../../shared/reviews/suggestionEdits'
import { type CopyPage, made } from './copyPages'

/** `rejected` are the changes of each return. As paragraphs. */
export function withoutRejected(
  { decided, accepted }: CopyPage,
  text: string[],
  rejected: readonly SuggestedEdit[][],
): string[] {
  const withRejected = rejected.map((edits) => made(accepted, edits))
  // What she has refused to move to another page is only known from all of the copy.
  return [decided, ...withRejected].reduceRight((now, before) => withChangesTo(accepted, before, now), text)
}

/** The text with what is another in `wanted` than `before`, where the text has that as it was. */
function withChangesTo(wanted: string[], before: string[], text: string[]): string[] {
  const was = before.join(PARAGRAPH_BREAK)
  const editsTo = (now: string[]) => suggestionEdits(was, now.join(PARAGRAPH_BREAK))
  const [own, others] = [editsTo(text), editsTo(wanted)]
  const isOver = ({ from, to, insert }: TextEdit) =>
    own.some((edit) => {
      const areAdded = from === to && edit.from === from && edit.to === to
      return areAdded ? insert === edit.insert || hasMostOf(insert)(edit.insert) : edit.from < to && from < edit.to
    })
  const over = others.filter(isOver)
  // One end of a move alone would lose or double its words.
  const share = (gone: string, insert: string) => linesOf(insert).some(hasMostOf(gone))
  const isLeft = (edit: TextEdit) =>
    !over.some((other) => other === edit || share(other.gone, edit.insert) || share(edit.gone, other.insert))
  const edits = [...own, ...others.filter(isLeft)].sort((a, b) => a.from - b.from || a.to - b.to)
  return linesOf(withEditsMade(was, edits))
}
