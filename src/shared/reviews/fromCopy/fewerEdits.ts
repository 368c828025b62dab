// A review file holds a limited number of edits. In a book with more changes, the nearest of them go together.

import { MAX_TEXT, partsOf } from '../longEdits'
import { type DraftEdit, MAX_EDITS } from '../review'
import { linesOf, PARAGRAPH_BREAK } from '../text/lines'

export interface EditedPage {
  /** As it was sent, without Notes. */
  paragraphs: readonly string[]
  edits: DraftEdit[]
}

/** An edit with its place in the page's text. */
interface Placed {
  edit: DraftEdit
  from: number
  to: number
}

/** A cut, a new paragraph or a remark is decided alone: it may be half of a move. */
function isCorrection({ find, replace, reason, comment }: DraftEdit): boolean {
  return !comment && !reason && linesOf(find).length === linesOf(replace).length
}

function placedIn({ paragraphs, edits }: EditedPage): { text: string; edits: Placed[] } {
  const text = paragraphs.join(PARAGRAPH_BREAK)
  const placed = edits.map((edit) => {
    const from = isCorrection(edit) ? text.indexOf(edit.find) : -1
    const isOnlyOne = from >= 0 && text.indexOf(edit.find, from + 1) < 0
    return { edit, from: isOnlyOne ? from : NaN, to: from + edit.find.length }
  })
  return { text, edits: placed }
}

function joined(text: string, first: Placed, next: Placed): Placed {
  const find = text.slice(first.from, next.to)
  const replace = first.edit.replace + text.slice(first.to, next.from) + next.edit.replace
  return { edit: { ...first.edit, find, replace }, from: first.from, to: next.to }
}

export function fewerEdits(pages: readonly EditedPage[], most = MAX_EDITS): DraftEdit[] {
  const parts = pages.flatMap(({ edits }) => edits.flatMap((edit) => (edit.comment ? edit : partsOf(edit))))
  let tooMany = parts.length - most
  if (tooMany <= 0) return pages.flatMap(({ edits }) => edits)
  const placed = pages.map(placedIn)
  while (tooMany > 0) {
    const pairs = placed.flatMap((page) =>
      page.edits.slice(1).flatMap((next, index) => {
        const first = page.edits[index] as Placed
        const gap = next.from - first.to
        return gap >= 0 && next.to - first.from < MAX_TEXT / 2 ? { page, first, next, gap } : []
      }),
    )
    if (pairs.length === 0) break
    const taken = new Set<Placed>()
    for (const { page, first, next } of pairs.sort((a, b) => a.gap - b.gap)) {
      if (tooMany === 0 || taken.has(first) || taken.has(next)) continue
      taken.add(first).add(next)
      page.edits.splice(page.edits.indexOf(first), 2, joined(page.text, first, next))
      tooMany--
    }
  }
  return placed.flatMap(({ edits }) => edits.map(({ edit }) => edit))
}
