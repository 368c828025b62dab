// Which page of an edited copy is which page of the copy as it arrived.

import { folderOf } from '../../../../shared/book/folders'
import type { Arrival } from '../../../../shared/exchange/records'
import { samePages } from '../../../../shared/reviews/merge/samePages'
import { bareText } from '../../../../shared/reviews/text/phrases'
import { groupBy, uniqueBy } from '../../../../shared/values'
import type { ReadPages } from './pageParagraphs'

/** The texts of pages, by file. */
export type Pages = Readonly<Record<string, string>>

export interface PagePairs {
  /** The file that a page of the copy as it arrived has now. Undefined when another page has taken it. */
  fileNow(file: string): string | undefined
  /** The file that a page had when the copy arrived. Undefined for a page that the editor added. */
  fileBefore(file: string): string | undefined
}

/** To read every page of a long book for its title would take long. */
const openingOf = (text = '') => text.trimStart().split('\n', 1)[0]

/**
 * Finds the pages whose file is another now. A page that moved to another folder is not paired. With `arrived`, only one
 * that another program has renamed is told by its words.
 */
export function pairPages(read: ReadPages, base: Pages, now: Pages, arrived?: Arrival['pages']): PagePairs {
  const [fileNow, fileBefore] = [new Map<string, string>(), new Map<string, string>()]
  function pair(from: string, to: string): void {
    fileNow.set(from, to)
    fileBefore.set(to, from)
  }
  const openings = groupBy(Object.values(base), openingOf)
  // Of several letters that begin alike, it could be any.
  const isKept = (file: string) =>
    base[file] === now[file] ||
    (openingOf(base[file]) === openingOf(now[file]) && openings.get(openingOf(base[file]))?.length === 1)
  const files = Object.keys(base)
  const gone: string[] = []
  for (const [to, from] of arrived ? Object.entries(arrived) : files.map((file) => [file, file] as const))
    if (!Object.hasOwn(now, to) || !(arrived || isKept(to))) gone.push(from)
    else if (folderOf(from) === folderOf(to)) pair(from, to)
  const come = Object.keys(now).filter((file) => !fileBefore.has(file) && !(arrived && Object.hasOwn(arrived, file)))
  const itself = files.flatMap((file) => (Object.hasOwn(now, file) ? { from: file, to: file } : []))
  for (const { from, to } of [...pagesAlike(read, base, now, gone, come), ...itself])
    if (!fileNow.has(from) && !fileBefore.has(to)) pair(from, to)
  return { fileNow: (file) => fileNow.get(file), fileBefore: (file) => fileBefore.get(file) }
}

/** The files of pages that read alike, in pairs. A page that still has its own file comes first. */
function pagesAlike(read: ReadPages, base: Pages, now: Pages, gone: string[], come: string[]) {
  if (gone.length === 0 || come.length === 0) return []
  // Any letter may begin and end like another.
  const isTelling = (line: string) => Object.values(base).filter((text) => text.includes(line)).length < 2
  const linesOf = (text = '') => uniqueBy(read(text).body, bareText).filter(isTelling)
  const pairs = samePages(
    gone.map((file) => linesOf(base[file])),
    come.map((file) => linesOf(now[file])),
  )
  return pairs
    .map(([was, is]) => ({ from: gone[was] ?? '', to: come[is] ?? '' }))
    .filter(({ from, to }) => folderOf(from) === folderOf(to))
    .sort((a, b) => Number(b.from === b.to) - Number(a.from === a.to))
}
