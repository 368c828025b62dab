// An AI app that works in the book's folder quotes the pages' files, with their marks. On a page, only words are found.

import { samePageName } from '../../shared/book/names'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { fixedTexts, pageBlocks, type ReadBlock, readWords } from '../../shared/pageHtml/pageBlocks'
import { mapFew } from '../../shared/queue'
import { editSaid } from '../../shared/reviews/fromCopy/remarks'
import { halfMoves } from '../../shared/reviews/merge/movedTogether'
import { ownQuotes } from '../../shared/reviews/ownQuotes'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { printsMarks } from '../../shared/reviews/printedMarks'
import { isChange, isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { type Change, linesOf } from '../../shared/reviews/text/lines'
import { asVerse, countObjects, findPlaces } from '../../shared/reviews/text/locate'
import { withWholeWords } from '../../shared/reviews/text/wholeWords'
import { cached, groupBy, squeeze, tiedTogether } from '../../shared/values'
import { PAGES_AT_ONCE, readPageText } from '../book/pages/pageStore'
import { chapterTexts, withFiles } from './reviewedFiles'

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
    const quoted = [edit, asVerse(edit), withWholeWords(blocksOf(file), edit)].find((own) => stands(own.find))
    if (quoted) {
      const own = { find: quoted.find, replace: withoutItemMarks(blocksOf(file), quoted) }
      return isChange(edit) && printsMarks(blocksOf(file), own, format) ? toldOnly() : found(own)
    }
    const words = readWords(find.replace(LINE_BREAK, ''), format)
    const newWords = isChange(edit) ? readWords(replace.replace(LINE_BREAK, ''), format, { marked: true }) : words
    if (stands(words)) return found({ find: words, replace: newWords })
    return fixedOf(file).includes(squeeze(find)) ? toldOnly() : onPage
  })
  const halves = halfMoves(edits.filter(isUndecided), byHand)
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
  const lost = new Map(
    [...groupBy(open, ({ file }) => file)].flatMap(([file = '', own]) => {
      const found = placeEdits(blocksOf(file), own)
      return own.flatMap(({ id }, index): [string, string][] => {
        const placement = found[index]
        if (placement?.status === 'accepted') return []
        const { inPart } = placement?.status === 'placed' ? placement : { inPart: '' }
        return inPart === undefined ? [] : [[id, inPart]]
      })
    }),
  )
  // What moves is made on all its pages or on none.
  const moves = tiedTogether(open.flatMap(({ id, movesTo = [] }) => movesTo.map((to) => [id, to] as const)))
  const isLost = (id: string) => lost.has(id)
  const halves = [...moves].flatMap(([id, tied]) => (tied.some(isLost) ? id : []))
  return new Map([...lost, ...halves.map((id): [string, string] => [id, ''])])
}
