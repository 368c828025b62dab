// A review holds no text of more than `MAX_TEXT`. A longer change, as where a long chapter is joined to another, travels in
// parts, each of which goes on from what the one before has made.

import type { Change } from './text/lines'

export const MAX_TEXT = 40_000

/** To the end of a paragraph, or else of a word. Two of these together are too long again, so they are known as parts. */
const PIECE = /^(?:.{24999,29999}\S(?=\n)|.{24999,29999}\S(?=\s)|.{0,30000})/s
const MAX_END = 1000

const isTooLong = ({ find, replace }: Change) => Math.max(find.length, replace.length) > MAX_TEXT
const pieceOf = (text: string) => PIECE.exec(text)?.[0] ?? ''

/** From the start of a word on. */
export function endOf(text: string): string {
  return text.length > MAX_END ? text.slice(-MAX_END).replace(/^\S*\s+/, '') : text
}

/** Without those that would change nothing. */
export function partsOf(change: Change): Change[] {
  const parts: Change[] = []
  let { find, replace } = change
  while (isTooLong({ find, replace })) {
    const gone = pieceOf(find)
    // A cut leaves a few words for the next part to go on from.
    const came = upToSame(gone, find, replace) || pieceOf(replace) || gone.slice(0, 20).trimEnd()
    const end = endOf(came)
    parts.push({ find: gone, replace: came })
    find = end + find.slice(gone.length)
    replace = replace && end + replace.slice(came.length)
  }
  return [...parts, { find, replace }].filter((part) => part.find !== part.replace)
}

/** The new words up to where they are the old ones again: the next part is then a change of its own. */
function upToSame(gone: string, find: string, replace: string): string {
  const end = endOf(gone)
  const at = gone === find ? -1 : replace.slice(0, MAX_TEXT).indexOf(end)
  return at < 0 ? '' : replace.slice(0, at + end.length)
}

/** The edits as they were before they were parted. */
export function withoutParts<T extends Change & { page: string }>(edits: readonly T[]): T[] {
  const whole: T[] = []
  for (const edit of edits) {
    const last = whole.at(-1)
    const both = last?.page === edit.page && joined(last, edit)
    if (both) whole.splice(-1, 1, { ...last, ...both })
    else whole.push(edit)
  }
  return whole
}

function joined(edit: Change, next: Change): Change | undefined {
  const end = endOf(edit.replace)
  const isRemark = next.find === next.replace
  if (isRemark || edit.find.endsWith(end) || !next.find.startsWith(end)) return undefined
  const both = {
    find: edit.find + next.find.slice(end.length),
    replace: edit.replace.slice(0, edit.replace.length - end.length) + next.replace,
  }
  return isTooLong(both) ? both : undefined
}
