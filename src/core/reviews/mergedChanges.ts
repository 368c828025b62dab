// What a copy changes in the author's book. That as the editor had it, as he has it and as she has it now become one text, and
// where this differs from hers, she has something to decide.

import { pageNameOf } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { mergedBook, type Told } from '../../shared/reviews/merge/mergedBook'
import { withMoves } from '../../shared/reviews/moves/bookMoves'
import { partPageMoves } from '../../shared/reviews/moves/pageMoves'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { linesTaken, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { hasMostOf } from '../../shared/reviews/text/phrases'
import { cached, groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import { textsAsSent } from '../exchange/sendings'
import type { ArrivedReview } from './earlierReturns'
import { type CopyPage, made, paragraphsOf } from './editorsCopy'
import { newPageWriter } from './newPages/newPageText'
import { chapterTexts, samePageName, withFiles } from './reviewedFiles'

export interface MergedChanges {
  /** Of the book's pages, with their files. What could not be made is `gone`. */
  changes: SuggestedEdit[]
  /** The paragraphs of the pages that come into the book, as both have written them. */
  newPages: ReadonlyMap<ReviewPage, readonly string[]>
  /** What the author must do by hand. */
  notPlaceable: string[]
}

const areSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((line, index) => line === other[index])

const asPage = (lines: readonly string[]) => lines.map((text) => ({ text }))

/**
 * `texts` has the author's pages by file, and `open` are the changes of the last return that she has not decided: they come
 * again. New pages come into the book only if the editor may add some.
 */
export function mergedChanges(
  project: ProjectRecord,
  texts: ReadonlyMap<string, string>,
  copy: readonly CopyPage[],
  { open, mayAdd }: { open: SuggestedEdit[]; mayAdd: boolean },
): MergedChanges {
  const inCopy = new Set(copy.map(({ file }) => file))
  const others = [...texts.keys()].filter((file) => !inCopy.has(file))
  const pages = [
    ...copy,
    ...others.map((file): CopyPage => ({ name: pageNameOf(file), sentAs: '', file, was: [], now: [] })),
  ]
  const openOn = groupBy(open, ({ file }) => file)
  const hers = pages.map(({ file }) => paragraphsOf(texts.get(file) ?? '', project))
  const { pages: both, told } = mergedBook({
    was: pages.map(({ was }) => was),
    now: pages.map(({ now }) => now),
    other: hers.map((lines, index) => made(lines, openOn.get(pages[index]?.file) ?? [])),
  })

  const notPlaceable: string[] = []
  const changes = pages.flatMap(({ name, file, was, now, edits }, index): SuggestedEdit[] => {
    const [own = [], merged = []] = [hers[index], both[index]]
    // A page that she has left as it was gets the very changes that he has made.
    if (edits && (!file || (areSame(own, was) && areSame(merged, now)))) return edits.map((edit) => ({ ...edit, file }))
    if (!file) return []
    if (areSame(own, merged)) return []
    const page = pageEditsFromCopy(name, asPage(own), asPage(merged))
    notPlaceable.push(...page.notPlaceable)
    return page.edits.map((edit) => ({ ...edit, id: crypto.randomUUID(), file }))
  })

  const without = pages.flatMap(({ name, file, comes }, index) =>
    file ? [] : { name, comes, lines: both[index] ?? [] },
  )
  const coming = new Map(without.flatMap(({ comes, lines }) => (comes ? [[comes, lines] as const] : [])))
  const asTold = [...coming].map(([page, lines]) => ({ ...page, text: lines.join(PARAGRAPH_BREAK) }))
  const places = without.map(({ name, comes, lines }) => ({ name, comes, has: hasMostOf(lines.join('\n')) }))
  /** What goes to a new page is taken from its own by a change. Where no page gets it, it stays. */
  function withNewPlace(edit: SuggestedEdit): SuggestedEdit {
    const taken = linesTaken(edit).join('\n')
    const place = !edit.movesTo && taken ? places.find(({ has }) => has(taken)) : undefined
    if (!place) return edit
    return { ...edit, standsOn: place.name, outcome: place.comes && mayAdd ? edit.outcome : 'gone' }
  }
  const pageOf = (words: string) =>
    pages.find((page, index) =>
      [page.was, page.now, hers[index] ?? []].some((lines) => lines.join('\n').includes(words)),
    )
  const refused = told.map(({ was, his, hers }: Told): SuggestedEdit => {
    const { name = '', file = '' } = pageOf(hers || was || his) ?? {}
    return { id: crypto.randomUUID(), page: name, file, find: hers || was, replace: his, reason: '', outcome: 'gone' }
  })
  return {
    changes: [...withMoves(partPageMoves(changes, texts, asTold), texts).map(withNewPlace), ...refused],
    newPages: coming,
    notPlaceable,
  }
}

/** The review with its changes in the author's words, and the pages that come into the book. */
export async function changesInBook(project: ProjectRecord, review: ArrivedReview, mayAdd: boolean) {
  const { copy, open } = review
  const texts = await chapterTexts(project)
  for (const { file } of copy)
    if (file && !texts.has(file)) texts.set(file, await readPageText(project.folder, file).catch(() => ''))
  const isPage = cached((page: string) => copy.some(({ name }) => samePageName(name, page)))
  const isInCopy = (edit: SuggestedEdit) => isChange(edit) && isPage(edit.page)
  const merged = mergedChanges(project, texts, copy, { open, mayAdd })
  const others = await withFiles(project, { ...review, edits: review.edits.filter((edit) => !isInCopy(edit)) })
  const sent = await textsAsSent(project.folder, review.handoffId).catch(() => new Map<string, string>())
  let write: ReturnType<typeof newPageWriter> | undefined
  const newPages = (mayAdd && review.pages ? review.pages : []).flatMap((page): ReviewPage | [] => {
    const lines = merged.newPages.get(page)
    if (!lines) return page.section === 'notes' || copy.some(({ comes }) => comes === page) ? page : []
    write ??= newPageWriter(project, [...sent.values()], [...texts.values()])
    return { ...page, text: write(page.text, lines) }
  })
  return {
    newPages,
    review: {
      ...review,
      edits: [...merged.changes, ...others],
      notPlaceable: [...review.notPlaceable, ...merged.notPlaceable],
    },
  }
}
