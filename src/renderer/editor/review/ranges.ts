// Places on a page, and where they are after a change of its text.

import type { Transaction } from '@tiptap/pm/state'

export interface Range {
  from: number
  to: number
}

export function shifted<T extends Range>(range: T, by: number): T {
  return { ...range, from: range.from + by, to: range.to + by }
}

/** Where it is after the change, with what the change has put at its ends. */
export function widened({ mapping }: Pick<Transaction, 'mapping'>, { from, to }: Range): Range {
  return { from: mapping.map(from, -1), to: mapping.map(to, 1) }
}

/** The places that it has changed, in order. To replace a word everywhere leaves what stands between. */
export function changedRanges({ mapping }: Pick<Transaction, 'mapping'>): Range[] {
  const ranges: Range[] = []
  for (const [index, map] of mapping.maps.entries())
    map.forEach((_from, _to, start, end) => {
      const later = mapping.slice(index + 1)
      const [from, to] = [later.map(start, 1), later.map(end, -1)]
      if (from <= to) ranges.push({ from, to })
    })
  return ranges.sort((a, b) => a.from - b.from)
}

/** Where the change has put something in. */
export const insertedRanges = (tr: Pick<Transaction, 'mapping'>) => changedRanges(tr).filter(isFilled)
export const isFilled = ({ from, to }: Range) => from < to
