// Which old word or sign a new one takes the place of, and so has the look of.

import { Mark, type ResolvedPos } from '@tiptap/pm/model'
import { commonEnds } from '../../../../shared/reviews/text/lcs'
import type { TextEdit } from '../../../../shared/reviews/text/suggestionEdits'
import { isWrapMark } from '../../model/foreignMarkdown'

/** An object goes with the word that it touches. */
const PARTS = /\s+|[\p{L}\p{N}\p{M}]+\ufffc*|./gsu
/** More words than these need not give way to as many others one by one. */
const MOST_WORDS = 3

const kindOf = (part: string) => (/^[\p{L}\p{N}\p{M}]/u.test(part) ? 'word' : part.trim() ? 'sign' : part)
const straightened = (part: string) => part.replace(/^['’‘"“”]$/, "'")

/**
 * Where a few words give way to as many others, each is an edit of its own. Elsewhere, only those at both ends are that stay
 * but for a curled apostrophe or quotation mark.
 */
export function partByPart(edit: TextEdit): TextEdit[] {
  if (`${edit.gone}${edit.insert}`.includes('\n')) return [edit]
  const [was, now] = [edit.gone.match(PARTS) ?? [], edit.insert.match(PARTS) ?? []]
  const isOneByOne = was.length === now.length && edit.gone.split(' ').length <= MOST_WORDS
  const keyOf = isOneByOne ? kindOf : straightened
  const { head, tail } = commonEnds(was.map(keyOf), now.map(keyOf))
  const joinMiddle = (parts: string[]) => {
    const end = parts.length - tail
    return [...parts.slice(0, head), parts.slice(head, end).join(''), ...parts.slice(end)]
  }
  const inserts = joinMiddle(now)
  let to = edit.from
  return joinMiddle(was).flatMap((gone, k) => {
    const [from, insert = ''] = [to, inserts[k]]
    to += gone.length
    return gone === insert ? [] : { from, to, gone, insert }
  })
}

/**
 * The marks common to all replaced words, whatever signs are between them, or to both neighbours of an insertion, so that
 * italics do not spread.
 */
export function inheritedMarks($from: ResolvedPos, $to: ResolvedPos): readonly Mark[] {
  const end = $from.sameParent($to) ? $to.parentOffset : undefined
  const old = $from.parent.content.cut($from.parentOffset, end).content.filter(({ text }) => text?.trim())
  const words = old.filter(({ text }) => /[\p{L}\p{N}]/u.test(text ?? ''))
  const replaced = words.length > 0 ? words : old
  const sources = replaced.length > 0 ? replaced : [$from.nodeBefore, $to.nodeAfter].flatMap((node) => node ?? [])
  const atEdge = replaced.length === 0 && sources.length === 1
  return (sources[0]?.marks ?? Mark.none).filter(
    (mark) =>
      !isWrapMark(mark) &&
      (atEdge ? $from.parent.children : sources).every((node) => !node.isText || mark.isInSet(node.marks)),
  )
}
