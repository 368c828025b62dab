// Which page of a book is which page of another version of it, whatever it is called there and whoever has corrected it.

import { nameKey } from '../../book/names'
import { groupBy, groupsOf } from '../../values'
import { linesOf } from '../text/lines'
import { sameSentences, sentencesOf } from './passages'

/** As paragraphs. */
type Pages = readonly (readonly string[])[]

/** In pairs of their indexes. Most sentences of the first stand on the second, and those that share the most come first. */
export function samePages(was: Pages, now: Pages): [number, number][] {
  // Those with the same index would be taken for the same page.
  const before = sentencesOf([...was, ...now.map(() => [])])
  const after = sentencesOf([...was.map(() => []), ...now])
  // Shorter ones may stand on any page.
  const sizes = groupBy(
    before.filter(({ isPhrase }) => isPhrase),
    ({ page }) => page,
  )
  const same = sameSentences(before, after).filter(([one]) => one.isPhrase)
  return groupsOf(same, ([one, same]) => `${one.page} ${same.page}`)
    .filter(({ length, 0: [one] }) => length * 2 > (sizes.get(one.page)?.length ?? 0))
    .sort((a, b) => b.length - a.length)
    .map(({ 0: [one, same] }) => [one.page, same.page - was.length])
}

type PageText = readonly [file: string, text: string]

/** Without its title, which may be another now. */
const bodyOf = ([, text]: PageText) => linesOf(text).filter((line) => !line.startsWith('#'))

/** Those `gone` that are among the `added` under another name: the file now, by the file before. */
export function renamedPages(gone: readonly PageText[], added: readonly PageText[]): Map<string, string> {
  const sameNames = gone.flatMap(([file], index) => {
    const other = added.findIndex(([one]) => nameKey(one) === nameKey(file))
    return other < 0 ? [] : [[index, other] as const]
  })
  const renamed = new Map<string, string>()
  for (const [index, other] of [...sameNames, ...samePages(gone.map(bodyOf), added.map(bodyOf))]) {
    const [from = '', to = ''] = [gone[index]?.[0], added[other]?.[0]]
    if (!renamed.has(from) && ![...renamed.values()].includes(to)) renamed.set(from, to)
  }
  return renamed
}
