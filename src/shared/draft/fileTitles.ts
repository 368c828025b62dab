// What the files of one folder are called on their pages, where their texts have no titles.

import { spacedName } from '../book/names'
import { withoutOrderNumber } from '../book/text/renamedHeading'
import { headingForm } from './titles'

/** Undefined for names that only count the files, such as "draft scene 1" and "draft scene 2". */
export function titlesByName(names: readonly string[]): (string | undefined)[] {
  const bare = names.map(withoutOrderNumber)
  // "01 Bread", but not "01 January" and "02 January"
  const areOrdered = names.some((name) => name.startsWith('0')) && new Set(bare).size === new Set(names).size
  const uncounted = names.map((name) => name.replace(/(?<=\p{L}[ _]?)\d+$/u, ''))
  return names.map((name, at) => {
    const title = (areOrdered && bare[at]) || spacedName(name)
    const isCount =
      uncounted[at] !== name && uncounted.indexOf(uncounted[at] ?? '') !== uncounted.lastIndexOf(uncounted[at] ?? '')
    return isCount && !headingForm(title) ? undefined : title
  })
}
