// An editor takes out a word to which the author has joined another: "tall" of "tall, thin". What joins them goes along.

import { isCommonWord } from '../book/text/languageOf'
import { commonEnds } from './lcs'
import { isTelling, wordsIn } from './phrases'

/** Without the Dutch "en", which is "in" for others. */
const AND = 'and|und|et|y|e'
const JOINT = new RegExp(String.raw`,\s*|\s+(?:${AND})(?:\s+|$)`, 'u')
const STARTS_WITH_AND = new RegExp(String.raw`^\s*(?:${AND})(?:\s|$)`, 'u')
const WORD = String.raw`[\p{L}\p{M}'’-]+`
const LAST_WORD = new RegExp(String.raw`(${WORD})\s*$`, 'u')
const FIRST_WORD = new RegExp(String.raw`^\s*(${WORD})`, 'u')
const ONE_WORD = new RegExp(String.raw`^\s*${WORD}\s*$`, 'u')
/** With more, it may be another clause. */
const FEW_WORDS = new RegExp(String.raw`^${WORD}(?:\s+${WORD})?\s*$`, 'u')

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

/** The end of `ahead` or the start of `after` that goes along. */
export function jointsAround({ before, ahead, gone, insert, after, behind }: Around): readonly [string, string] {
  const none = ['', ''] as const
  // He may have taken out a joint of his own.
  const parts = ` ${gone.trim()} `.split(JOINT)
  if (![parts[0], parts.at(-1)].every((part = '') => /\p{L}/u.test(part))) return none
  // Of "an old man", he may have made "a man".
  const put = wordsIn(insert)
  if (insert.trim() && (put.length === 0 || put.length >= wordsIn(gone).length || put.some(isTelling))) return none

  const last = LAST_WORD.exec(insert.trim() || before)?.[1]
  const next = FIRST_WORD.exec(behind)?.[1]
  // "Old" belongs to "man", but "sadly" not to "at us".
  const belongsToNext = next !== undefined && !isSmall(next)

  const [joint = ''] = JOINT.exec(after) ?? []
  const [start, word = '', ...more] = after.split(JOINT)
  if (joint && !start && [word, ...more].every((words) => FEW_WORDS.test(words))) {
    // "The and thin man" is nothing, but "sat and waited" may be meant.
    const isBare = belongsToNext && last !== undefined && isSmall(last)
    const isPair = joint.startsWith(',') ? belongsToNext && ONE_WORD.test(word) : isLike(word, gone, last)
    return isBare || isPair ? ['', joint] : none
  }

  const [sign = ''] = JOINT.exec(ahead) ?? []
  const [own = '', end] = ahead.split(JOINT)
  if (insert.trim() || end !== '' || !ONE_WORD.test(own)) return none
  const isLoose = sign.startsWith(',')
    ? belongsToNext && last !== undefined && !isLike(own, next, gone)
    : !next || startsWithAnd(behind) || isLike(own, gone, next)
  return isLoose ? [sign, ''] : none
}

/** As "and shut" does, which belongs to what is before it. */
export const startsWithAnd = (text: string) => STARTS_WITH_AND.test(text)

const isSmall = (word: string) => word.length < 3 || isCommonWord(word)

/** Whether a word ends like one and not like the other, as two that are joined often do. */
function isLike(word: string, one: string, other = ''): boolean {
  const backwards = (text: string) => [...text.trim()].reverse()
  const [like = 0, unlike = 0] = [one, other].map((text) => commonEnds(backwards(word), backwards(text)).head)
  return ONE_WORD.test(word) && like > Math.max(1, unlike)
}
