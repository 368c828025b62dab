// What a copy changes in the author's book. That as the editor had it, as he has it and as she has it now become one text, and
// where this differs from hers, she has something to decide.

import { pageNameOf, samePageName } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { plainLine, saidWhole } from '../../shared/reviews/byHand'
import { idsOfMoving } from '../../shared/reviews/conversation'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { mergedBook } from '../../shared/reviews/merge/mergedBook'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { areSame, linesOf } from '../../shared/reviews/text/lines'
import { cached, groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import type { ArrivedReview } from './earlierReturns'
import type { CopyPage } from './editorsCopy'
import { knownIn, withBorders } from './holders'
import { withMovesApart } from './movesApart'
import { newPageWriter } from './newPages/newPageText'
import { made, paragraphsIn, paragraphsOf, withQuotes } from './pageParagraphs'
import { chapterTexts, withFiles } from './reviewedFiles'
import { withoutTitle } from './reviewPages'
import { withMoves } from './tiedMoves'
import { undecidedChanges } from './undecided'

export interface MergedChanges {
  /** Of the book's pages, with their files. What could not be made is `gone`. */
  changes: SuggestedEdit[]
  /** The paragraphs of the pages that come into the book, as both have written them. */
  newPages: ReadonlyMap<ReviewPage, readonly string[]>
  /** What the author must do by hand. */
  notPlaceable: string[]
}

/** The changes that wait for her, as those of another review. */
function stillOpen(open: readonly SuggestedEdit[]): SuggestedEdit[] {
  const ids = new Map(open.map(({ id }) => [id, crypto.randomUUID()]))
  return open.map((edit) => {
    const movesTo = edit.movesTo?.flatMap((id) => ids.get(id) ?? [])
    return { ...edit, id: ids.get(edit.id) ?? '', movesTo: movesTo?.length ? movesTo : undefined }
  })
}

/** Those of the copy, and those that only the author has. */
function pagesOfBook(copy: readonly CopyPage[], files: readonly string[]): CopyPage[] {
  const inCopy = new Set(copy.map(({ file }) => file))
  // Two that were sent may be one now.
  const isFirst = ({ file }: CopyPage, index: number) => copy.findIndex((page) => page.file === file) === index
  return [
    ...copy.map((page, index) => (isFirst(page, index) ? page : { ...page, file: '' })),
    ...files.flatMap((file) =>
      inCopy.has(file) ? [] : { name: pageNameOf(file), sentAs: '', file, was: [], now: [] },
    ),
  ]
}

/**
 * Her pages as they will be if she accepts these changes, with what she has written there since, and wherever she has put it: a page
 * without changes is compared with the editor's copy.
 */
function withOpenMade(
  open: readonly SuggestedEdit[],
  pages: readonly CopyPage[],
  hers: string[][],
  listed: ReadonlySet<string>,
): string[][] {
  if (open.length === 0) return hers
  // What moves brings its first words, and the merge adds hers. The rest is known in the words that she has by now.
  const moving = idsOfMoving(open)
  const edits = groupBy(
    open.map((edit) => ({ ...edit, ...(moving.has(edit.id) ? {} : edit.rebased), rebased: undefined })),
    ({ file }) => file,
  )
  const editsOn = pages.map(({ file }) => edits.get(file) ?? [])
  const was = pages.map((page, index) => {
    const ofPage = editsOn[index] ?? []
    return ofPage.length > 0 ? withQuotes(hers[index] ?? [], ofPage) : page.was
  })
  const his = was.map((lines, index) => made(lines, editsOn[index] ?? []))
  return mergedBook({ was, his, hers }, { listed }).pages
}

/**
 * `texts` has the author's pages by file, and `leaving` are cuts of what another editor has put on new pages: there it is changed,
 * and not where it still stands too. New pages come into the book only if the editor may add some.
 */
export function mergedChanges(
  project: ProjectRecord,
  texts: ReadonlyMap<string, string>,
  { edits: received, copy, sent, asSent, open, sender }: ArrivedReview,
  leaving: readonly SuggestedEdit[],
  mayAdd: boolean,
): MergedChanges {
  // He has changed nothing since he returned it last.
  const isNews = ({ was, now, edits = [] }: CopyPage) => edits.length > 0 || !areSame(was, now)
  if (!copy.some(isNews)) return { changes: stillOpen(open), newPages: new Map(), notPlaceable: [] }
  const pages = pagesOfBook(copy, [...texts.keys()])
  const leavingOn = groupBy(leaving, ({ file }) => file)
  const blocks = pages.map(({ file }) => pageBlocks(texts.get(file) ?? '', project.format))
  const hers = pages.map(({ file }, index) => made(paragraphsIn(blocks[index] ?? []), leavingOn.get(file) ?? []))
  const changed = [...asSent].flatMap(([file, text]) =>
    texts.get(file) === text ? [] : pageBlocks(text, project.format),
  )
  const known = knownIn(blocks.flat(), changed, [...open, ...received, ...copy.flatMap(({ edits = [] }) => edits)])
  const listed = new Set(known.holders.keys())
  const merged = mergedBook(
    {
      was: pages.map(({ was }) => was),
      his: pages.map(({ now }) => now),
      hers: withOpenMade(open, pages, hers, listed),
    },
    { sent, listed },
  )
  const both = merged.pages
  // What she has not decided yet is made in one text, and moves from hers.
  const { moved, before } = open.length > 0 ? mergedBook({ was: hers, his: both, hers }) : merged
  const notPlaceable: string[] = []
  const changes = pages.flatMap(({ name, file, was, now, edits, left }, index): SuggestedEdit[] => {
    const [own = [], merged = []] = [hers[index], both[index]]
    if (!file) return []
    const apart = (edits: readonly SuggestedEdit[]) => withMovesApart(edits, index, moved, own)
    // A page that she has left as it was gets the very changes that he has made.
    if (edits && areSame(own, was) && areSame(merged, now)) {
      const isWhole = ({ find }: SuggestedEdit) => linesOf(find).every((line) => own.includes(line)) || undefined
      return apart(edits.map((edit) => ({ ...edit, file, isWhole: isWhole(edit) })))
    }
    // They quote what stands there more than once, and she is told.
    const notMade = edits?.flatMap((edit) => (left?.has(edit.id) ? { ...edit, file } : [])) ?? []
    if (areSame(own, merged)) return notMade
    const page = pageEditsFromCopy(name, withBorders(known, own), withBorders(known, merged, before[index]), sender)
    notPlaceable.push(...page.notPlaceable)
    return [...apart(page.edits.map((edit) => ({ ...edit, id: crypto.randomUUID(), file, isWhole: true }))), ...notMade]
  })

  const newPages = new Map<ReviewPage, readonly string[]>()
  for (const [index, { name, file, comes }] of pages.entries()) {
    if (file) continue
    const lines = both[index] ?? []
    if (comes) newPages.set(comes, lines)
    else
      for (const line of lines)
        notPlaceable.push(
          ...saidWhole(`On “${name}”, which your book does not have now, there would be`, plainLine(line)),
        )
  }
  const refused = merged.told.map(({ page, was, his, hers }): SuggestedEdit => {
    const { name = '', file = '' } = pages[page] ?? {}
    return { id: crypto.randomUUID(), page: name, file, find: hers || was, replace: his, reason: '', outcome: 'gone' }
  })
  return {
    changes: [...withMoves(changes, moved, { pages, open, mayAdd }), ...refused],
    newPages,
    notPlaceable,
  }
}

/** The review with its changes in the author's words, and the pages that come into the book. */
export async function changesInBook(project: ProjectRecord, review: ArrivedReview, mayAdd: boolean) {
  const { copy } = review
  const texts = await chapterTexts(project)
  for (const { file } of copy)
    if (file && !texts.has(file)) texts.set(file, await readPageText(project.folder, file).catch(() => ''))
  const isPage = cached((page: string) => copy.some(({ name }) => samePageName(name, page)))
  const isInCopy = (edit: SuggestedEdit) => isChange(edit) && isPage(edit.page)
  const undecided = (await undecidedChanges(project.folder)).filter(({ standsOn }) => standsOn)
  const leaving = undecided.filter(({ id }) => !review.open.some((edit) => edit.id === id))
  const merged = mergedChanges(project, texts, review, leaving, mayAdd)
  const others = await withFiles(project, { ...review, edits: review.edits.filter((edit) => !isInCopy(edit)) })
  let write: ReturnType<typeof newPageWriter> | undefined
  const { notPlaceable } = merged
  /** The pages that do not come, by name, each with the one before it. */
  const leftOut = new Map<string | null, string | null>()
  const newPages = (mayAdd && review.pages ? review.pages : []).flatMap((page): ReviewPage | [] => {
    const lines = merged.newPages.get(page)
    if (!lines) return page.section === 'notes' || copy.some(({ comes }) => comes === page) ? page : []
    const after = leftOut.has(page.after) ? (leftOut.get(page.after) ?? null) : page.after
    const his = paragraphsOf(page.text, project)
    const isTitle = (line: string) => line === his[0] && withoutTitle(page.text) !== page.text
    if (lines.every(isTitle) && !areSame(lines, his)) {
      const said = `The page “${page.name}”, which ${review.sender} added, was not: you have deleted all that stood there, or have it elsewhere.`
      notPlaceable.push(said)
      leftOut.set(page.name, after)
      return []
    }
    write ??= newPageWriter(project, [...review.asSent.values()], [...texts.values()])
    return { ...page, after, text: write(page.text, lines) }
  })
  return {
    newPages,
    review: {
      ...review,
      copy: copy.map((page) => (page.comes && leftOut.has(page.name) ? { ...page, comes: undefined } : page)),
      edits: [...merged.changes, ...others],
      notPlaceable: [...review.notPlaceable, ...notPlaceable],
    },
  }
}
