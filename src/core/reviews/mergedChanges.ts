// What a copy changes in the author's book. That as the editor had it, as he has it and as she has it now become one text, and
// where this differs from hers, she has something to decide.

import { pageNameOf } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { plainLine, saidWhole } from '../../shared/reviews/byHand'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { type Moved, mergedBook } from '../../shared/reviews/merge/mergedBook'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { likeness, wordSet } from '../../shared/reviews/text/align'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { hasMostOf, wordsIn } from '../../shared/reviews/text/phrases'
import { cached, groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import type { ArrivedReview } from './earlierReturns'
import type { CopyPage } from './editorsCopy'
import { isTitle, withMovesApart } from './movesApart'
import { newPageWriter } from './newPages/newPageText'
import { made, paragraphsIn } from './pageParagraphs'
import { chapterTexts, samePageName, withFiles } from './reviewedFiles'
import { undecidedChanges } from './undecided'

export interface MergedChanges {
  /** Of the book's pages, with their files. What could not be made is `gone`. */
  changes: SuggestedEdit[]
  /** The paragraphs of the pages that come into the book, as both have written them. */
  newPages: ReadonlyMap<ReviewPage, readonly string[]>
  /** What the author must do by hand. */
  notPlaceable: string[]
}

const LEAST_ALIKE = 0.25

const areSame = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((line, index) => line === other[index])

/** Nothing may come into a table's cell from above or below the table. */
function asPage(lines: readonly string[], isCell: (index: number) => boolean) {
  return lines.map((text, index) => {
    const walled = isCell(index) || isCell(index - 1)
    return { text, walled, apart: walled }
  })
}

/**
 * `texts` has the author's pages by file, and `leaving` are cuts of what another editor has put on new pages: there it is changed,
 * and not where it still stands too. New pages come into the book only if the editor may add some.
 */
export function mergedChanges(
  project: ProjectRecord,
  texts: ReadonlyMap<string, string>,
  { copy, sent, open }: ArrivedReview,
  leaving: readonly SuggestedEdit[],
  mayAdd: boolean,
): MergedChanges {
  const inCopy = new Set(copy.map(({ file }) => file))
  const others = [...texts.keys()].filter((file) => !inCopy.has(file))
  // Two that were sent may be one now.
  const known = new Set<string>()
  const isFirst = ({ file }: CopyPage) => !known.has(file) && !!known.add(file)
  const pages = [
    ...copy.map((page) => (isFirst(page) ? page : { ...page, file: '' })),
    ...others.map((file): CopyPage => ({ name: pageNameOf(file), sentAs: '', file, was: [], now: [] })),
  ]
  const [openOn, leavingOn] = [open, leaving].map((edits) => groupBy(edits, ({ file }) => file))
  const blocks = pages.map(({ file }) => pageBlocks(texts.get(file) ?? '', project.format))
  const hers = pages.map(({ file }, index) => made(paragraphsIn(blocks[index] ?? []), leavingOn?.get(file) ?? []))
  const listed = new Set(paragraphsIn(blocks.flat().filter(({ inTable, list }) => inTable || list)))
  const merged = mergedBook(
    {
      was: pages.map(({ was }) => was),
      now: pages.map(({ now }) => now),
      other: hers.map((lines, index) => made(lines, openOn?.get(pages[index]?.file) ?? [])),
    },
    { sent, listed },
  )
  const both = merged.pages
  // What she has not decided yet is made in one text, and moves from hers.
  const { moved: all, places } = open.length > 0 ? mergedBook({ was: hers, now: both, other: hers }) : merged

  // With little of its words left, one is another that has come in its place.
  const moved = all.filter(({ hers, now }) => hers === now || hasMostOf(now)(hers))

  const notPlaceable: string[] = []
  let before = 0
  const changes = pages.flatMap(({ name, file, was, now, edits }, index): SuggestedEdit[] => {
    const [own = [], merged = []] = [hers[index], both[index]]
    const start = before
    before += own.length
    if (!file) return []
    const apart = (edits: readonly SuggestedEdit[]) => withMovesApart(edits, index, moved)
    // A page that she has left as it was gets the very changes that he has made.
    if (edits && areSame(own, was) && areSame(merged, now)) return apart(edits.map((edit) => ({ ...edit, file })))
    if (areSame(own, merged)) return []
    const cells = new Set(paragraphsIn((blocks[index] ?? []).filter(({ inTable }) => inTable)))
    const isCell = (line: number) => cells.has(own[line] ?? '')
    const page = pageEditsFromCopy(
      name,
      asPage(own, isCell),
      asPage(merged, (line) => isCell((places[index]?.[line] ?? -1) - start)),
    )
    notPlaceable.push(...page.notPlaceable)
    return apart(page.edits.map((edit) => ({ ...edit, id: crypto.randomUUID(), file })))
  })

  for (const [index, { name, file, comes }] of pages.entries())
    if (!file && !comes)
      for (const line of both[index] ?? [])
        notPlaceable.push(
          ...saidWhole(`On “${name}”, which your book does not have now, there would be`, plainLine(line)),
        )
  const coming = new Map(
    pages.flatMap(({ file, comes }, index) => (comes && !file ? [[comes, both[index] ?? []]] : [])),
  )
  const refused = merged.told.map(({ page, was, his, hers }): SuggestedEdit => {
    const { name = '', file = '' } = pages[page] ?? {}
    return { id: crypto.randomUUID(), page: name, file, find: hers || was, replace: his, reason: '', outcome: 'gone' }
  })
  const keyOf = ({ file, find, replace }: SuggestedEdit) => JSON.stringify([file, find, replace])
  const placesKnown = new Map(open.map((edit) => [keyOf(edit), edit]))
  function withKnownPlace(edit: SuggestedEdit): SuggestedEdit {
    const { standsOn, standsAs } = placesKnown.get(keyOf(edit)) ?? {}
    return standsOn && !edit.movesTo ? { ...edit, standsOn, standsAs } : edit
  }
  const linesOn = new Map(pages.map(({ file }, index) => [file, hers[index] ?? []]))
  /** The author may join them to one of these before she decides, or delete them and leave another that is like them. */
  function withLookalikes(edit: SuggestedEdit, _: number, all: readonly SuggestedEdit[]): SuggestedEdit {
    if (!edit.movesTo || edit.replace) return edit
    const place = edit.movesTo.join()
    // Those that go to one place may go there as she has joined them.
    const along = new Set(all.flatMap(({ find, movesTo }) => (movesTo?.join() === place ? linesOf(find) : [])))
    const [own, taken] = [linesOn.get(edit.file ?? '') ?? [], linesOf(edit.find)]
    const sets = taken.map(wordSet)
    const isLike = (line: string) => sets.some((words) => likeness(words, wordSet(line)) > LEAST_ALIKE)
    const [first, last] = [own.indexOf(taken[0] ?? ''), own.indexOf(taken.at(-1) ?? '')]
    const stays = (line: string) => !along.has(line)
    const beside = first < 0 ? [] : [own.slice(0, first).findLast(stays), own.slice(last + 1).find(stays)]
    return {
      ...edit,
      lookalikes: own.filter((line) => !taken.includes(line) && (beside.includes(line) || isLike(line))),
    }
  }
  return {
    changes: [...tied(changes, moved, pages, mayAdd).map(withKnownPlace).map(withLookalikes), ...refused],
    newPages: coming,
    notPlaceable,
  }
}

/** The changes that take words to another page, each tied to those that bring them there. */
function tied(
  changes: readonly SuggestedEdit[],
  moved: readonly Moved[],
  pages: readonly CopyPage[],
  mayAdd: boolean,
): SuggestedEdit[] {
  const left = new Set(pages.flatMap((page) => [...(page.left ?? [])]))
  const changesOn = groupBy(
    changes.filter((edit) => !left.has(edit.id) && !isTitle(edit)),
    ({ file }) => file,
  )
  const known = new Map<string, number>()
  const saidIn = cached((text: string) =>
    wordsIn(text)
      .map((word) => ` ${word} `)
      .join(''),
  )
  /** Whatever the signs and capitals, but for a scene break. */
  const timesIn = (text: string, words: string) =>
    (saidIn(words) ? saidIn(text).split(saidIn(words)) : text.split(words)).length - 1
  /** The changes that take out these lines, or bring them. Of lines that are alike, each change has its own. */
  function changesWith(page: CopyPage | undefined, lines: string, isMade: 'find' | 'replace') {
    const other = isMade === 'find' ? 'replace' : 'find'
    const ofPage = changesOn.get(page?.file ?? '') ?? []
    return new Set(
      linesOf(lines).flatMap((line) => {
        const change = ofPage.find((edit) => {
          const key = `${edit.id} ${isMade} ${line}`
          const times = known.get(key) ?? 0
          if (timesIn(edit[isMade], line) - timesIn(edit[other], line) <= times) return false
          known.set(key, times + 1)
          return true
        })
        return change ?? []
      }),
    )
  }
  const places = new Map<SuggestedEdit, Pick<SuggestedEdit, 'movesTo' | 'standsOn' | 'standsAs' | 'outcome'>>()
  for (const { from, to, hers, now } of moved) {
    const page = pages[to]
    const takers = page ? changesWith(pages[from], hers, 'find') : []
    const bringers = page?.file ? changesWith(page, now, 'replace') : []
    for (const taker of takers) {
      const place = places.get(taker) ?? {}
      const others = [...bringers].flatMap(({ id }) => (id === taker.id ? [] : id))
      if (others.length > 0) place.movesTo = [...new Set([...(place.movesTo ?? []), ...others])]
      else if (page && !page.file) {
        place.standsOn = page.name
        place.standsAs = [...linesOf(place.standsAs ?? ''), now].join(PARAGRAPH_BREAK)
        // Where no page gets it, it stays.
        if (!page.comes || !mayAdd) place.outcome = 'gone'
      }
      places.set(taker, place)
    }
  }
  return changes.map((edit) => {
    const { movesTo, ...place } = places.get(edit) ?? {}
    // What is to come to another page as well waits for that.
    return movesTo ? { ...edit, movesTo } : { ...edit, ...place }
  })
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
  const newPages = (mayAdd && review.pages ? review.pages : []).flatMap((page): ReviewPage | [] => {
    const lines = merged.newPages.get(page)
    if (lines?.length === 0) {
      const said = `The page “${page.name}”, which ${changesFrom(project).yours} added, was not: you have deleted all that stood there, or have it elsewhere.`
      notPlaceable.push(said)
      return []
    }
    if (!lines) return page.section === 'notes' || copy.some(({ comes }) => comes === page) ? page : []
    write ??= newPageWriter(project, [...review.asSent.values()], [...texts.values()])
    return { ...page, text: write(page.text, lines) }
  })
  return {
    newPages,
    review: {
      ...review,
      edits: [...merged.changes, ...others],
      notPlaceable: [...review.notPlaceable, ...notPlaceable],
    },
  }
}
