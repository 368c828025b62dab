// A house that has got the author's new words with an earlier return may have corrected them. Its changes are made on the
// page as it was sent, and there those words are all new.

import { alignedStretches } from './text/align'
import { keptShare, mostWordsSearch } from './text/heirs'
import { type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from './text/lines'
import { hasMostOf } from './text/phrases'
import { SENTENCE_GAP } from './text/sentenceGaps'

/** With less in common, one sentence is not another that was corrected. */
const LEAST_LIKE = 2 / 3
/** More than any that was. */
const SAME = 2

const sentencesOf = (text: string) => text.split(SENTENCE_GAP).filter(Boolean)

/** The sentence from which this one has most likely come, and how much the two have in common. */
function mostLike(sentence: string, among: readonly string[], shareOf: typeof keptShare) {
  const isNear = mostWordsSearch(sentence)
  const shares = among.map((other) => (other === sentence ? SAME : isNear(other) ? shareOf([other], [sentence]) : 0))
  const share = Math.max(LEAST_LIKE, ...shares)
  const at = shares.indexOf(share)
  return { at, share: at < 0 ? 0 : share }
}

/** Of two sentences that are both new, each may have more than the other. */
const keptOfBoth: typeof keptShare = (one, other) => Math.min(keptShare(one, other), keptShare(other, one))

/** A paragraph of the author's, with the sentences that are new in it. */
interface OwnParagraph {
  sentences: readonly string[]
  added: readonly string[]
}

/** The line as it was once the author's words that have come to it were there. Undefined for another in its place. */
function withTaken(line: string, now: string, own: readonly OwnParagraph[], isOld: (sentence: string) => boolean) {
  const [old, wanted] = [sentencesOf(line), sentencesOf(now)]
  const isTaken = ({ added }: OwnParagraph) => wanted.some((sentence) => mostLike(sentence, added, keptOfBoth).at >= 0)
  // With the short ones that may stand elsewhere too.
  const hers = own.filter(isTaken).flatMap(({ sentences }) => sentences)
  const both: string[] = []
  let isHeir = line === ''
  for (const sentence of wanted) {
    const [kept, taken] = [mostLike(sentence, old, keptShare), mostLike(sentence, hers, keptOfBoth)]
    isHeir ||= kept.at >= 0
    both.push(...old.splice(0, kept.at + 1))
    // One that was sent so is no correction of hers.
    if (taken.share <= kept.share || (taken.share < SAME && isOld(sentence))) continue
    if (kept.at >= 0) both.pop()
    both.push(...hers.slice(taken.at, taken.at + 1))
  }
  return isHeir ? [...both, ...old].join(' ') : undefined
}

/**
 * Puts changes on top of the author's new words that they bring. Those would come once more, beside hers. `sent` and
 * `returned` are paragraphs.
 */
export function onTakenWords<C extends Change>(
  changes: readonly C[],
  sent: readonly string[],
  returned: readonly string[],
): readonly C[] {
  const isOld = hasMostOf(sent.join('\n'))
  const hers = returned.flatMap((line): OwnParagraph[] => {
    const sentences = sentencesOf(line)
    const added = sentences.filter((sentence) => !isOld(sentence))
    return added.length > 0 ? [{ sentences, added }] : []
  })
  if (hers.length === 0) return changes
  const isTakenOut = hasMostOf(changes.flatMap(linesTaken).join('\n'))
  return changes.map((change) => {
    const [was, now] = [linesOf(change.find), linesOf(change.replace)]
    const wasHere = hasMostOf(change.find)
    // Another change takes it out at its old place, and the two must stay tied.
    const isMoving = (line: string) => sentencesOf(line).some((sentence) => isTakenOut(sentence) && !wasHere(sentence))
    const brought = linesBrought(change)
    // What she has returned just so is made already.
    if (brought.some(isMoving) || brought.every((line) => returned.includes(line))) return change
    const lines = alignedStretches(was, now, { pairLone: true }).flatMap(({ gone, came }) => {
      const [old, wanted] = [was.slice(...gone), now.slice(...came)]
      const isOne = old.length === 1 && wanted.length === 1
      const line = isOne && withTaken(old[0] ?? '', wanted[0] ?? '', hers, isOld)
      if (line) return line
      const taken = wanted.map((line) => withTaken('', line, hers, isOld) ?? '')
      const before = taken.findIndex((line) => !line)
      return taken.toSpliced(before < 0 ? taken.length : before, 0, ...old).filter(Boolean)
    })
    return { ...change, find: lines.join(PARAGRAPH_BREAK) }
  })
}
