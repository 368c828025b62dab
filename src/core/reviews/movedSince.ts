// Where in the book the paragraphs of a review's edits are. The author may have moved them to other pages since it was
// sent, as by splitting a chapter or joining two, and the editor to pages that the book has by now.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { awaitedEdits, withMoves } from '../../shared/reviews/moves/bookMoves'
import { broughtNow, movedSearch } from '../../shared/reviews/moves/pageMoves'
import type { PageTexts } from '../../shared/reviews/moves/tellingPassages'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { isUndecided, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { isMostLeft } from '../../shared/reviews/text/heirs'
import {
  type Change,
  isJoined,
  linesBrought,
  linesOf,
  linesTaken,
  PARAGRAPH_BREAK,
} from '../../shared/reviews/text/lines'
import { locateFind, looseLines } from '../../shared/reviews/text/locate'
import {
  hasMostOf,
  isLong,
  LEAST_LEFT,
  LEAST_STANDING,
  phraseSearch,
  phrasesOf,
  sentencesWithPhrase,
  shareOn,
} from '../../shared/reviews/text/phrases'
import { cached, groupBy } from '../../shared/values'
import { readPageText } from '../book/pages/pageStore'
import { type BothBooks, type CopyPage, lookalikeSearch, paragraphsOf } from './copyPages'
import { withEnded } from './endedEdits'
import { additionSearch, inHerOrder, type Quoted, quoteSearch, rebasedOn, remarkSearch } from './ownPlaces'
import { chapterTexts, samePageName } from './reviewedFiles'

/** Each paragraph stands between two line feeds. */
const joinLines = (lines: string[]) => ['', ...lines, ''].join('\n')

/**
 * The whole paragraphs that hold the words; none if others of the page do too. A line such as “He nodded.”, which other
 * pages of the copy have, is told by what stands before it, or by what comes after.
 */
function passagesWith(page: string, words: string, isTelling: (passage: string) => boolean): string[] {
  const at = page.indexOf(words)
  const end = page.indexOf('\n', at + words.length)
  if (at < 0 || page.includes(words, end)) return []
  const start = page.lastIndexOf('\n', at)
  let [from, to] = [start, end]
  while (from > 0 && !isTelling(page.slice(from, end + 1))) from = page.lastIndexOf('\n', from - 1)
  while (to < page.length - 1 && !isTelling(page.slice(start, to + 1))) to = page.indexOf('\n', to + 1)
  return [page.slice(from, end + 1), page.slice(start, to + 1)].filter(isTelling)
}

/**
 * Moves an edit to the page that has its paragraphs now. The words alone would not do: they may be gone from their page
 * and occur on another by chance. So that must have the whole paragraphs, and have them from the author alone.
 */
export function afterMovedParagraphs({ project, texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  if (copy.every(({ isNew }) => isNew)) return edits
  const pages = [...texts].map(([file, text]) => {
    const lines = looseLines(paragraphsOf(text, project))
    const fromEditor = new Set(copy.flatMap((page) => (page.file === file ? looseLines(page.accepted) : [])))
    // On his new page he may have joined or parted them.
    const isNewPage = (page: CopyPage) => page.file === file && page.isNew
    const comes = copy.flatMap((page) => (isNewPage(page) ? looseLines(page.accepted) : [])).join(' ')
    const fromAuthor = joinLines(lines.map((line) => (fromEditor.has(line) || comes.includes(line) ? '' : line)))
    return { file, isOwn: !copy.some((page) => page.file === file), text: joinLines(lines), fromAuthor }
  })
  const wordsOf = ({ find }: SuggestedEdit) => joinLines(looseLines(linesOf(find))).slice(1, -1)
  const isLeft = (edit: SuggestedEdit) =>
    edit.file && pages.every(({ file, text }) => file !== edit.file || text.includes(wordsOf(edit)))
  const textOf = cached((page: CopyPage) => joinLines(looseLines(page.accepted)))
  const textOfCopy = copy.flatMap((page) => (page.isNew ? [] : textOf(page))).join('')
  const linesOfCopy = groupBy(textOfCopy.split('\n'), (line) => line)
  const isTelling = (passage: string) => {
    const line = passage.slice(1, -1)
    // Searching a whole book for each edit is slow.
    if (!line.includes('\n')) return (linesOfCopy.get(line)?.length ?? 1) === 1
    return textOfCopy.indexOf(passage) === textOfCopy.lastIndexOf(passage)
  }
  /** The page that has most of one that is gone. All its edits go there, or a move would be made by half. */
  const heirOf = cached((own: CopyPage) => {
    const others = new Set(copy.flatMap((page) => (page === own ? [] : looseLines(page.accepted))))
    const telling = looseLines(own.accepted).filter((paragraph) => !others.has(paragraph))
    const held = (text: string) => telling.filter((paragraph) => text.includes(`\n${paragraph}\n`)).length
    return pages.find(({ fromAuthor }) => held(fromAuthor) > 0 && held(fromAuthor) * 2 >= telling.length)
  })
  const hasMost = cached((text: string) => hasMostOf(text))
  const broughtBy = cached(linesBrought)
  const blocksOf = cached((file: string) => pageBlocks(texts.get(file) ?? '', project.format))
  // She may have moved only what stands beside the sentence that it changes.
  const isPlaced = cached(
    (edit: SuggestedEdit) =>
      linesBrought(edit).length > 0 && placeEdits(blocksOf(edit.file ?? ''), [edit])[0]?.status === 'placed',
  )
  return edits.map((edit) => {
    const own = !isLeft(edit) && copy.find(({ name }) => samePageName(name, edit.page))
    if (!own) return edit
    const passages = passagesWith(textOf(own), wordsOf(edit), isTelling)
    const holders = pages.filter(({ fromAuthor }) => passages.some((passage) => fromAuthor.includes(passage)))
    const heir = !edit.file && textOf(own).includes(wordsOf(edit)) && heirOf(own)
    // She may have corrected it, too. A few words may be on any page, and what he takes she may have joined to others.
    const taken = linesTaken(edit)
    const maybe = holders.length === 0 && isLong(edit.find) ? pages : []
    const corrected = maybe.filter(({ file, isOwn, text, fromAuthor }) => {
      const isKnown = isOwn || file === edit.file
      const isThere = (isKnown || linesBrought(edit).length > 0) && hasMost(isKnown ? text : fromAuthor)(edit.find)
      return isThere && (file === edit.file || !isPlaced(edit))
    })
    const [holder, ...others] = [...holders, ...corrected]
    const { file } = heir || (others.length === 0 && holder) || edit
    // Where the editor has put the paragraph there too, the edit is not for that page.
    const isPutThere = (other: SuggestedEdit) =>
      other.file === file && broughtBy(other).some((line) => taken.includes(line))
    return edits.some(isPutThere) ? edit : { ...edit, file }
  })
}

/**
 * Of the remarks that are due, those whose words do not stand just once on the page where they are now, by id: with what the
 * author has made of those as `rebased`, or else `byHand`.
 */
export async function displacedRemarks(
  project: ProjectRecord,
  edits: SuggestedEdit[],
  copy: readonly CopyPage[],
  newPages: readonly ReviewPage[],
): Promise<Map<string, Pick<SuggestedEdit, 'rebased' | 'byHand'>>> {
  const textOf = cached((file: string) => readPageText(project.folder, file).catch(() => ''))
  const blocksOf = cached((text: string) => pageBlocks(text, project.format))
  async function withoutPlace(remarks: SuggestedEdit[]) {
    const left: { remark: SuggestedEdit; isGone: boolean }[] = []
    for (const remark of remarks) {
      const newPage = newPages.find(({ name }) => samePageName(name, remark.page))
      const text = remark.file ? await textOf(remark.file) : (newPage?.text ?? '')
      const { status } = locateFind(blocksOf(text), remark.find)
      if (status !== 'placed') left.push({ remark, isGone: status === 'not_found' })
    }
    return left
  }
  const left = (await withoutPlace(edits.filter(({ noteDue }) => noteDue))).map(({ remark }) => remark)
  if (left.length === 0) return new Map()
  const both = { project, texts: await chapterTexts(project), copy }
  const ownWordsOf = remarkSearch(both)
  const told = await withoutPlace(afterMovedParagraphs(both, left))
  return new Map(
    told.map(({ remark, isGone }) => {
      const own = isGone ? ownWordsOf(remark) : undefined
      return [remark.id, own ? { rebased: { find: own, replace: own } } : { byHand: true }]
    }),
  )
}

/** With `standsOn` for the edits that take words to a page of the copy which had not got them when it was sent. */
function withNewPlaces({ texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const holders = copy.map(({ name, file, isNew, sent, accepted }) => {
    const before = new Set(sent)
    const came = accepted.filter((line) => !before.has(line))
    return { name, file, isNew, sent, shareOf: shareOn(came.join('\n')) }
  })
  // He may have joined it there to another since.
  const wasOn = cached((sent: readonly string[]) => hasMostOf(sent.join('\n')))
  const isOn = cached((file: string) => hasMostOf(texts.get(file) ?? ''))
  return edits.map((edit) => {
    const [was, lines] = [new Set(linesOf(edit.find)), linesTaken(edit)]
    const onlyCuts = linesOf(edit.replace).every((line) => was.has(line))
    // Of a paragraph that it shortens or replaces, a new page may have the rest.
    const isLeft = hasMostOf(edit.replace)
    const rest = lines.flatMap(sentencesWithPhrase).filter((sentence) => !isLeft(sentence))
    const taken = (onlyCuts ? lines : rest).join('\n')
    const goesNowhereElse = !edit.movesTo
    // He may have left a part of it there, and cut the rest.
    const holds = ({ file, isNew, sent, shareOf }: (typeof holders)[number]) =>
      (!file || file !== edit.file) &&
      (isNew || goesNowhereElse) &&
      shareOf(taken) >= (isNew && onlyCuts && goesNowhereElse ? LEAST_LEFT : LEAST_STANDING) &&
      !wasOn(sent)(taken)
    const holder = taken && holders.find(holds)
    if (!holder) return edit
    // With all of it there, an edit that brings a word of it elsewhere does so by chance.
    const movesTo = holder.shareOf(taken) < 1 ? edit.movesTo : undefined
    // The author has made the same page herself.
    const bringsNew = linesBrought(edit).some((line) => !edit.find.includes(line))
    const isMade = edit.file && !bringsNew && holder.isNew && isOn(holder.file)(taken) && !isOn(edit.file)(taken)
    return { ...edit, standsOn: holder.name, movesTo, outcome: edit.outcome ?? (isMade ? 'accepted' : undefined) }
  })
}

/**
 * Puts the edits that only take paragraphs into the author's words. What she has corrected stays where she has it, unless it
 * can come so to its new place.
 */
function withRebased(both: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const { texts } = both
  const quotedBy = quoteSearch(both)
  const addedBy = additionSearch(both, edits)
  const waiting = awaitedEdits(edits)
  const byId = new Map(edits.map((edit) => [edit.id, edit]))
  const bringerOf = (edit: SuggestedEdit) => {
    const [to = '', ...others] = edit.movesTo ?? []
    const bringer = others.length === 0 ? byId.get(to) : undefined
    const awaited = waiting.get(edit.id) ?? (bringer && isOnPageOf(edit, bringer) ? [to] : [])
    return awaited.join() === to ? bringer : undefined
  }
  const cutsFor = groupBy(edits, bringerOf)
  const bringers = new Set(edits.flatMap(({ movesTo = [] }) => movesTo))
  /** The paragraphs that go where this edit brings them. None of a refrain: she may have changed any line. */
  const takenFor = cached((bringer: SuggestedEdit) => {
    const taken = cutsFor.get(bringer)?.flatMap(linesTaken) ?? []
    return new Set(new Set(taken).size === taken.length ? taken : [])
  })
  const isOn = cached((file: string | undefined) => hasMostOf(texts.get(file ?? '') ?? ''))
  const isSaid = cached((file: string | undefined) => phraseSearch(texts.get(file ?? '') ?? ''))
  const takenOn = cached((file: string | undefined) =>
    edits.flatMap((edit) => (edit.file === file ? linesTaken(edit) : [])),
  )
  const inHers = cached((edit: SuggestedEdit): SuggestedEdit => {
    if (!isUndecided(edit) || edit.standsOn) return edit
    const bringer = bringerOf(edit)
    const quoted = quotedBy(edit, bringer && takenFor(bringer))
    const isOver = ({ line, isTaken, own }: Quoted) => !isTaken || (own?.length === 0 && !isOn(edit.file)(line))
    // She has cut all that it moves.
    if (bringer && isOnPageOf(edit, bringer) && quoted.length > 0 && quoted.every(isOver))
      return { ...edit, rebased: { find: edit.replace, replace: edit.replace } }
    const rebased = rebasedOn(edit, quoted)
    const [was, now] = [linesTaken(edit), rebased ? linesTaken(rebased) : []]
    // She may have written others in their place.
    const isOther = now.length > 0 && !isMostLeft(was, now)
    // What she has joined to them stays, or goes by an edit of its own.
    const others = [...(edit.lookalikes ?? []), ...takenOn(edit.file).filter((line) => !was.includes(line))]
    const isMore = now.some((own) => was.some((line) => isJoined(line, own, others)))
    return rebased && !isOther && !isMore ? { ...edit, rebased } : edit
  })
  /** What an edit brings of its own page, where the author has corrected that. */
  const broughtOnPage = cached((bringer: SuggestedEdit) => {
    const cuts = cutsFor.get(bringer) ?? []
    const isTold = takenFor(bringer).size > 0 && cuts.every((cut) => isOnPageOf(cut, bringer))
    return isTold ? broughtNow([], bringer, cuts.map(inHers)) : undefined
  })
  /** What an edit brings of other pages, in the order that the author has given it there. */
  function inOrder(bringer: SuggestedEdit, { find, replace }: Change): Change | undefined {
    const cuts = cutsFor.get(bringer)?.filter((cut) => !isOnPageOf(cut, bringer)) ?? []
    const taken = cuts.flatMap((cut) => quotedBy(cut).flatMap((one) => (one.isTaken ? { ...one, page: cut.page } : [])))
    if (taken.length < 2) return undefined
    const lines = linesOf(replace)
    const own = inHerOrder([...lines.keys()], taken, movedSearch(lines, taken)).map((at) => lines[at])
    return own.join() === lines.join() ? undefined : { find, replace: own.join(PARAGRAPH_BREAK) }
  }
  const told = edits.map((edit): SuggestedEdit => {
    const replace = broughtOnPage(edit)
    if (replace !== undefined)
      return { ...edit, rebased: addedBy({ ...edit, replace }, true) ?? { find: edit.find, replace } }
    const own = inHers(edit)
    if (!own.rebased) {
      const mayAdd = isUndecided(edit) && !edit.rebased
      return mayAdd ? { ...edit, rebased: addedBy(edit, bringers.has(edit.id)) } : edit
    }
    const [was, now] = [linesTaken(edit), linesTaken(own.rebased)]
    const isLeft = now.every((line) => was.includes(line))
    if (isLeft && (!edit.movesTo || now.length === was.length)) return own
    const bringer = bringerOf(edit)
    if (!bringer) return edit
    // It stands there without what she has written since.
    const [wasSent, isThere] = [phraseSearch(edit.find), isSaid(bringer.file)]
    const isWhole = phrasesOf(now.join('\n')).every((phrase) => wasSent(phrase) || isThere(phrase))
    if (bringer.outcome === 'accepted' && !isWhole) return { ...edit, outcome: 'gone' }
    const cuts = cutsFor.get(bringer)?.map((cut) => (cut === edit ? own : cut)) ?? []
    const comes = isOnPageOf(edit, bringer) ? broughtOnPage(bringer) : broughtNow([], bringer, cuts)
    if (comes === undefined) return edit
    return now.length === 0 ? { ...edit, movesTo: undefined, outcome: 'accepted' } : own
  })
  return told.map((edit, k) => {
    const rebased = inOrder(edits[k] ?? edit, edit.rebased ?? edit)
    return rebased ? { ...edit, rebased } : edit
  })
}

const isOnPageOf = (one: SuggestedEdit, other: SuggestedEdit) => one.page === other.page && one.file === other.file

/** What stands on a page that the editor has not seen, as on a new one of another's, tells nothing of what he has moved. */
function textsSeen({ texts, copy }: BothBooks, edits: readonly SuggestedEdit[]): PageTexts {
  const seen = new Set([...copy, ...edits].map(({ file }) => file))
  return copy.length === 0 ? texts : new Map([...texts].filter(([file]) => seen.has(file)))
}

/** The edits where their paragraphs are now, each tied to what it must wait for. */
export function placedInBook(both: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const inPlace = afterMovedParagraphs(both, edits)
  const moved = withNewPlaces(both, withMoves(inPlace, textsSeen(both, inPlace)))
  const lookalikesOf = lookalikeSearch(both, moved)
  const told = moved.map((edit) => (edit.movesTo && !edit.replace ? { ...edit, lookalikes: lookalikesOf(edit) } : edit))
  return withEnded(both, withRebased(both, told))
}
