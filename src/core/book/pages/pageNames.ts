import { isAiGuide, isMd } from '../../../shared/book/names'
import { nameGiver, namesIn } from '../../files/freeName'

/** Books of the earlier app often write their pages' names with underscores; a new name then does too. */
function usesUnderscores(entries: string[]): boolean {
  const pages = entries.filter(isMd)
  return pages.some((name) => name.includes('_')) && !pages.some((name) => name.includes(' '))
}

/** Returns a function that hands out free file names for pages in a folder with these entries, none twice. */
export function pageNameGiver(entries: string[], classic = false): (stem: string) => string {
  const give = nameGiver(entries)
  const underscores = classic && usesUnderscores(entries)
  return (wanted) => {
    const stem = underscores ? wanted.replace(/\s+/g, '_') : wanted
    const name = give(stem, '.md')
    // Asked again, `give` adds a number.
    return isAiGuide(name) ? give(stem, '.md') : name
  }
}

/** A free file name in the folder for a page of this name. `except` is the page's own, which it may keep. */
export async function uniqueName(path: string, stem: string, except?: string, classic = false): Promise<string> {
  if (except === `${stem}.md`) return except
  const others = (await namesIn(path)).filter((name) => name !== except)
  return pageNameGiver(others, classic)(stem)
}
