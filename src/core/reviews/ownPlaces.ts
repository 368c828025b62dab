// What the author has made of the paragraphs that an edit quotes, told by their places on the page as it was sent. Their
// words would not do for a line such as “Yes.”, which may stand there twice.

import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { remarkFind } from '../../shared/reviews/fromCopy/remarks'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { heirsInPlace, type Span } from '../../shared/reviews/text/align'
import { isMostLeft, keptShare } from '../../shared/reviews/text/heirs'
import { commonEnds, lcsPairs } from '../../shared/reviews/text/lcs'
import { type Change, isSceneBreak, linesCut, linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { blocksOf, locateFind } from '../../shared/reviews/text/locate'
import { hasMostOf, LEAST_STANDING, phrasesOf, sharingSearch } from '../../shared/reviews/text/phrases'
import { cached, countLeading, groupBy } from '../../shared/values'
import type { BothBooks, CopyPage } from './copyPages'
import { samePageName } from './reviewedFiles'

/** A paragraph that an edit quotes. */
export interface Quoted {
  /** Empty for what only the author has there. */
  line: string
  isTaken: boolean
  /** What the author has in its place. Undefined where that cannot be told. */
  own?: string[]
  /** How many stood before it on its page, and how many do now. */
  order?: { page: object; sent: number; now: number }
}

/** Of each page, the paragraphs from the first to the last that the author has put before or behind another since. */
function exchanged<T extends Quoted>(taken: readonly T[]): T[] {
  const ordered = taken.flatMap((one) => (one.order ? { one, ...one.order } : []))
  return [...groupBy(ordered, ({ page }) => page).values()].flatMap((all) => {
    const asSent = all.toSorted((a, b) => a.sent - b.sent)
    const asNow = asSent.toSorted((a, b) => a.now - b.now)
    const { head, tail } = commonEnds(asSent, asNow)
    return asSent.slice(head, asSent.length - tail).map(({ one }) => one)
  })
}

/**
 * The editor's paragraphs with those that he has `taken` elsewhere in the order that the author has given them since, unless he
 * has changed that, too. `placeOf` gives the one that he has made of what he took.
 */
export function inHerOrder<Place, T extends Quoted>(
  his: readonly Place[],
  taken: readonly T[],
  placeOf: (one: T) => Place | undefined,
): Place[] {
  const orders = new Map(exchanged(taken).map((one) => [placeOf(one), one.order]))
  const runs: Place[][] = []
  let last: Quoted['order']
  for (const one of his) {
    const next = orders.get(one)
    if (last && next?.page === last.page && next.sent > last.sent) runs.at(-1)?.push(one)
    else runs.push([one])
    last = next
  }
  return runs.flatMap((run) => run.toSorted((a, b) => (orders.get(a)?.now ?? 0) - (orders.get(b)?.now ?? 0)))
}

/** Returns an edit's page as it was sent, and what the author has made of it, be it on a page of her own. */
function pageSearch({ project, texts, copy }: BothBooks) {
  const sentLines = new Set(copy.flatMap(({ accepted }) => accepted))
  const pagesIn = cached((file: string) => {
    const blocks = pageBlocks(texts.get(file) ?? '', project.format)
    // A tab may indent the paragraphs of a classic page.
    const written = blocks.filter(({ text }) => text.trim())
    const now = written.map(({ text }) => text.trim())
    const inTable = written.map((block) => block.inTable)
    const stands = new Set(now)
    return cached(({ accepted, file: sentFile }: CopyPage) => {
      const starts = groupBy([...accepted.keys()], (index) => accepted[index])
      const gone = accepted.filter((line) => !stands.has(line))
      // On a page of her own, she may have gone on with another chapter.
      const end: Span[] = file === sentFile ? [[now.length, now.length]] : []
      // What she has put there from another page is nothing that she has made of this one's.
      const isOther = (line: string, k: number) => line !== accepted[k] && sentLines.has(line)
      const inPlace = heirsInPlace(accepted, now).map((heir, k) =>
        heir && now.slice(...heir).some((line) => isOther(line, k)) ? undefined : heir,
      )
      return { accepted, starts, sentLines, gone, blocks, now, inTable, heirs: [...inPlace, ...end] }
    })
  })
  return ({ page, file }: SuggestedEdit) => {
    const isOwn = !copy.some((one) => one.file === file)
    const sent = copy.find((one) => samePageName(one.name, page) && (isOwn || one.file === file))
    return file && sent && !sent.isNew ? pagesIn(file)(sent) : undefined
  }
}

type OwnPage = NonNullable<ReturnType<ReturnType<typeof pageSearch>>>

/**
 * Returns, for a remark whose words are gone, those that stand once on the author's page and end with what she has made of
 * its paragraph. Undefined if that cannot be told, or if she has written another in its place.
 */
export function remarkSearch(both: BothBooks) {
  const pageOf = pageSearch(both)
  const asBlocks = cached(blocksOf)
  return (remark: SuggestedEdit): string | undefined => {
    const { accepted = [], heirs = [], now = [] } = pageOf(remark) ?? {}
    const quoted = locateFind(asBlocks(accepted), remark.find)
    if (quoted.status !== 'placed') return undefined
    const about = countLeading(asBlocks(accepted), ({ pos }) => pos < quoted.at.to) - 1
    const [start, end] = heirs[about] ?? [0, 0]
    const isLeft = keptShare(accepted.slice(about, about + 1), now.slice(start, end)) >= LEAST_STANDING
    return isLeft ? remarkFind(asBlocks(now), end - 1) : undefined
  }
}

const standsOnce = ({ blocks }: OwnPage, lines: readonly string[]) =>
  locateFind(blocks, lines.join(PARAGRAPH_BREAK)).status === 'placed'

/** Some of the author's paragraphs, with as many beside them as tell their place. */
function toldSpan(page: OwnPage, [from, to]: Span): Span {
  const { now } = page
  let [start, end] = [from, to]
  while (!standsOnce(page, now.slice(start, end)) && end - start < now.length) {
    if (start > 0) start--
    else end++
  }
  return [start, end]
}

/** Where the paragraphs of a passage begin on the page as it was sent. Undefined if it had them more than once. */
function quotedAt({ accepted, starts }: OwnPage, was: readonly string[]): number | undefined {
  const isQuoted = (start: number) => was.every((line, k) => accepted[start + k] === line)
  const [start, second] = starts.get(was[0])?.filter(isQuoted) ?? []
  return second === undefined ? start : undefined
}

/** The places of what an edit cuts. Where they cannot be told, all that are like it. */
function cutPlaces(page: OwnPage, edit: Change): number[] {
  const [was, cut] = [linesOf(edit.find), linesCut(edit)]
  const at = quotedAt(page, was)
  if (at === undefined || cut.length === 0) return cut.flatMap((line) => page.starts.get(line) ?? [])
  const kept = new Set(lcsPairs(was, linesOf(edit.replace)).map(([index]) => index))
  return [...was.keys()].flatMap((k) => (kept.has(k) ? [] : at + k))
}

/**
 * Returns an edit in the author's words that adds paragraphs beside one that she has rewritten. However little is left of that,
 * hers stands between the same neighbours. What comes `fromElsewhere` has a place also if she has cut it: behind the nearest
 * one above that is left, or else before the next, as also where another comes between. None is left that one of the `edits`
 * takes.
 */
export function additionSearch(both: BothBooks, edits: readonly SuggestedEdit[]) {
  const pageOf = pageSearch(both)
  const stands = cached(({ now }: OwnPage) => hasMostOf(now.join('\n')))
  const takenFrom = cached(
    (page: OwnPage) => new Set(edits.flatMap((edit) => (pageOf(edit) === page ? cutPlaces(page, edit) : []))),
  )
  const additions = edits.filter((edit) => linesOf(edit.replace).length > linesOf(edit.find).length)
  return (edit: SuggestedEdit, fromElsewhere: boolean): Change | undefined => {
    const [was, wanted] = [linesOf(edit.find), linesOf(edit.replace)]
    const { head, tail } = commonEnds(was, wanted)
    const own = pageOf(edit)
    const [at, second] = own?.starts.get(was[0]) ?? []
    if (!own || at === undefined || second !== undefined || head + tail < was.length) return undefined

    const { accepted, heirs, now } = own
    const [start, end] = heirs[at] ?? [0, 0]
    const isBetween = now[start - 1] === accepted[at - 1] && now[end] === accepted[at + 1]
    const isRewritten = was.length === 1 && start < end && isBetween && now[start] !== was[0]
    // A scene break has no words that could stand there.
    const isThere = (line: string, k: number) =>
      isSceneBreak(line) ? heirs[at + k]?.[0] !== heirs[at + k]?.[1] : stands(own)(line)
    // Where no more than its title is left of the page, it is another one.
    const isCut = accepted.filter(stands(own)).length > 1 && !was.every(isThere)
    if (!(fromElsewhere ? isCut : isRewritten)) return undefined

    const taken = takenFrom(own)
    const isLeft = (_: string, k: number) => !taken.has(k) && (!heirs[k] || heirs[k][0] < heirs[k][1])
    const last = accepted.findLastIndex((line, k) => k < at + head && isLeft(line, k))
    const above = heirs[last]?.[1]
    const below = heirs[accepted.findIndex((line, k) => k >= at + head && isLeft(line, k))]?.[0]
    if (above !== undefined && below !== undefined && below < above) return undefined
    const between = accepted.slice(Math.max(last, 0), at + head)
    const isParted = additions.some(({ id, find }) => id !== edit.id && between.includes(linesOf(find).at(-1) ?? ''))
    // He has put them before a paragraph where none above could tell their place, as below a table.
    const isBelow = isParted || above === undefined || (head === 0 && below !== undefined)
    const place = isBelow ? below : above
    if (place === undefined) return undefined
    // Put before the first cell of a table, they would be in that.
    if (isBelow && (place !== start || start === end) && own.inTable[place]) return undefined
    const [from, to] = toldSpan(own, isBelow ? [place, place + 1] : [place - 1, place])
    const [before, behind] = [now.slice(from, place), now.slice(place, to)]
    const added = wanted.slice(head, wanted.length - was.length + head)
    return {
      find: [...before, ...behind].join(PARAGRAPH_BREAK),
      replace: [...before, ...added, ...behind].join(PARAGRAPH_BREAK),
    }
  }
}

/** Paragraphs that go together. Undefined stands for the end of their page. */
export type Together = ReadonlySet<string | undefined>

/** Paragraphs of the author's between two places. None if she may have moved others there, and corrected them. */
function writtenBetween({ now, sentLines, gone }: OwnPage, from = 0, to = from, own: string[] = []): string[] {
  const between = now.slice(from, to)
  const others = gone.filter((line) => !own.includes(line))
  if (between.some((line) => sentLines.has(line)) || others.some(hasMostOf(between.join('\n')))) return []
  // Of another, she may have left only a sentence.
  return between.some(hasMostOf(others.join('\n'))) ? [] : between
}

/** Where the author has a paragraph. What she has written between two that go `together` belongs to the first of them. */
function placeNow(page: OwnPage, at: number, together?: Together): Span | undefined {
  const { accepted, heirs } = page
  const [place, next] = heirs.slice(at, at + 2)
  if (!place) return together && sharedPlace(page, at, together)
  const areTogether = [accepted[at], accepted[at + 1]].every((line) => together?.has(line))
  return [place[0], place[1] + (areTogether ? writtenBetween(page, place[1], next?.[0]).length : 0)]
}

/** What she has written in the place of several that go together belongs to the first of them, too. */
function sharedPlace(page: OwnPage, at: number, together: Together): Span | undefined {
  const { accepted, heirs } = page
  const start = heirs.findLastIndex((heir, index) => heir && index < at) + 1
  const end = heirs.findIndex((heir, index) => heir && index > at)
  const [from = 0, to] = [heirs[start - 1]?.[1], heirs[end]?.[0]]
  const own = accepted.slice(start, end)
  const isTold = own.every((line) => together.has(line))
  const hers = writtenBetween(page, from, to, own)
  if (to === undefined || !isTold || hers.length === 0) return undefined
  return [at === start ? from : to, to]
}

/** Returns what an edit quotes if all it does is to take paragraphs. Those that go `together` with them may be of other edits. */
export function quoteSearch(both: BothBooks) {
  const pageOf = pageSearch(both)
  const rewrittenOn = cached(({ now, sentLines }: OwnPage) => {
    const rewritten = [...now.entries()].filter(([, line]) => !sentLines.has(line))
    return sharingSearch(rewritten, ([, line]) => phrasesOf(line))
  })
  /** Of one that she has moved and corrected. */
  function placeByWords(page: OwnPage, line: string): number | undefined {
    const like = [...rewrittenOn(page)(phrasesOf(line)).keys()].filter(([, own]) => isMostLeft([line], [own]))
    return like.length === 1 ? like[0]?.[0] : undefined
  }
  return (edit: SuggestedEdit, together?: Together): Quoted[] => {
    const [was, now] = [linesOf(edit.find), linesOf(edit.replace)]
    const kept = new Set(lcsPairs(was, now).map(([index]) => index))
    if (kept.size < now.length || kept.size === was.length) return []
    const own = pageOf(edit)
    const start = own && quotedAt(own, was)
    const isTold = own !== undefined && start !== undefined
    const quoted = was.map((line, k) => {
      const place = isTold ? placeNow(own, start + k, together) : undefined
      const isGone = !place || place[0] === place[1]
      const at = (isTold && isGone ? placeByWords(own, line) : undefined) ?? place?.[0]
      const order = own && at !== undefined ? { page: own, sent: (start ?? 0) + k, now: at } : undefined
      return { line, isTaken: !kept.has(k), place, own: place && own?.now.slice(...place), order }
    })
    return (own && amongOwn(own, quoted)) ?? quoted
  }
}

/**
 * Where the words that are quoted do not stand once on the author's page, side by side: what is taken, with what she has
 * between, and with as many of her paragraphs beside it as tell its place.
 */
function amongOwn(page: OwnPage, quoted: readonly (Quoted & { place?: Span })[]): Quoted[] | undefined {
  const { now } = page
  const isTogether = quoted.every(({ place }, k) => place && place[0] === (quoted[k - 1]?.place?.[1] ?? place[0]))
  const whole = quoted.flatMap(({ own = [] }) => own)
  if (isTogether && standsOnce(page, whole)) return undefined
  // In her order.
  const taken = quoted.filter(({ isTaken }) => isTaken).sort((a, b) => (a.place?.[0] ?? 0) - (b.place?.[0] ?? 0))
  const places = taken.flatMap(({ place }) => (place ? [place] : []))
  const [first, last] = [places[0]?.[0] ?? 0, places.at(-1)?.[1] ?? 0]
  if (places.length < taken.length || first === last) return undefined
  const between = (start: number, end: number): Quoted[] =>
    start < end ? [{ line: '', isTaken: false, own: now.slice(start, end) }] : []
  const [from, to] = toldSpan(page, [first, last])
  const among = taken.flatMap((one, k) => [...between(places[k - 1]?.[1] ?? from, places[k]?.[0] ?? from), one])
  return [...among, ...between(last, to)]
}

/** What such an edit does in the author's words. Undefined if that is the same, or if they cannot be told. */
export function rebasedOn(edit: Change, quoted: readonly Quoted[]): Change | undefined {
  const textOf = (lines: readonly Quoted[]) => lines.flatMap(({ own = [] }) => own).join(PARAGRAPH_BREAK)
  const [find, replace] = [textOf(quoted), textOf(quoted.filter(({ isTaken }) => !isTaken))]
  const isSame = find === replace || find === linesOf(edit.find).join(PARAGRAPH_BREAK)
  return isSame || quoted.some(({ own }) => !own) ? undefined : { find, replace }
}
