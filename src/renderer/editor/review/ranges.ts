// Places on a page, and where they are after a change of its text.

import type { Transaction } from '@tiptap/pm/state'

export interface Range {
  from: number
  to: number
}

/** With the ranges `beside` it, if it has some. */
export function shifted<T extends Range & { beside?: readonly Range[] }>(range: T, by: number): T {
  const now = { ...range, from: range.from + by, to: range.to + by }
  return range.beside ? { ...now, beside: range.beside.map((one) => shifted(one, by)) } : now
}

/** Where it is after the change, with what the change has put at its ends. */
export function widened({ mapping }: Pick<Transaction, 'mapping'>, { from, to }: Range): Range {
  return { from: mapping.map(from, -1), to: mapping.map(to, 1) }
}

/**
 * Where it is after the change, without what the change has put at its ends. When nothing of it is left, it ends before
 * what has taken its place, and starts behind.
 */
export function inside({ mapping }: Pick<Transaction, 'mapping'>, range: Range): Range {
  let { from, to } = range
  for (const map of mapping.maps) {
    let now = { from: map.map(from, 1), to: map.map(to, -1) }
    map.forEach((oldStart, oldEnd, start, end) => {
      if (oldStart === from && oldEnd === to) now = { from: end, to: start }
    })
    ;({ from, to } = now)
  }
  return { from, to }
}

/** Where the change has put something in. */
export function insertedRanges({ mapping }: Pick<Transaction, 'mapping'>): Range[] {
  const ranges: Range[] = []
  for (const [index, map] of mapping.maps.entries())
    map.forEach((_from, _to, start, end) => {
      const later = mapping.slice(index + 1)
      const [from, to] = [later.map(start, 1), later.map(end, -1)]
      if (from < to) ranges.push({ from, to })
    })
  return ranges
}
