// An edit changes a passage in several places. When the author has taken out the words at one of them, the others can
// still be made, unless that would tear apart what belongs together.

import { isTelling, losesOrDoubles, wordsIn } from './moves'

/** What an edit takes out at one place, and what it puts in there. */
export interface Part {
  gone: string
  insert: string
  /** It can still be made. */
  isOpen: boolean
  /** What it belongs to has gone. */
  isLost: boolean
}

/** Whether those that can still be made move words to or from one that is lost, or open what that would have closed. */
export function areTorn(parts: readonly Part[]): boolean {
  const telling = (text: string) => wordsIn(text).filter(isTelling).join(' ')
  const ends = parts.map(({ gone, insert, isOpen }) => {
    const edit = { find: telling(gone), replace: telling(insert) }
    return { edit, own: isOpen ? edit : { find: '', replace: '' } }
  })
  const marks = parts.filter(({ gone, insert }) => !gone && !/[\p{L}\p{N},;:.!?…]/u.test(insert))
  return losesOrDoubles(ends) || (marks.some(({ isOpen }) => isOpen) && marks.some(({ isLost }) => isLost))
}
