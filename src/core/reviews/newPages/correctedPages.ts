// Paragraphs that the editor has put on a new page, and in which the author has written since: they stand there as she has
// them now.

import { pageBlocks } from '../../../shared/pageHtml/pageBlocks'
import { isChange, type ReviewPage, type SuggestedEdit } from '../../../shared/reviews/review'
import { keptShare } from '../../../shared/reviews/text/heirs'
import { type Change, linesBrought, linesTaken, PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { locateFind } from '../../../shared/reviews/text/locate'
import { hasMostOf, isLong, LEAST_STANDING } from '../../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../../shared/reviews/text/sentenceGaps'
import { cached } from '../../../shared/values'
import { type BothBooks, newPageSearch } from '../copyPages'
import { passagesTaken } from '../endedEdits'
import { inHerOrder, type Quoted, rebasedOn } from '../ownPlaces'
import { samePageName } from '../reviewedFiles'
import { changedSearch } from '../reviewPages'
import { footnoteReader } from './footnotes'
import { tableTaken, tableWith } from './movedTables'
import { hasJoined, isChanged, joined, joinedSearch, ownSearch, placeSearch, type Taken } from './takenParagraphs'
import { isTable, madeOfBoth, paragraphReader, textWith, type Written, writtenAs } from './wordsOfBoth'

const linesIn = (paragraphs: readonly Written[]) => paragraphs.map(({ words }) => words)

/** Of a paragraph, the editor may have taken only the end. */
const takenBy = (edit: SuggestedEdit) => (linesBrought(edit).length > 0 ? passagesTaken(edit) : linesTaken(edit))

/** For each of his paragraphs, those that come in its place, as they begin with words of it. */
function inHisPlaces(his: readonly Written[], both: readonly string[]): string[][] {
  const has = his.map(({ words }) => hasMostOf(words))
  const places = his.map((): string[] => [])
  let at = 0
  for (const line of both) {
    const [beginning = ''] = line.split(SENTENCE_GAP)
    at = Math.max(
      at,
      has.findIndex((isHere) => isHere(beginning)),
    )
    places[at]?.push(line)
  }
  return places
}

interface Cut {
  edit: SuggestedEdit
  quoted: readonly Taken[]
}

type ParagraphsOf = (file?: string) => readonly Written[]

/** What the changes quote, with what the author has made of it. `missing` are the paragraphs that no page has any more. */
function quotedNow(
  both: BothBooks,
  edits: readonly SuggestedEdit[],
  { missing, paragraphsOf }: { missing: ReadonlySet<string>; paragraphsOf: ParagraphsOf },
): Cut[] {
  const { project, texts, copy } = both
  const changes = edits.filter(isChange)
  const blocksOf = cached((file: string) => pageBlocks(texts.get(file) ?? '', project.format))
  const quotedBy = ownSearch(both, edits, missing, blocksOf)
  // What ends a chapter goes with its end, and what she has made of the paragraphs of two new pages comes once.
  const isOnNewPage = newPageSearch(copy)
  const comesToNew = (line: string) => [line, ...line.split(SENTENCE_GAP).filter(isLong)].some(isOnNewPage)
  const together = new Set([...changes.flatMap(linesTaken).filter(comesToNew), undefined])
  const cuts = changes.map((edit): Cut => {
    const withHers = quotedBy(edit, together)
    const canGo = ({ own = [] }: Quoted) =>
      own.every((line) => writtenAs(paragraphsOf(edit.file), line) || tableWith(paragraphsOf(edit.file), [line]))
    const quoted = withHers.every(canGo) ? withHers : quotedBy(edit)
    const find = quoted.flatMap(({ own = [] }) => own).join(PARAGRAPH_BREAK)
    const isTold =
      quoted.every(({ own }) => own) && (!find || locateFind(blocksOf(edit.file ?? ''), find).status === 'placed')
    return { edit, quoted: quoted.map((one): Taken => ({ ...one, page: edit.page, file: edit.file, isTold })) }
  })
  const isJoined = joinedSearch(
    cuts.flatMap(({ quoted }) => quoted),
    (file) => linesIn(paragraphsOf(file)),
  )
  return cuts.map(({ edit, quoted }) => ({
    edit,
    quoted: quoted.map((one) => (isJoined(one) ? { ...one, own: [] } : one)),
  }))
}

/** The edits in the author's words, by id. Of what she has changed, only what `came` to a new page goes from its old one. */
function rebasedCuts(
  cuts: readonly Cut[],
  taken: readonly Taken[],
  came: ReadonlySet<Taken>,
  tableOf: (one: Taken) => Written | undefined,
): Map<string, Change> {
  const stays = (one: Taken) => isChanged(one) && !came.has(one)
  // The others of its cells would leave an empty table.
  const tables = new Set(
    cuts.flatMap(({ quoted }) => quoted.flatMap((one) => (one.isTaken && stays(one) && tableOf(one)) || [])),
  )
  const isInTable = (one: Taken) => tables.size > 0 && !came.has(one) && tables.has(tableOf(one) as Written)
  const goes = (one: Taken) => one.isTaken && !stays(one) && !isInTable(one)
  return new Map(
    cuts.flatMap(({ edit, quoted }): [string, Change][] => {
      const all = quoted.filter(({ isTaken }) => isTaken)
      // Where she has deleted all that it takes, nothing is left to decide.
      if (all.length > 0 && all.every((one) => came.has(one) && one.own?.length === 0))
        return [[edit.id, { find: '', replace: '' }]]
      const own = rebasedOn(
        edit,
        quoted.map((one) => ({ ...one, isTaken: goes(one) })),
      )
      return own && all.some((one) => goes(one) && taken.includes(one)) ? [[edit.id, own]] : []
    }),
  )
}

/**
 * The new pages with the paragraphs that the edits take from others as the author has them there. `rebased` are those edits in
 * her words, by id, `changed` the paragraphs of which that cannot be told, and `refused` the editor's where both have changed
 * the same words.
 */
export function withOwnParagraphs(both: BothBooks, edits: readonly SuggestedEdit[], pages: readonly ReviewPage[]) {
  const { project, texts, copy } = both
  const read = paragraphReader(project)
  const { bodyOf, withBody } = footnoteReader(project)
  const paragraphsOf = cached((file?: string) => read(bodyOf(texts.get(file ?? '') ?? '')))
  const paragraphsSent = cached((page: string) =>
    copy.flatMap(({ name, text }) => (samePageName(name, page) ? read(bodyOf(text)) : [])),
  )
  const goes = edits.filter(isChange).flatMap(takenBy)
  const changedOn = pages.map(changedSearch(goes, [...texts.values()]))
  const missing = new Set(changedOn.flat())
  const cuts = quotedNow(both, edits, { missing, paragraphsOf })

  const written = pages.map((page) => read(bodyOf(page.text)))
  const standing = written.flatMap((paragraphs) => paragraphs.filter(({ words }) => words))
  const lines = linesIn(standing)
  const areHere = pages.map(({ text }) => hasMostOf(text))
  const all = cuts.flatMap(({ quoted }) => quoted.filter(({ isTaken }) => isTaken))
  const placesOf = placeSearch(lines, all)
  const asSent = ({ page, line }: Taken) => writtenAs(paragraphsSent(page), line) ?? { written: line, words: line }
  /** Also if only how it is written, such as in italics or as a heading. */
  const isRewritten = cached((one: Taken): boolean => {
    if (isChanged(one)) return true
    const hers = writtenAs(paragraphsOf(one.file), one.line)
    return !!hers && hers.written.trim() !== asSent(one).written.trim()
  })
  const isMoved = (one: Taken) =>
    missing.has(one.line) ||
    areHere.some((isHere) => isHere(one.line)) ||
    (isRewritten(one) && placesOf(one).length > 0)
  const taken = all.filter(isMoved)
  const isWithin = ({ line, file }: Taken) => paragraphsOf(file).some(({ words }) => words.includes(line))

  /** What both have made of paragraphs that belong together. Undefined if that cannot be told. */
  function comingAs(group: readonly Taken[], his: readonly Written[]) {
    const isGone = (one: Taken) => one.own?.length === 0 && !group.some((other) => hasJoined(other, one))
    const [gone, left] = [group.filter(isGone), group.filter((one) => !isGone(one))]
    /** Not where she has put it elsewhere, and written others in its place. */
    const isLeft = (one: Taken) => {
      // A short one may be reworded whole.
      if (missing.has(one.line) || !isLong(one.line)) return true
      if (isGone(one)) return !isWithin(one)
      return !one.own?.length || keptShare([one.line], one.own) >= LEAST_STANDING
    }
    const own = left.flatMap(({ own = [], file }) => own.map((line) => writtenAs(paragraphsOf(file), line)))
    const hers = own.flatMap((one) => one ?? [])
    const isTold = hers.length === own.length && group.every(isLeft) && left.every(({ isTold }) => isTold)
    if (his.length === 0 || his.some(isTable) || !isTold) return undefined
    return madeOfBoth({ sent: left.map(asSent), gone: gone.map(asSent), his, hers }, read)
  }

  const now = new Map<Written, readonly string[]>()
  const [came, refused] = [new Set<Taken>(), new Set<string>()]
  const ofChanged = hasMostOf([...new Set(taken.filter(isChanged).flatMap(placesOf))].map((at) => lines[at]).join('\n'))
  const areJoined = (one: Taken, other: Taken) =>
    hasJoined(one, other) || hasJoined(other, one) || placesOf(one).some((at) => placesOf(other).includes(at))
  const involved = taken.filter((one) => isRewritten(one) || ofChanged(one.line))
  for (const group of joined(involved, areJoined)) {
    const places = [...new Set(group.flatMap(placesOf))].sort((a, b) => a - b)
    const his = places.flatMap((index) => standing[index] ?? [])
    const coming = group.some(isRewritten) ? comingAs(group, his) : undefined
    if (!coming) continue
    const { both } = coming
    for (const one of group) came.add(one)
    for (const words of coming.refused) refused.add(words)
    const inPlaces = both.length === his.length ? both.map((one) => (one ? [one] : [])) : inHisPlaces(his, both)
    for (const [k, place] of his.entries()) now.set(place, inPlaces[k] ?? [])
  }

  for (const his of standing.filter(isTable)) {
    const table = tableTaken(his, all, { paragraphsSent, paragraphsOf })
    for (const cell of table?.cells ?? []) came.add(cell)
    if (table) now.set(his, table.both)
  }
  function placeOf(one: Taken): Written | undefined {
    const [at = -1, second] = placesOf(one)
    return second === undefined ? standing[at] : undefined
  }
  for (const paragraphs of written) {
    const places = paragraphs.filter((one) => one.words && now.get(one)?.length !== 0)
    const coming = inHerOrder(places, all, placeOf).map((one) => ({ one, as: now.get(one) ?? [one.written.trim()] }))
    for (const [k, place] of places.entries()) if (coming[k] && coming[k].one !== place) now.set(place, coming[k].as)
  }
  const tableOf = ({ own = [], file }: Taken) => tableWith(paragraphsOf(file), own)
  const told = new Set([...came].map(({ line }) => line))
  const left = taken.filter((one) => !came.has(one) && !one.own?.includes(one.line))
  const others = [...texts.values(), ...copy.flatMap(({ isNew, text }) => (isNew ? [] : text))]
  const planned = pages.map((page, k) => {
    const paragraphs = written[k] ?? []
    const { text: ownText, dropped } = withBody(page.text, textWith(paragraphs, now, project))
    const isOnPage = (one: Taken) =>
      placesOf(one).some((at) => paragraphs.includes(standing[at] as Written)) || areHere[k]?.(one.line)
    const changed = [
      ...(changedOn[k] ?? []).filter((line) => !told.has(line)),
      ...left.flatMap((one) => (isOnPage(one) ? one.line : [])),
    ]
    return {
      page: ownText === page.text ? page : { ...page, ownText },
      changed: [...new Set(changed)],
      refused: [
        ...[...refused].filter((words) => paragraphs.some((one) => one.words === words)),
        ...dropped.filter((words) => !others.some((text) => text.includes(words))),
      ],
    }
  })
  return { planned, rebased: rebasedCuts(cuts, taken, came, tableOf) }
}
