// Which page of a book is which page of another version of it, whatever it is called there and whoever has corrected it.

import { groupBy, groupsOf } from '../../values'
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
