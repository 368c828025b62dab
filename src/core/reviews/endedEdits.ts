// Edits that end as their review is opened, because the author has changed their paragraphs, or those beside them: made now,
// they would lose or double words.

import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { isUndecided, type SuggestedEdit } from '../../shared/reviews/review'
import { isMostLeft, leftSearch } from '../../shared/reviews/text/heirs'
import { type Change, linesOf, linesTaken, partsBeside } from '../../shared/reviews/text/lines'
import { looseLines } from '../../shared/reviews/text/locate'
import { hasMostOf, hasPhrase, isLong, sentencesWithPhrase } from '../../shared/reviews/text/phrases'
import { endsSentence } from '../../shared/reviews/text/sentenceGaps'
import { suggestionEdits } from '../../shared/reviews/text/suggestionEdits'
import { cached, groupBy } from '../../shared/values'
import { type BothBooks, paragraphsOf } from './copyPages'
import { samePageName } from './reviewedFiles'

/**
 * Ends the edits whose paragraph the author has cut or rewritten while another, much like it, still stands as it was
 * sent: that would be changed in its place.
 */
function withoutLookalikes({ project, texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const open = edits.filter(isUndecided)
  const misled = copy.flatMap(({ file, isNew, accepted }): SuggestedEdit[] => {
    const own = open.filter((edit) => edit.file === file)
    if (own.length === 0 || isNew) return []
    const blocks = pageBlocks(texts.get(file) ?? '', project.format)
    const asSent = new Set(looseLines(accepted))
    return placeEdits(blocks, own).flatMap((placement, index) => {
      const edit = own[index]
      if (!edit || placement.status !== 'placed') return []
      const quoted = new Set(looseLines(linesOf(edit.find)))
      const changed = linesTaken({ find: placement.at.original, replace: placement.replace })
      return looseLines(changed).some((line) => asSent.has(line) && !quoted.has(line)) ? edit : []
    })
  })
  const ended = new Set(misled)
  return edits.map((edit) => (ended.has(edit) ? { ...edit, outcome: 'gone' } : edit))
}

/**
 * Ends the edits that take a paragraph off one page because the copy has it on another, too, from which the author has
 * taken it since: it would be on neither.
 */
function withoutLastCopies({ texts, copy }: BothBooks, edits: SuggestedEdit[]) {
  const open = edits.filter(isUndecided)
  const cuts = groupBy(
    open.flatMap((edit) => linesTaken(edit).map((line) => ({ line, page: edit.page }))),
    ({ line }) => line,
  )
  const comes = open.map(({ replace }) => replace)
  const isBroughtTo = cached((ownFile?: string) => {
    const newPages = copy.filter(({ isNew, file }) => isNew && (!file || file !== ownFile))
    return hasMostOf([...comes, ...newPages.flatMap(({ accepted }) => accepted)].join('\n'))
  })
  const isKept = (line: string) =>
    copy.some(
      ({ name, accepted }) => accepted.includes(line) && !cuts.get(line)?.some(({ page }) => samePageName(page, name)),
    )
  const isOn = cached((file: string) => hasMostOf(texts.get(file) ?? ''))
  const isLast = ({ file }: SuggestedEdit) => {
    const others = [...texts.keys()].filter((other) => other !== file)
    return (line: string) =>
      // Shorter ones are on many pages by chance.
      hasPhrase(line) && isKept(line) && !isBroughtTo(file)(line) && !others.some((other) => isOn(other)(line))
  }
  const ended = new Set(open.filter((edit) => linesTaken(edit).some(isLast(edit))))
  return edits.map((edit) => (ended.has(edit) ? { ...edit, outcome: 'gone' as const } : edit))
}

/** What an edit takes of its paragraphs, by whole sentences or many words. */
export const passagesTaken = ({ find, replace }: Change): string[] =>
  suggestionEdits(find, replace)
    .flatMap(({ gone }) => linesOf(gone))
    .filter((words) => endsSentence(words) || isLong(words))

type Search = (words: string) => boolean

/**
 * Ends the edits that take a sentence or more to a new page of whose name the book has another. It is not added, so they would
 * be in the letter alone, unless the author has them on hers. There they must not be cut either.
 */
function withoutWordsOfLetter({ texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const pages = copy.flatMap(({ name, file, isNew, accepted }) => {
    if (!file || !isNew) return []
    const [text, own] = [accepted.join('\n'), texts.get(file) ?? '']
    // One corrected word leaves few phrases of a short paragraph.
    const [isLike, isLikeHers] = [accepted, linesOf(own)].map(leftSearch) as [Search, Search]
    const [isOnHis, isOnHers] = [text, own].map(hasMostOf) as [Search, Search]
    // A few words may be there by chance.
    const hers = isOnHers(text)
      ? (words: string) => isOnHers(words) || isLikeHers(words)
      : (words: string) => isOnHers(words) && isLong(words)
    return { name, file, his: (words: string) => isOnHis(words) || isLike(words), hers }
  })
  const takenBy = cached((edit: SuggestedEdit) => {
    const taken = [...passagesTaken(edit), ...linesTaken(edit)]
    return [...new Set(taken.flatMap((words) => [words, ...sentencesWithPhrase(words)]))]
  })
  const isAll = ({ find, replace }: SuggestedEdit) =>
    suggestionEdits(find, replace).every(
      ({ gone, insert }) => !insert && linesOf(gone).every((line) => pages.some(({ his }) => his(line))),
    )
  const isLost = (edit: SuggestedEdit) =>
    pages.some(
      ({ name, file, his, hers }) =>
        !samePageName(name, edit.page) &&
        // He may have corrected what he put there.
        takenBy(edit).some((words) => (file === edit.file || !hers(words)) && his(words)),
    )
  const told = { byHand: true, toldWithPage: true } as const
  return edits.map((edit) =>
    isUndecided(edit) && isLost(edit) ? { ...edit, outcome: 'gone', ...(isAll(edit) && told) } : edit,
  )
}

/**
 * Ends the edits that take a paragraph which stands on a new page of the book, where the author has gone on in it on the old
 * one alone: her words would be left there without the rest.
 */
function withoutContinued({ project, texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const sent = new Set(copy.flatMap(({ accepted }) => accepted))
  const standing = cached((file: string) => paragraphsOf(texts.get(file) ?? '', project))
  const isContinued = ({ file = '', standsOn = '', ...edit }: SuggestedEdit) => {
    const newPage = copy.find((page) => page.isNew && page.file && samePageName(page.name, standsOn))
    if (!newPage) return false
    const [own, there] = [standing(file), standing(newPage.file)]
    // She may have joined it to the next one.
    const isHers = (words: string) => !sent.has(words) && !there.some((line) => line.includes(words))
    const goesOn = (line: string) => {
      // It may have come there in her words of then.
      const versions = [line, ...there.filter((now) => isMostLeft([line], [now]))]
      return own.some((text) => !sent.has(text) && partsBeside(text, versions).some(isHers))
    }
    return linesTaken(edit).some((line) => !own.includes(line) && goesOn(line))
  }
  return edits.map((edit) => (isUndecided(edit) && isContinued(edit) ? { ...edit, outcome: 'gone' } : edit))
}

/**
 * Ends the edits that only cut words of sentences which the author has put on other pages: as these are gone from their own,
 * the cut would count as made.
 */
function withoutMovedSentences({ texts, copy }: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const isOn = cached((file: string) => hasMostOf(texts.get(file) ?? ''))
  const wasOn = cached((file: string) =>
    hasMostOf(copy.flatMap((page) => (page.file === file ? page.accepted : [])).join('\n')),
  )
  const isMoved = ({ file = '', find, replace, movesTo, standsOn }: SuggestedEdit) => {
    const cut = sentencesWithPhrase(find).filter((sentence) => !replace.includes(sentence))
    const isAway = (sentence: string) =>
      !isOn(file)(sentence) &&
      [...texts.keys()].some((other) => other !== file && isOn(other)(sentence) && !wasOn(other)(sentence))
    const mayBe = file !== '' && !movesTo && !standsOn && cut.length > 0 && cut.every(isAway)
    return mayBe && suggestionEdits(find, replace).every(({ insert }) => !insert.trim())
  }
  return edits.map((edit) => (isUndecided(edit) && isMoved(edit) ? { ...edit, outcome: 'gone' } : edit))
}

export function withEnded(both: BothBooks, edits: SuggestedEdit[]): SuggestedEdit[] {
  const told = withoutWordsOfLetter(both, withoutLookalikes(both, edits))
  return withoutMovedSentences(both, withoutContinued(both, withoutLastCopies(both, told)))
}
