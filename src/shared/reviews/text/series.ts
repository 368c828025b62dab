// An editor takes out a word to which the author has joined another: "tall" of "tall, thin". What joins them goes along.

import { isCommonWord } from '../../book/text/languageOf'
import { commonEnds } from './lcs'
import { isTelling, wordsIn } from './phrases'

/** Without the Dutch "en", which is "in" for others. */
const AND = 'and|und|et|y|e'
const STARTS_WITH_AND = new RegExp(String.raw`^\s*(?:${AND})(?:\s|$)`, 'u')
const JOINT = String.raw`(?:\s*,\s*|\s+(?:${AND})(?:\s+|$))`
export const STARTS_WITH_JOINT = new RegExp(`^${JOINT}`, 'u')
const ENDS_WITH_JOINT = new RegExp(`${JOINT}$`, 'u')
const WORD = String.raw`[\p{L}\p{M}'’-]+`
const LAST_WORD = new RegExp(String.raw`(${WORD})\s*$`, 'u')
const FIRST_WORD = new RegExp(String.raw`^\s*(${WORD})`, 'u')
/** With more, it may be another clause. */
const FEW_WORDS = String.raw`${WORD}(?:\s+${WORD})?`
const SERIES = new RegExp(String.raw`^(?:${JOINT}|\s*)(?:${FEW_WORDS}(?:${JOINT}${FEW_WORDS}){0,3}\s*)?$`, 'u')

/** What stands in her paragraph, in this order. */
interface Around {
  before: string
  /** What she has written right before the words that go. */
  ahead: string
  gone: string
  /** What the editor puts there. */
  insert: string
  /** What she has written right behind them. */
  after: string
  behind: string
}

/** The end of `ahead` and the start of `after` that go along. */
export function jointsAround({ before, ahead, gone, insert, after, behind }: Around): readonly [string, string] {
  const none = ['', ''] as const
  // He may have taken out a joint of his own.
  if (STARTS_WITH_JOINT.test(` ${gone.trim()}`) || (ENDS_WITH_JOINT.test(gone) && !startsWithAnd(after))) return none
  // Of "an old man", he may have made "a man".
  const put = wordsIn(insert)
  if (insert.trim() && (put.length === 0 || put.length >= wordsIn(gone).length || put.some(isTelling))) return none

  const [lead = ''] = (!insert.trim() && ENDS_WITH_JOINT.exec(ahead)) || []
  const [trail = ''] = STARTS_WITH_JOINT.exec(after) ?? []
  const [own, added] = [ahead.slice(0, ahead.length - lead.length), after.slice(trail.length)]
  // Of "kind, old, wise" one stays, and none of those that part "who sat there" from the rest.
  if (lead && trail) return [lead, added.trim() ? '' : trail.trimEnd()]
  if (!SERIES.test(lead ? own : added)) return none

  const last = LAST_WORD.exec(insert.trim() || before + own)?.[1]
  const next = FIRST_WORD.exec(behind)?.[1]
  // "The man, however, only smiled" needs both of its commas.
  if (next && lead.includes(',') && /^\s*,/.test(own)) return none
  // "Old" belongs to "man", but "sadly" not to "at us".
  const belongsToNext = last !== undefined && next !== undefined && !isSmall(next)
  if (lead) {
    const isPair = own.trim() && !lead.includes(',') ? isLike(own, gone, next) : belongsToNext
    return !next || startsWithAnd(behind) || isPair ? [lead, ''] : none
  }
  // "The and thin man" is nothing, but "sat and waited" may be meant.
  const isBare = belongsToNext && isSmall(last)
  const isPair = trail.includes(',') ? belongsToNext && added.trim() : isLike(added, gone, last)
  return isBare || isPair ? ['', trail] : none
}

/** As "and shut" does, which belongs to what is before it. */
export const startsWithAnd = (text: string) => STARTS_WITH_AND.test(text)

const isSmall = (word: string) => word.length < 3 || isCommonWord(word)

/** Whether a word ends like one and not like the other, as two that are joined often do. */
function isLike(word: string, one: string, other = ''): boolean {
  const backwards = (text: string) => [...text.trim()].reverse()
  const [like = 0, unlike = 0] = [one, other].map((text) => commonEnds(backwards(word), backwards(text)).head)
  return !/\s/.test(word.trim()) && like > Math.max(1, unlike)
}
