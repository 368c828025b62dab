// The words of a passage that both the author and her editor have cut.

import type { Span } from '../text/align'
import { type Atom, bareWord, isSign, sentenceSpans } from '../text/atoms'
import type { Gap } from '../text/heirs'
import { PARAGRAPH_BREAK } from '../text/lines'
import { isTelling } from '../text/phrases'
import { MOST_CORRECTED } from './sentenceChanges'

/** Where nothing has come in the place of what went. */
const cutsIn = (gaps: readonly Gap[]) => gaps.flatMap(({ gone, came }) => (came[0] === came[1] ? [gone] : []))

const isIn = ([start, end]: Span, [from, to]: Span) => from <= start && end <= to

/** The whole sentences that he cuts together with a word or two of the next or the last one, for which he has others. */
function cutBesideCorrected(find: readonly Atom[], sentences: readonly Span[], { gone, came }: Gap): Span[] {
  const cut = sentences.filter((sentence) => isIn(sentence, gone))
  const [start, end] = [cut[0]?.[0] ?? gone[1], cut.at(-1)?.[1] ?? gone[1]]
  const corrected = [...find.slice(gone[0], start), ...find.slice(end, gone[1])].filter((atom) => !isSign(atom))
  const isCorrection = Math.max(corrected.length, came[1] - came[0]) <= MOST_CORRECTED
  return corrected.length > 0 && isCorrection ? cut : []
}

/**
 * The indexes of the atoms that both have cut. What else the editor has cut beside them is judged as if they had never been
 * there. Of a sentence that he cuts whole, she must have left nothing, for one that she has only changed is hers. What she
 * has taken elsewhere is not cut, and of a "Yes." that cannot be told.
 */
export function cutByBoth(
  find: readonly Atom[],
  his: readonly Gap[],
  hers: readonly Gap[],
  isElsewhere: (word: string) => boolean,
): ReadonlySet<number> {
  const sentences = sentenceSpans(find)
  const byHim = [...cutsIn(his), ...his.flatMap((gap) => cutBesideCorrected(find, sentences, gap))]
  const byHer = cutsIn(hers)
  const both = sentences.flatMap((sentence) => {
    const isWhole = byHim.some((cut) => isIn(sentence, cut))
    const inSentence = byHer.map(([from, to]): Span => [Math.max(from, sentence[0]), Math.min(to, sentence[1])])
    return inSentence.filter((part) => (isWhole ? isIn(sentence, part) : byHim.some((cut) => isIn(part, cut))))
  })
  return new Set(
    both.flatMap(([from, to]) => {
      const telling = find.slice(from, to).map(bareWord).filter(isTelling)
      // Another sentence may have a word or two of one that she has cut.
      const isCut = telling.length > 0 && telling.filter(isElsewhere).length <= telling.length / 2
      return isCut ? [...find.keys()].slice(from, to) : []
    }),
  )
}

export function withoutAtoms(atoms: readonly Atom[], cut: ReadonlySet<number>): Atom[] {
  let beginsLine = false
  return atoms.flatMap((atom, index) => {
    beginsLine ||= atom.first
    if (cut.has(index)) return []
    const now = beginsLine ? { ...atom, first: true, lead: PARAGRAPH_BREAK } : atom
    beginsLine = false
    return now
  })
}
