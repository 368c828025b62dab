// Which of a page's edits can be shown, and which are in the page already.

import { cached, groupBy, groupsOf } from '../../values'
import { inOwnParagraphs } from '../merge/rebase'
import { type Edit, losesOrDoubles } from '../moves/moves'
import { movesOf } from '../moves/movesOnPage'
import { inWordsOfBoth, movedSearch } from '../moves/pageMoves'
import { isMostLeft, partsTaken } from '../text/heirs'
import { commonEnds } from '../text/lcs'
import { linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import { type FindPlace, findPlaces, locateFind, proseOf, type TextBlock } from '../text/locate'
import { hasMostOf, isLong, phrasesOf } from '../text/phrases'
import { additionsTo, withOwnLines } from './additions'
import { type Found, holds, judge, type Places, placesOf, standsCorrected } from './findEdit'

/** `move` is the same for edits that move words between them. All of those are placed, or none. */
export type Placement = Found & { move?: number }

/** When n edits share a find that occurs n times, each gets its place, in order. The keys are indexes of `edits`. */
function pairDuplicateFinds(blocks: readonly TextBlock[], edits: readonly Edit[]): Map<number, FindPlace> {
  const groups = groupBy([...edits.keys()], (index) => !edits[index]?.style && edits[index]?.find)
  const paired = new Map<number, FindPlace>()
  for (const [find, indexes] of groups) {
    if (!find || indexes.length < 2) continue
    const result = locateFind(blocks, find)
    if (result.status !== 'ambiguous' || result.each?.length !== indexes.length) continue
    for (const [k, place] of result.each.entries()) paired.set(indexes[k] ?? -1, place)
  }
  return paired
}

/**
 * One placement for each edit (not for remarks), all against the same text. Places may overlap.
 * Pass all of the page's edits together: only then is a moved paragraph not cut again when a review is reopened.
 * Edits that are made `inTurn` may build on each other.
 */
export function placeEdits(
  blocks: readonly TextBlock[],
  suggested: readonly Edit[],
  { inTurn = false } = {},
): Placement[] {
  // One change is often made in thousands of places, and each search goes through the whole page.
  const places = new Map<string, Places>()
  function search(edit: Edit): Places {
    const key = JSON.stringify([edit.find, edit.replace, edit.style])
    const found = places.get(key) ?? placesOf(blocks, edit)
    places.set(key, found)
    return found
  }

  const moves = movesOf(blocks, suggested)
  const inOwnWords = asCorrected(blocks, asSaved(suggested, moves, search), moves)
  const { edits, areLeftBy } = additionsTo(blocks, inOwnWords, suggested)
  const paired = pairDuplicateFinds(blocks, inTurn ? [] : edits)
  const ends = suggested.map((quoted, index): End => {
    const own = edits[index] ?? quoted
    const isMove = moves.has(index) || !!quoted.movesTo?.length
    const alone = isMove ? withoutNeighbours(own) : undefined
    const edit = alone && search(alone).result.status === 'placed' ? alone : own
    const found = judge(search(edit), paired.get(index))
    const isBetweenPages = !!(quoted.movesTo?.length || quoted.takenFrom?.length)
    // It has a place, but would leave words of hers behind, or bring back what she has cut or parted.
    const isChanged =
      found.status === 'placed' &&
      (areLeftBy(edit, found) ||
        (isMove && (isOver(edit) || hasParted(edit, found.at))) ||
        (isBetweenPages && !!found.inPart))
    return { quoted, edit, found: isChanged ? { status: 'not_found' } : found }
  })
  return bothEndsOrNone(blocks, ends, withoutLikelyHalves(blocks, ends, inTurn), moves, inTurn)
}

/**
 * An edit that takes paragraphs away also quotes the one beside them if they come in elsewhere. The author may since have
 * written between the two, or have cut that one.
 */
function withoutNeighbours(edit: Edit): Edit | undefined {
  const [was, now] = [linesOf(edit.find), linesOf(edit.replace)]
  const { head, tail } = commonEnds(was, now)
  const taken = was.slice(head, was.length - tail).join(PARAGRAPH_BREAK)
  const isTold = head + tail === now.length && isLong(taken)
  return isTold ? { ...edit, find: taken, replace: '' } : undefined
}

/**
 * Among the words that the author had around them when she last saved the page, if they are there. What moves comes in the
 * words in which it goes.
 */
function asSaved(
  edits: readonly Edit[],
  moves: ReadonlyMap<number, number>,
  search: (edit: Edit) => Places,
): readonly Edit[] {
  const own = edits.map((edit) => {
    const saved = { ...edit, ...edit.rebased }
    return edit.rebased && search(saved).result.status === 'placed' ? saved : undefined
  })
  const changed = new Set(
    edits.flatMap(({ rebased }, index) => (rebased && !own[index] ? (moves.get(index) ?? []) : [])),
  )
  return edits.map((edit, index) => (changed.has(moves.get(index) ?? -1) ? edit : (own[index] ?? edit)))
}

/**
 * A paragraph that moves comes with what the author has corrected in it. She may have done so by accepting another editor's
 * change, while the move had no mark that could follow. What she has cut stays away, and the others move without it.
 */
function asCorrected(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  moves: ReadonlyMap<number, number>,
): readonly Edit[] {
  const endsOf = groupBy([...edits.keys()], (index) => moves.get(index))
  const stands = hasMostOf(proseOf(blocks).text)
  const correctedIn = cached((move: number) =>
    correctedLines(blocks, endsOf.get(move)?.flatMap((index) => edits[index] ?? []) ?? [], stands),
  )
  return edits.map((edit, index) => {
    const move = moves.get(index)
    return move === undefined ? edit : withOwnLines(edit, correctedIn(move))
  })
}

const inOrderOf = (text: string) => (a: string, b: string) => text.indexOf(a) - text.indexOf(b)

/**
 * By the paragraphs that the ends of a move take and bring, what the author has made of them. Those that she has cut are
 * empty: `stands` tells whether most of a paragraph is on the page.
 */
function correctedLines(
  blocks: readonly TextBlock[],
  ends: readonly Edit[],
  stands: (line: string) => boolean,
): Map<string, string> {
  const taken = ends.flatMap(linesTaken).map((line) => ({ page: '', line }))
  const brought = ends.flatMap(linesBrought)
  const placeOfMoved = movedSearch(brought, taken)
  const takenTo = groupBy(taken, placeOfMoved)
  const quoted = ends.flatMap(({ find, lookalikes = [] }) => [...linesOf(find), ...lookalikes])
  const ownOf = cached((line: string) => {
    const others = quoted.filter((other) => other !== line)
    return inOwnParagraphs(blocks, line, others)
  })

  /** What the editor has made of it, and of which paragraphs: he may have parted it, or joined others to it. */
  function movedWith(one: (typeof taken)[number]) {
    const parts = brought.filter((part) => one.line.includes(part)).sort(inOrderOf(one.line))
    if (parts.length > 1 && parts.join(' ') === one.line) return { was: [one.line], his: parts }
    const at = placeOfMoved(one)
    const his = at === undefined ? undefined : brought[at]
    if (his === undefined) return undefined
    const joined = takenTo.get(at)?.map(({ line }) => line) ?? []
    return { was: joined.sort(inOrderOf(his)), his: [his] }
  }

  const own = new Map<string, string>()
  for (const one of taken) {
    const { line } = one
    if (findPlaces(blocks, line).length > 0 || taken.some((other) => other !== one && other.line === line)) continue
    const moved = movedWith(one)
    if (!moved) continue
    const { was, his } = moved
    const hers = was.flatMap((line) => ownOf(line) ?? [])
    const both = hers.length === was.length ? inWordsOfBoth(was, his.join(PARAGRAPH_BREAK), hers) : undefined
    const words = his.length === 1 && both ? [both.join(PARAGRAPH_BREAK)] : both
    if (words?.length === his.length) {
      own.set(line, ownOf(line) ?? line)
      for (const [k, part] of his.entries()) own.set(part, words[k] ?? part)
    }
    // One of a few words may have been rewritten, and belong to those beside it.
    else if (his[0] === line && phrasesOf(line).length > 1 && !stands(line)) own.set(line, '')
  }
  return own
}

/**
 * Two changes that may move a sentence are decided one by one. But where the author has changed what one of them needs, or
 * has moved it herself, the other would lose or double it.
 */
function withoutLikelyHalves(blocks: readonly TextBlock[], ends: readonly End[], inTurn: boolean): Found[] {
  const lost = (inTurn ? withoutLater(blocks, ends) : ends).filter(({ edit, found }) => isLost(found) && !isOver(edit))
  const edits = ends.map(({ quoted }) => quoted)
  const likely = lost.length > 0 ? movesOf(blocks, edits, { orLikely: true }) : new Map<number, number>()
  const halves = new Set(lost.flatMap((end) => likely.get(ends.indexOf(end)) ?? []))
  return ends.map(({ found }, index) => {
    const isHalf = found.status === 'placed' && halves.has(likely.get(index) ?? -1)
    return isHalf ? { status: 'not_found' } : found
  })
}

/** Whether the author has cut all that it moves. */
const isOver = ({ find, replace }: Edit) => find === replace

/** Whether it cannot be made, or only in part. */
const isLost = (found: Found) => (found.status === 'placed' ? !!found.inPart : found.status !== 'accepted')

/** What moves would come back as the editor has parted it. */
function hasParted({ find, replace }: Edit, { original }: FindPlace): boolean {
  return find !== original && partsTaken(linesOf(find), linesOf(replace), linesOf(original))
}

/** An edit, and what was found of it. It may be one end of a move. */
interface End {
  /** As it was sent. In the author's words, it may have lost what she has taken elsewhere, and the other end brings. */
  quoted: Edit
  /** As it is searched for. */
  edit: Edit
  found: Found
}

/** Of edits that move words between them, one alone would lose or double those words. */
function bothEndsOrNone(
  blocks: readonly TextBlock[],
  all: readonly End[],
  found: readonly Found[],
  moves: ReadonlyMap<number, number>,
  inTurn: boolean,
): Placement[] {
  const placements: Placement[] = [...found]
  const moving = all.flatMap((end, index) => {
    const [own, move] = [found[index], moves.get(index)]
    return own && move !== undefined ? { ...end, found: own, index, move } : []
  })
  for (const tied of groupsOf(moving, ({ move }) => move)) {
    const ends = tied.filter(({ edit }) => !isOver(edit))
    const over = tied.filter(({ edit }) => isOver(edit))
    const together = foundTogether(blocks, ends, over, inTurn)
    for (const [k, { index, move }] of ends.entries()) placements[index] = { ...(together[k] as Found), move }
  }
  return placements
}

/** What the ends of one move are, given that all of them are placed, or none. What those that are `over` took stays away. */
function foundTogether(
  blocks: readonly TextBlock[],
  ends: readonly End[],
  over: readonly End[],
  inTurn: boolean,
): Found[] {
  const made = ends.flatMap(({ found }) => (found.status === 'accepted' ? (found.at ?? []) : []))
  const open = ends.flatMap(({ edit, found }) => (found.status === 'placed' && edit.replace ? found.at : []))
  const now = ends.map((end): End => {
    const { edit, found } = end
    // A cut whose words are only where another end has brought them.
    if (found.status === 'placed' && !edit.replace && made.some((place) => holds(place, found.at)))
      return { ...end, found: { status: 'accepted', at: found.at } }
    // The second half of a paragraph to be split stands before the next one already, until it is taken from the first.
    const { at, ifOpen } = found.status === 'accepted' ? found : {}
    const isSplitOff =
      at && ifOpen && open.some(({ from, to }) => from < at.from && at.from < to && to < ifOpen.at.from)
    return isSplitOff ? { ...end, found: ifOpen } : end
  })
  const statuses = new Set((inTurn ? withoutLater(blocks, now) : now).map(({ found }) => found.status))
  const placed = now.flatMap(({ quoted, found }) =>
    found.status === 'placed'
      ? { edit: quoted, own: { find: withoutHers(quoted, found.at.original), replace: found.replace } }
      : [],
  )
  const cut = over.map(({ quoted, edit }) => ({ edit: quoted, own: edit }))
  if (statuses.size === 1 && !losesOrDoubles([...placed, ...cut])) return now.map(({ found }) => found)
  // What looks made at one end only is like words that stood there before.
  const status = statuses.has('not_found') || over.length > 0 ? 'not_found' : 'ambiguous'
  return ends.map(() => ({ status }))
}

/** Whole paragraphs that the author has written beside those that go to a new page stand there too. */
function withoutHers({ find, standsOn }: Edit, own: string): string {
  const [was, now] = [linesOf(find), linesOf(own)]
  if (standsOn === undefined || now.length <= was.length) return own
  return now.filter((line) => was.some((one) => isMostLeft([one], [line]))).join(PARAGRAPH_BREAK)
}

/** Without the ends whose words only come with an earlier one. Nobody writes a line in order to cut it. */
function withoutLater(blocks: readonly TextBlock[], ends: readonly End[]): End[] {
  const newLines = new Set<string>()
  const isNew = (line: string) =>
    newLines.has(line) && findPlaces(blocks, line).length === 0 && !standsCorrected(blocks, line)
  return ends.filter(({ edit: { find, replace }, found }) => {
    const comesLater = found.status === 'not_found' && replace !== '' && linesOf(find).every(isNew)
    for (const line of linesOf(replace)) newLines.add(line)
    return !comesLater
  })
}
