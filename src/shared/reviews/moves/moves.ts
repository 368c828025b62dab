// Words that one edit takes out and another brings back are one decision: made alone, either would lose or double them.

import { groupsOf } from '../../values'
import { type Change, isSceneBreak, linesBrought, linesOf, linesTaken } from '../text/lines'
import { bareText, wordsIn } from '../text/phrases'
import { endsSentence, SMALL_SENTENCE_GAP } from '../text/sentenceGaps'

export interface Edit extends Change {
  id?: string
  style?: string
  /** Edits of different people are never linked, nor are two of the same words. */
  by?: string
  /** What stands on a new page, and by `movesTo` nowhere else, has only words in common with what comes in here. */
  standsOn?: string
  movesTo?: string[]
  lookalikes?: string[]
  /** The other pages from which its words come. */
  takenFrom?: readonly unknown[]
  rebased?: Change
}

export const isElsewhere = ({ standsOn, movesTo }: Edit) => standsOn !== undefined && !movesTo?.length

/** A page's scene breaks are alike. */
export const movedBreaks = (edits: readonly Edit[]) => movedLines(edits, isSceneBreak)

/** Short ones, such as “Yes.”, may as well have been cut in one place and written in another. */
export function movedSentences(edits: readonly Edit[]): [number, number][] {
  // An AI app may quote no more than a word.
  const sentencesOf = (text: string) =>
    linesOf(text.replace(SMALL_SENTENCE_GAP, '\n'))
      .map((sentence) => (endsSentence(sentence) ? bareText(sentence) : ''))
      .join('\n')
  const bare = edits.map((edit) => ({ ...edit, find: sentencesOf(edit.find), replace: sentencesOf(edit.replace) }))
  return movedLines(bare, () => true)
}

/** Of lines that are alike, one that goes is taken for the nearest that comes, be it before or after. */
function movedLines(edits: readonly Edit[], isMeant: (line: string) => boolean): [number, number][] {
  const ends = edits.flatMap((edit, index) => {
    if (edit.style !== undefined || isElsewhere(edit)) return []
    const meant = (lines: string[], comes: boolean) => lines.filter(isMeant).map((line) => ({ index, line, comes }))
    return [...meant(linesTaken(edit), false), ...meant(linesBrought(edit), true)]
  })
  const pairs: [number, number][] = []
  for (const alike of groupsOf(ends, ({ index, line }) => `${edits[index]?.by}\n${line}`)) {
    const single: typeof ends = []
    for (const end of alike) {
      const last = single.at(-1)
      if (!last || last.comes === end.comes) single.push(end)
      else {
        single.pop()
        pairs.push([last.index, end.index])
      }
    }
  }
  return pairs
}

/**
 * Whether edits that move words between them would lose or double some, made in the author's `own` words. Where she has
 * joined what the editor moves to the place to which he moves it, it looks as if it had been brought there already; and where
 * she has taken it out, his other changes beside it can still be made.
 */
export function losesOrDoubles(ends: readonly { edit: Change; own: Change }[]): boolean {
  const lost = lostWords(ends.map(({ edit }) => edit))
  return [...lostWords(ends.map(({ own }) => own))].some(([word, here]) => {
    const times = lost.get(word) ?? 0
    return here > Math.max(0, times) || here < Math.min(0, times)
  })
}

/** How often each word goes. Below zero, it comes. */
function lostWords(edits: readonly Change[]): Map<string, number> {
  const lost = new Map<string, number>()
  const count = (text: string, times: number) => {
    for (const word of wordsIn(text)) lost.set(word, (lost.get(word) ?? 0) + times)
  }
  for (const { find, replace } of edits) {
    count(find, 1)
    count(replace, -1)
  }
  return lost
}
