// The editor's arrangement of the chapters: their order, which of them take a number, and how they are numbered.

import { numberingSaid } from '../book/numbering/autoNumbers'
import { bookPage, type ProjectRecord } from '../book/project'
import type { Numbering } from '../bookStyle/chapterNumbers'
import { compact } from '../values'
import type { StructureProposal } from './conversation'
import type { ReviewStructure } from './review'

const numberSaid = (name: string, numbered: boolean) => `“${name}” takes ${numbered ? 'a' : 'no'} number`

/** What the editor did, whatever the book is like now. */
export function structureSaid({ order, moved, numbered = [], numbering }: ReviewStructure = {}): string[] {
  const moves = moved?.map((sentence) => `Moved: ${sentence}`) ?? ['The chapters are in another order']
  return [
    ...(order ? moves : []),
    ...numbered.map(({ name, numbered }) => numberSaid(name, numbered)),
    ...(numbering ? [numberingSaid(numbering)] : []),
  ]
}

/** How numbers are worded makes no difference while there are none. */
export function numberingDiffers(a: Numbering, b: Numbering): boolean {
  if (a.chapterNumbers !== b.chapterNumbers) return true
  return (
    a.chapterNumbers !== 'none' &&
    (a.chapterNumberWords !== b.chapterNumberWords || a.chapterNumberLabel !== b.chapterNumberLabel)
  )
}

/** `filesOf` returns the files that a name of the review may mean. Null when the book is arranged so already. */
export function structureProposal(
  project: ProjectRecord,
  structure: ReviewStructure | undefined,
  filesOf: (name: string) => string[],
): StructureProposal | null {
  if (!structure) return null
  const now = project.chapters.map(({ file }) => file)
  const pagesOf = (name: string) => filesOf(name).flatMap((file) => bookPage(project, file) ?? [])

  // Pages of one name, in different part folders, are paired one for one.
  const order: string[] = []
  for (const name of structure.order ?? []) {
    const page = pagesOf(name).find(({ file }) => !order.includes(file))
    if (page) order.push(page.file)
  }
  // A page that the editor never had stays behind its neighbour.
  for (const [place, file] of now.entries())
    if (!order.includes(file)) order.splice(order.indexOf(now[place - 1] ?? '') + 1, 0, file)
  const moved = order.some((file, place) => file !== now[place])

  const switched: { file: string; name: string; numbered: boolean }[] = []
  for (const { name, numbered } of structure.numbered ?? []) {
    const page = pagesOf(name).find(
      (page) =>
        page.kind === 'chapter' && !page.unnumbered !== numbered && !switched.some(({ file }) => file === page.file),
    )
    if (page) switched.push({ file: page.file, name: page.name, numbered })
  }

  const numbering =
    structure.numbering && numberingDiffers(structure.numbering, project.style) ? structure.numbering : undefined
  const said = structureSaid({ ...(moved && { order, moved: structure.moved }), numbered: switched, numbering })
  if (said.length === 0) return null
  return compact({
    said,
    order: moved ? order : undefined,
    numbered: switched.length > 0 ? switched.map(({ file, numbered }) => ({ file, numbered })) : undefined,
    numbering,
  })
}
