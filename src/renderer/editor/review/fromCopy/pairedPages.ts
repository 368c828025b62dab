// Which page of an edited copy is which page of the copy as it arrived.

import { folderOf } from '../../../../shared/book/folders'
import type { Arrival } from '../../../../shared/exchange/records'
import { lcsPairs } from '../../../../shared/reviews/text/lcs'
import { bareText, phrasesIn, sharingSearch, wordsIn } from '../../../../shared/reviews/text/phrases'
import { cached } from '../../../../shared/values'
import type { ReadPages } from './pageParagraphs'

/** The texts of pages, by file. */
export type Pages = Readonly<Record<string, string>>

export interface PagePairs {
  /** The file that a page of the copy as it arrived has now. Undefined when another page has taken it. */
  fileNow(file: string): string | undefined
  /** The file that a page had when the copy arrived. Undefined for a page that the editor added. */
  fileBefore(file: string): string | undefined
}

/** Pages that share less than this part of their paragraphs are different pages. */
export const SAME_PAGE = 0.5
const LEAST_PHRASES = 30

const phrasesOfLines = (lines: string[]) => phrasesIn(wordsIn(lines.join(' ')))

/** Fewer words may be alike by chance. */
export const areTelling = (lines: string[]) => phrasesOfLines(lines).size >= LEAST_PHRASES

/** To read every page of a long book for its title would take long. */
const openingOf = (text = '') => text.trimStart().split('\n', 1)[0]

function partShared(a: ReadonlySet<string>, b: ReadonlySet<string>, sizeOf = Math.max, least = 1): number {
  return [...a].filter((item) => b.has(item)).length / Math.max(sizeOf(a.size, b.size), least)
}

/**
 * Two short pages may share half their lines, or a refrain, and be two pages all the same. The words are only those of
 * lines that tell the page from others.
 */
export function shareMost(page: readonly string[], other: readonly string[], tells = (_line: string) => true): boolean {
  const linesOf = (lines: readonly string[]) => new Set(lines.map(bareText))
  const wordsOf = (lines: readonly string[]) => new Set(lines.filter(tells).flatMap(wordsIn))
  return partShared(linesOf(page), linesOf(other)) > SAME_PAGE && partShared(wordsOf(page), wordsOf(other)) >= SAME_PAGE
}

/** By what a page of the copy as it arrived is known again among those of the edited one. */
function pageLikeness(read: ReadPages, base: Pages, now: Pages) {
  const bodyOf = (text = '') => read(text).body
  const titleOf = (text = '') => read(text).title
  const sharedBy = (from: string, to: string) => {
    const [a, b] = [bodyOf(base[from]), bodyOf(now[to])]
    return { shared: lcsPairs(a, b).map(([index]) => a[index] ?? ''), most: Math.max(a.length, b.length) }
  }
  function similarity(from: string, to: string): number {
    const { shared, most } = sharedBy(from, to)
    return most === 0 ? 1 : shared.length / most
  }
  const phrasesOfPage = cached((text: string) => phrasesOfLines(bodyOf(text)))
  /** Much of one may have gone elsewhere, or much have been added to it. */
  const sharedPhrases = (from: string, to: string, least = 1) =>
    partShared(phrasesOfPage(base[from] ?? ''), phrasesOfPage(now[to] ?? ''), Math.min, least)
  /** Of several letters that are all called “Letter”, it could be any. */
  const isOnlyOneCalledSo = cached(
    (file: string) => Object.values(base).filter((text) => openingOf(text) === openingOf(base[file])).length === 1,
  )
  const hasItsTitle = (from: string, to: string) =>
    titleOf(base[from]) !== undefined && titleOf(base[from]) === titleOf(now[to]) && isOnlyOneCalledSo(from)
  function likelyRenamed(from: string, to: string): number {
    if (hasItsTitle(from, to)) return SAME_PAGE + similarity(from, to)
    const { shared, most } = sharedBy(from, to)
    // Any letter of the book may begin and end like another.
    const isOnlyHere = (line: string) => !Object.keys(base).some((file) => file !== from && base[file]?.includes(line))
    const isTelling =
      shared.length === most || areTelling(shared) || shareMost(bodyOf(base[from]), bodyOf(now[to]), isOnlyHere)
    return isTelling ? similarity(from, to) : 0
  }
  /** It may have only its title left, with the rest on other pages. */
  function hasOnlyOldWords(file: string): boolean {
    const was = new Set(read(base[file] ?? '').paragraphs.map(({ text }) => text))
    const { paragraphs } = read(now[file] ?? '')
    return paragraphs.length > 0 && paragraphs.every(({ text }) => was.has(text))
  }
  const isKept = cached(
    (file: string) =>
      Object.hasOwn(base, file) &&
      Object.hasOwn(now, file) &&
      (hasOnlyOldWords(file) || similarity(file, file) >= SAME_PAGE || sharedPhrases(file, file) >= SAME_PAGE),
  )
  return { sharedPhrases, hasItsTitle, likelyRenamed, isKept }
}

/**
 * Finds the pages whose file is another now. A page that moved to another folder is not paired. With `arrived`, only one
 * that another program has renamed is told by its words.
 */
export function pairPages(read: ReadPages, base: Pages, now: Pages, arrived?: Arrival['pages']): PagePairs {
  const { sharedPhrases, hasItsTitle, likelyRenamed, isKept } = pageLikeness(read, base, now)
  const [renamedTo, renamedFrom] = [new Map<string, string>(), new Map<string, string>()]
  function pair(from: string, to: string): void {
    renamedTo.set(from, to)
    renamedFrom.set(to, from)
  }
  const missing = new Set<string>()
  for (const [to, from] of Object.entries(arrived ?? {}))
    if (!Object.hasOwn(now, to)) missing.add(from)
    else if (to !== from && folderOf(from) === folderOf(to)) pair(from, to)
  const mayBeRenamed = (from: string, to: string) => !arrived || (missing.has(from) && !Object.hasOwn(arrived, to))
  function pairBest(candidates: { from: string; to: string }[], scoreOf: (from: string, to: string) => number): void {
    const scored = candidates
      .filter(({ from, to }) => !renamedTo.has(from) && !renamedFrom.has(to))
      .filter(({ from, to }) => folderOf(from) === folderOf(to) && mayBeRenamed(from, to))
      .map(({ from, to }) => ({ from, to, score: scoreOf(from, to) }))
    for (const { from, to, score } of scored.sort((a, b) => b.score - a.score)) {
      if (score < SAME_PAGE || renamedTo.has(from) || renamedFrom.has(to)) continue
      pair(from, to)
    }
  }

  const sharing = pagesSharingParagraphs(read, base, now).filter(({ from, to }) => !isKept(from) && !isKept(to))
  const come = Object.keys(now).filter((file) => !Object.hasOwn(base, file))
  const replaced = Object.keys(base)
    .filter((file) => !Object.hasOwn(now, file))
    .flatMap((from) => come.map((to) => ({ from, to })))
  pairBest([...sharing, ...replaced.filter(({ from, to }) => hasItsTitle(from, to))], likelyRenamed)
  // A copy editor who corrects a title, and so renames its page, may well have touched most of its paragraphs too.
  pairBest(replaced, (from, to) => sharedPhrases(from, to, LEAST_PHRASES))
  return {
    fileNow: (file) => renamedTo.get(file) ?? (renamedFrom.has(file) ? undefined : file),
    fileBefore: (file) =>
      renamedFrom.get(file) ?? (Object.hasOwn(base, file) && !renamedTo.has(file) ? file : undefined),
  }
}

/** The pairs worth comparing: the changed file `to` has enough of the paragraphs that the changed file `from` had. */
function pagesSharingParagraphs(read: ReadPages, base: Pages, now: Pages) {
  const changed = (pages: Pages) => Object.keys(pages).filter((file) => base[file] !== now[file])
  const newFiles = changed(now)
  // Empty pages are alike.
  const linesOf = (text = '') => (read(text).body.length > 0 ? read(text).body : [''])
  const sharing = sharingSearch(newFiles, (file) => new Set(linesOf(now[file])))
  return changed(base).flatMap((from) => {
    const lines = linesOf(base[from])
    const shared = sharing(lines)
    return newFiles
      .filter((to) => to !== from && (shared.get(to) ?? 0) >= lines.length * SAME_PAGE)
      .map((to) => ({ from, to }))
  })
}
