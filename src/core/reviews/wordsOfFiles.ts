// An AI app that works in the book's folder quotes the pages' files, with their marks. On a page, only words are found.

import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { fixedTexts, pageBlocks, type ReadBlock, readWords } from '../../shared/pageHtml/pageBlocks'
import { mapFew } from '../../shared/queue'
import { editSaid } from '../../shared/reviews/fromCopy/remarks'
import { inOwnParagraphs } from '../../shared/reviews/merge/rebase'
import { halfMoves } from '../../shared/reviews/moves/bookMoves'
import { bringsBackCut, broughtNow, canComeAs } from '../../shared/reviews/moves/pageMoves'
import { ownQuotes } from '../../shared/reviews/ownQuotes'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { printsMarks } from '../../shared/reviews/printedMarks'
import { isChange, isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { type Change, linesOf } from '../../shared/reviews/text/lines'
import { asVerse, countObjects, findPlaces, type TextBlock } from '../../shared/reviews/text/locate'
import { cached, groupBy, squeeze } from '../../shared/values'
import { PAGES_AT_ONCE, readPageText } from '../book/pages/pageStore'
import { chapterTexts, samePageName, withFiles } from './reviewedFiles'

const HEADING = /^#{1,6}[^\S\n]+(.+)$/m
/** At the end of a line of verse. */
const LINE_BREAK = /\\\s*$/

const ITEM_MARKS = { ul: /^[-*+][^\S\n]+/gm, ol: /^\d{1,3}[.)][^\S\n]+/gm }

/** The new words without the marks of new list items, which the page sets itself. Elsewhere, they may be a date or an answer. */
function withoutItemMarks(blocks: readonly ReadBlock[], { find, replace }: Change): string {
  if (linesOf(replace).length <= linesOf(find).length) return replace
  const [at] = findPlaces(blocks, find)
  const list = blocks.findLast(({ pos }) => at && pos <= at.to)?.list
  return list && find.search(ITEM_MARKS[list]) < 0 ? replace.replace(ITEM_MARKS[list], '') : replace
}

/** Of the pages that the edits name, by file. */
async function textsNamed({ folder }: ProjectRecord, edits: SuggestedEdit[]): Promise<Map<string, string>> {
  const files = [...new Set(edits.flatMap(({ file }) => file || []))]
  const read = async (file: string) => [file, await readPageText(folder, file).catch(() => '')] as const
  return new Map(await mapFew(files, PAGES_AT_ONCE, read))
}

/** The review with the words that its quotes have on their pages. What no page can show is for the author to do by hand. */
export async function withWordsOfFiles<R extends Review>(project: ProjectRecord, review: R): Promise<R> {
  const chapters = await chapterTexts(project)
  const { format } = project
  const named = await withFiles(project, review)
  const texts = new Map([...chapters, ...(await textsNamed(project, named))])
  const textOf = (file: string) => texts.get(file) ?? ''
  const blocksOf = cached((file: string) => pageBlocks(textOf(file), format))
  const ownQuotesOn = cached((file: string) => ownQuotes(blocksOf(file)))
  const fixedOf = cached((file: string) => fixedTexts(textOf(file), format).map(squeeze).join('\n'))
  const underHeading = cached((name: string) => {
    const files = [...chapters].flatMap(([file, text]) =>
      samePageName(HEADING.exec(text)?.[1] ?? '', name) ? file : [],
    )
    return files.length === 1 ? files[0] : undefined
  })

  const byHand: SuggestedEdit[] = []
  const edits = review.edits.flatMap((edit, index): SuggestedEdit | [] => {
    const { find, replace, outcome } = edit
    const file = named[index]?.file || underHeading(edit.page)
    if (!file || outcome) return edit
    const onPage = { ...edit, page: named[index]?.file ? edit.page : (bookPage(project, file)?.name ?? edit.page) }
    const parts = (words: string) => words.includes('\n')
    // Within a paragraph, the file's line ends are spaces or line breaks.
    const stands = (words: string) =>
      findPlaces(blocksOf(file), words).some(({ original }) => parts(original) === parts(words))
    const toldOnly = (): [] => {
      byHand.push(onPage)
      return []
    }
    const found = (sent: Change): SuggestedEdit | [] => {
      const { find, replace } = isChange(edit) ? ownQuotesOn(file)(sent) : sent
      // No change brings a line break within a paragraph, or a footnote.
      if (countObjects(replace) > countObjects(find)) return toldOnly()
      // It only had other quotes than the page.
      return isChange(edit) && find === replace ? [] : { ...onPage, find, replace }
    }
    const quoted = [edit, asVerse(edit)].find((own) => stands(own.find))
    if (quoted) {
      const own = { find: quoted.find, replace: withoutItemMarks(blocksOf(file), quoted) }
      return isChange(edit) && printsMarks(blocksOf(file), own, format) ? toldOnly() : found(own)
    }
    const words = readWords(find.replace(LINE_BREAK, ''), format)
    const newWords = isChange(edit) ? readWords(replace.replace(LINE_BREAK, ''), format, { marked: true }) : words
    if (stands(words)) return found({ find: words, replace: newWords })
    return fixedOf(file).includes(squeeze(find)) ? toldOnly() : onPage
  })
  const halves = halfMoves(edits.filter(isUndecided), byHand, texts)
  byHand.push(...edits.filter((edit) => halves.has(edit)))
  return {
    ...review,
    edits: edits.filter((edit) => !halves.has(edit)),
    notPlaceable: [...review.notPlaceable, ...byHand.flatMap(editSaid)],
  }
}

/**
 * The changes whose words do not stand on their pages, or not just once: by id, what they would make of those as far as that
 * can be done, or '' if it cannot. `edits` have their files.
 */
export async function changesWithoutPlace(
  project: ProjectRecord,
  edits: SuggestedEdit[],
): Promise<Map<string, string>> {
  const texts = await textsNamed(project, edits)
  const blocksOf = cached((file: string) => pageBlocks(texts.get(file) ?? '', project.format))
  const open = edits.filter(isUndecided)
  const byId = new Map(open.map((edit) => [edit.id, edit]))
  const bringersOf = ({ file, movesTo = [] }: SuggestedEdit) =>
    movesTo.flatMap((id) => byId.get(id) ?? []).filter((bringer) => bringer.file !== file)
  const lost = [...groupBy(open, ({ file }) => file)].flatMap(([file = '', own]) => {
    const found = placeEdits(blocksOf(file), own)
    return own.flatMap((edit, index): [string, string][] => {
      const [{ id }, placement] = [edit, found[index]]
      if (placement?.status === 'placed') {
        const { at, replace, inPart } = placement
        const isShorter = bringsBackCut(edit.rebased ?? edit, { find: at.original, replace }, bringersOf(edit))
        return isShorter ? [[id, '']] : inPart ? [[id, inPart]] : []
      }
      return placement?.status === 'accepted' ? [] : [[id, '']]
    })
  })
  return withMovesBetweenPages(edits, new Map(lost), blocksOf)
}

/**
 * A paragraph goes to another page in the author's words. Where she has none left of it, or has changed its new place, neither
 * end of the move has a place.
 */
function withMovesBetweenPages(
  edits: SuggestedEdit[],
  found: ReadonlyMap<string, string>,
  blocksOf: (file: string) => TextBlock[],
): Map<string, string> {
  const lost = new Map(found)
  const moves = edits.flatMap((cut) => (cut.movesTo ?? []).map((id) => ({ id, cut })))
  const movesFor = groupBy(moves, ({ id }) => id)
  for (const bringer of edits) {
    const cuts = movesFor.get(bringer.id)?.flatMap(({ cut }) => (cut.file === bringer.file ? [] : cut)) ?? []
    for (const cut of cuts) {
      const { id, file = '', find, replace, lookalikes } = cut
      const own = lost.has(id) && !replace ? inOwnParagraphs(blocksOf(file), find, lookalikes) : undefined
      if (own && canComeAs(own, cut, bringer, cuts)) lost.delete(id)
    }
    const staying = cuts.filter(({ id }) => lost.has(id))
    if (staying.length === 0 && (cuts.length === 0 || !lost.has(bringer.id))) continue
    const brings = lost.has(bringer.id) ? undefined : broughtNow(staying, bringer, cuts)
    lost.set(bringer.id, brings ?? '')
    if (brings === undefined) for (const { id } of cuts) lost.set(id, '')
  }
  return lost
}
