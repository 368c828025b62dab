// Whether a copy that is returned again is the one that was returned before, or another that its editor has begun anew.

import { groupBy } from '../values'
import { wordsIn } from './text/phrases'

type Text = readonly string[]

/** The words that one text has and the other has not, or not so often. */
function wordsOnlyIn(one: Text, other: Text): string[] {
  const left = groupBy(wordsIn(other.join('\n')), (word) => word)
  return wordsIn(one.join('\n')).filter((word) => !left.get(word)?.pop())
}

const countDiffering = (one: Text, other: Text) => wordsOnlyIn(one, other).length + wordsOnlyIn(other, one).length

/** Whether some paragraphs that were `sent`, and came back as in `last`, are `now` nearer to what they were then. */
export const goesOn = (sent: Text, last: Text, now: Text): boolean =>
  countDiffering(last, now) <= countDiffering(sent, now)
