// How an editor rearranged and renumbered the chapters of a copy.

import type { PageEntry } from '../../book/pages/pages'
import type { Numbering } from '../../bookStyle/chapterNumbers'
import type { Arrival } from '../../exchange/records'
import { numberingDiffers } from '../arrangement'
import { cleanNumbering, type ReviewStructure } from '../review'
import { lcsPairs } from '../text/lcs'

export interface StructureInput {
  arrived: Arrival
  /** Of the book's style now. */
  numbering: Numbering
}

/** `fileNow` gives the file that an arrived page has now, if any. */
export function structureChangesFromCopy(
  chapters: readonly PageEntry[],
  { arrived, numbering }: StructureInput,
  fileNow: (file: string) => string | undefined,
): ReviewStructure | undefined {
  // One that another program has renamed stands last, and has lost its marks, by nobody's wish. Left out of the order, it
  // keeps its place in the author's book.
  const pages = chapters.filter(({ file, unplaced }) => !unplaced || arrived.order.includes(file))
  const kept = arrived.order.flatMap((file) => {
    const page = pages.find((entry) => entry.file === fileNow(file))
    return page ? { page, wasNumbered: !arrived.unnumbered.includes(file) } : []
  })
  const before = kept.map(({ page }) => page)
  const after = pages.filter((page) => before.includes(page))
  const structure: ReviewStructure = {}

  const stayed = new Set(lcsPairs(before, after).map(([index]) => before[index]))
  const moved = after.filter((page) => !stayed.has(page))
  if (moved.length > 0) {
    structure.order = pages.map(({ name }) => name)
    structure.moved = moved.map((page) => {
      const previous = pages[pages.indexOf(page) - 1]
      return previous ? `“${page.name}”, now after “${previous.name}”` : `“${page.name}”, now first`
    })
  }

  const numbered = kept.flatMap(({ page: { kind, name, unnumbered }, wasNumbered }) =>
    kind === 'chapter' && wasNumbered !== !unnumbered ? { name, numbered: !unnumbered } : [],
  )
  if (numbered.length > 0) structure.numbered = numbered

  if (numberingDiffers(numbering, arrived.numbering)) structure.numbering = cleanNumbering(numbering)

  return Object.keys(structure).length > 0 ? structure : undefined
}
