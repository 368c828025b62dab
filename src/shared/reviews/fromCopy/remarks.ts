// An editor's Notes on a page become remarks of his review.

import { clipText, piecesOf } from '../../values'
import { quote, saidWhole } from '../byHand'
import { MAX_REASON, type SuggestedEdit } from '../review'
import { PARAGRAPH_BREAK } from '../text/lines'
import { findPlaces, type TextBlock } from '../text/locate'
import { asWords } from '../text/suggestionEdits'
import { MAX_CONTEXT } from './editSpans'
import type { PageParagraph, Step } from './pageSteps'

/** Each new Note, with the index of the last paragraph before it that the author's page has too. */
export function newNotes(base: PageParagraph[], returned: PageParagraph[], steps: Step[]) {
  const old = new Set(base.flatMap(({ text, note }) => (note ? text : [])))
  const notes: { text: string; about: number }[] = []
  let before = 0
  for (const { text, note } of returned) {
    if (!note) before++
    else if (!old.has(text)) {
      const step = steps.findLast(({ kind, came }) => came[0] < before && (kind === 'same' || kind === 'change'))
      notes.push({ text, about: step ? step.gone[1] - 1 : 0 })
    }
  }
  return notes
}

/** A unique find for a remark on a paragraph. Context comes only from before it, since the Note goes after the find. */
export function remarkFind(blocks: TextBlock[], about: number): string | undefined {
  for (let start = about; start >= Math.max(0, about - MAX_CONTEXT); start--) {
    const find = blocks
      .slice(start, about + 1)
      .map(({ text }) => text)
      .join(PARAGRAPH_BREAK)
    if (findPlaces(blocks, find).length === 1) return find
  }
  return undefined
}

/** A remark that is longer than a review allows goes in numbered pieces, so that its end is not cut off. */
export function reasonsOf(remark: string, most = MAX_REASON): string[] {
  if (remark.length <= most) return [remark]
  const pieces = piecesOf(remark, most - 20)
  return pieces.map((piece, index) => `(${index + 1} of ${pieces.length}) ${piece}`)
}

/** The remarks in their order, but for the pieces of a long one. */
export function piecesLastFirst<T extends { reason: string }>(remarks: readonly T[]): T[] {
  const ordered: T[] = []
  for (const remark of remarks) {
    const number = Number(/^\((\d+) of \d+\) /.exec(remark.reason)?.[1] ?? 1)
    ordered.splice(Math.max(0, ordered.length - number + 1), 0, remark)
  }
  return ordered
}

/** Of a remark that gets no Note, since its page has no one place for it. */
function remarkSaid({ page, find, reason }: Pick<SuggestedEdit, 'page' | 'find' | 'reason'>): string[] {
  return saidWhole(`On “${page}”, a remark on ${quote(find)}`, reason)
}

const MAX_REASON_WITHIN = 200

/** Of a remark or a change that no page can show. */
export function editSaid(edit: SuggestedEdit): string[] {
  const { page, reason } = edit
  const [find, replace] = [asWords(edit.find), asWords(edit.replace)]
  const words = `“${clipText(find)}”`
  if (edit.comment || edit.mark) return remarkSaid(edit)
  // A long one would leave no room for the new words.
  const isShort = reason.length <= MAX_REASON_WITHIN
  const why = isShort && reason ? ` (${reason})` : ''
  const said = replace.trim()
    ? saidWhole(`On “${page}”, change ${words}${why} to`, replace)
    : [`On “${page}”, take out ${words}${why}`]
  return isShort ? said : [...said, ...saidWhole('The reason for this', reason)]
}
