// Whether a copy that is returned again is the one that was returned before, or another that its editor has begun anew.

import { groupBy } from '../values'
import { wordsIn } from './text/phrases'

type Text = readonly string[]

/** The words that one text has and the other has not, or not so often. */
function wordsOnlyIn(one: Text, other: Text): string[] {
  const left = groupBy(wordsIn(other.join('\n')), (word) => word)
  return wordsIn(one.join('\n')).filter((word) => !left.get(word)?.pop())
}

/** Whether most of his changes are still there: takes some paragraphs as they were `sent`, came back `last`, and are `now`. */
export function goesOn(sent: Text, last: Text, now: Text): boolean {
  const standing = new Set(wordsIn(now.join('\n')))
  const [added, cut] = [wordsOnlyIn(last, sent), wordsOnlyIn(sent, last)]
  const left = [...added.filter((word) => standing.has(word)), ...cut.filter((word) => !standing.has(word))]
  return left.length * 2 >= added.length + cut.length
}
