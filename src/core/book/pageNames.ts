import { AI_GUIDE_FILES, isPageName } from '../../shared/book/names'
import { freeName, namesIn } from '../files/freeName'

/** Books of the earlier app often write their pages' names with underscores; a new name then does too. */
function inHouseStyle(stem: string, entries: string[]): string {
  const pages = entries.filter(isPageName)
  const usesUnderscores = pages.some((name) => name.includes('_')) && !pages.some((name) => name.includes(' '))
  return usesUnderscores ? stem.replace(/\s+/g, '_') : stem
}

/** `leaving` are entries whose names count as free, since their pages give them up. */
export function freePageName(entries: string[], stem: string, leaving: string[], classic: boolean): string {
  const staying = entries.filter((name) => !leaving.includes(name))
  return freeName([...staying, ...AI_GUIDE_FILES], classic ? inHouseStyle(stem, staying) : stem, '.md')
}

/** A free file name in the folder for a page of this name. `except` is the page's own, which it may keep. */
export async function uniqueName(path: string, stem: string, except?: string, classic = false): Promise<string> {
  if (except === `${stem}.md`) return except
  return freePageName(await namesIn(path), stem, except ? [except] : [], classic)
}
