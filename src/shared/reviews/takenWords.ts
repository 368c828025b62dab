// A house that has got the author's new words with an earlier return may have corrected them. Its changes are made on the
// page as it was sent, and there those words are all new.

import { alignedStretches } from './text/align'
import { keptShare, mostWordsSearch } from './text/heirs'
import { type Change, linesOf, PARAGRAPH_BREAK } from './text/lines'
import { SENTENCE_GAP } from './text/sentenceGaps'

/** With less in common, one sentence is not another that was corrected. */
const LEAST_LIKE = 2 / 3

const sentencesOf = (text: string) => text.split(SENTENCE_GAP).filter(Boolean)

/** The sentence from which this one has most likely come, and how much the two have in common. */
function mostLike(sentence: string, among: readonly string[], shareOf: typeof keptShare) {
  const isNear = mostWordsSearch(sentence)
  const shares = among.map((other) => (other === sentence ? 1 : isNear(other) ? shareOf([other], [sentence]) : 0))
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

/** The line as it was once the author's words that have come to it were there. */
function withTaken(line: string, now: string, own: readonly OwnParagraph[]): string {
  const [old, wanted] = [sentencesOf(line), sentencesOf(now)]
  const isTaken = ({ added }: OwnParagraph) => wanted.some((sentence) => mostLike(sentence, added, keptOfBoth).at >= 0)
  // With the short ones that may stand elsewhere too.
  const hers = own.filter(isTaken).flatMap(({ sentences }) => sentences)
  const both: string[] = []
  for (const sentence of wanted) {
    const [kept, taken] = [mostLike(sentence, old, keptShare), mostLike(sentence, hers, keptOfBoth)]
    both.push(...old.splice(0, kept.at + 1))
    if (taken.share <= kept.share) continue
    if (kept.at >= 0) both.pop()
    both.push(...hers.slice(taken.at, taken.at + 1))
  }
  return [...both, ...old].join(' ')
}

/**
 * Puts a change of a page on top of the author's new words that it brings. They would come once more, beside hers. Both sides
 * are paragraphs: as they were sent, and as she has them.
 */
export function onTakenWords(sent: readonly string[], own: readonly string[]): <C extends Change>(change: C) => C {
  const were = new Set(sent.flatMap(sentencesOf))
  const hers = own.flatMap((line): OwnParagraph[] => {
    const sentences = sentencesOf(line)
    const added = sentences.filter((sentence) => !were.has(sentence))
    return added.length > 0 ? [{ sentences, added }] : []
  })
  return (change) => {
    if (hers.length === 0) return change
    const [was, now] = [linesOf(change.find), linesOf(change.replace)]
    const lines = alignedStretches(was, now, { pairLone: true }).flatMap(({ gone, came }) => {
      const [old, wanted] = [was.slice(...gone), now.slice(...came)]
      if (old.length > 0 && old.length + wanted.length !== 2) return old
      return wanted.map((line) => withTaken(old[0] ?? '', line, hers)).filter(Boolean)
    })
    const find = lines.join(PARAGRAPH_BREAK)
    // What she has just so is made already.
    return find === change.replace ? change : { ...change, find }
  }
}
