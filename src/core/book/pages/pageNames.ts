import { AI_GUIDE_FILES, isMd } from '../../../shared/book/names'
import { freeName, namesIn } from '../../files/freeName'

/** Books of the earlier app often write their pages' names with underscores; a new name then does too. */
function likeOtherPages(stem: string, entries: string[]): string {
  const pages = entries.filter(isMd)
  const usesUnderscores = pages.some((name) => name.includes('_')) && !pages.some((name) => name.includes(' '))
  return usesUnderscores ? stem.replace(/\s+/g, '_') : stem
}

export function freePageName(entries: string[], stem: string, classic = false): string {
  return freeName([...entries, ...AI_GUIDE_FILES], classic ? likeOtherPages(stem, entries) : stem, '.md')
}

/** A free file name in the folder for a page of this name. `except` is the page's own, which it may keep. */
export async function uniqueName(path: string, stem: string, except?: string, classic = false): Promise<string> {
  if (except === `${stem}.md`) return except
  const others = (await namesIn(path)).filter((name) => name !== except)
  return freePageName(others, stem, classic)
}
