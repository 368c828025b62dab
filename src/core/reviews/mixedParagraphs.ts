// Where the border of two paragraphs has moved, one has words of the other. Such a paragraph can't be told by itself.

import { PARAGRAPH_BREAK } from '../../shared/reviews/lines'
import { hasMostOf } from '../../shared/reviews/phrases'
import { SENTENCE_GAP } from '../../shared/reviews/sentenceGaps'
import { passagesTaken } from './movedSince'

/** What the others have not, by whole sentences or many words. A short sentence may have gone together with new words. */
function missingIn(lines: readonly string[], others: readonly string[]): string[] {
  const [find, replace] = [lines, others].map((all) => all.join(PARAGRAPH_BREAK)) as [string, string]
  const isThere = hasMostOf(replace)
  const sentences = lines.flatMap((line) => line.split(SENTENCE_GAP)).filter((sentence) => !isThere(sentence))
  return [...sentences, ...passagesTaken({ find, replace })]
}

/**
 * Returns whether the editor has put words of other paragraphs among these, or words of these into others. `goes` is what he
 * takes from its place, and `comes` what he puts somewhere.
 */
export function mixSearch(goes: readonly string[], comes: readonly string[]) {
  return (sent: readonly string[], his: readonly string[]): boolean => {
    const own = new Set([...sent, ...his])
    const isAmong = (lines: readonly string[]) => hasMostOf(lines.filter((line) => !own.has(line)).join('\n'))
    return missingIn(sent, his).some(isAmong(comes)) || missingIn(his, sent).some(isAmong(goes))
  }
}
