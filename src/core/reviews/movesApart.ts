// What moves words to another page is one decision with what brings them there. So it is a change of its own, apart from the
// corrections beside it.

import type { Moved } from '../../shared/reviews/merge/mergedBook'
import { textsIn } from '../../shared/reviews/merge/passages'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { alignedStretches } from '../../shared/reviews/text/align'
import { commonEnds } from '../../shared/reviews/text/lcs'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { bareText, hasMostOf, isLong } from '../../shared/reviews/text/phrases'

/** Returns the pages from which a paragraph has come, or to which it goes, if all of it does. */
function placesOf(passages: readonly (readonly [words: string, page: number])[]): (line: string) => string | undefined {
  const known = new Map(
    passages.flatMap(([words, page]) => textsIn(words).map((sentence) => [sentence, page] as const)),
  )
  return (line) => {
    const pages = new Set(textsIn(line).map((sentence) => known.get(sentence)))
    return pages.has(undefined) ? undefined : [...pages].join()
  }
}

/** A page is named after its title. Two pages that exchange theirs move no words. */
export const isTitle = ({ page, find, replace }: SuggestedEdit) =>
  [find, replace].every((text) => linesOf(text).length < 2) &&
  [find, replace].some((text) => bareText(text) === bareText(page))

/**
 * A page's changes, with those apart that take whole paragraphs to other pages, and that bring them. `own` are the paragraphs that
 * the author has there.
 */
export function withMovesApart(
  edits: readonly SuggestedEdit[],
  page: number,
  moved: readonly Moved[],
  own: Lines,
): SuggestedEdit[] {
  const text = own.join('\n')
  const isAlone = (line: string) => text.indexOf(line) === text.lastIndexOf(line)
  const far = moved.filter(({ from, to }) => from !== to)
  const goes = placesOf(far.flatMap(({ from, to, hers }) => (from === page ? [[hers, to] as const] : [])))
  const comes = placesOf(far.flatMap(({ from, to, now }) => (to === page ? [[now, from] as const] : [])))
  const moves = ({ find, replace }: SuggestedEdit) =>
    linesOf(find).some((line) => goes(line) !== undefined) || linesOf(replace).some((line) => comes(line) !== undefined)
  return edits.flatMap((edit) => {
    const isWhole = edit.style !== undefined || isTitle(edit) || !moves(edit)
    const parts = isWhole ? [] : partsOf(linesOf(edit.find), linesOf(edit.replace), { own, goes, comes, isAlone })
    if (parts.length < 2) return edit
    return parts.map(([find, replace], index) => ({
      ...edit,
      id: index === 0 ? edit.id : crypto.randomUUID(),
      find: find.join(PARAGRAPH_BREAK),
      replace: replace.join(PARAGRAPH_BREAK),
    }))
  })
}

type Lines = readonly string[]

interface Moving {
  own: Lines
  goes: ReturnType<typeof placesOf>
  comes: ReturnType<typeof placesOf>
  /** Whether the page has these words once. */
  isAlone: (line: string) => boolean
}

/** What comes, the rest, and what goes. Nothing where a new paragraph has some of the old words, too. */
function partsOf(was: Lines, now: Lines, { own, goes, comes, isAlone }: Moving) {
  const left = new Set(was)
  const stood = hasMostOf(was.join('\n'))
  const stretches = alignedStretches([...was], [...now]).map(({ kind, gone, came }) => {
    const [old, others] = [was.slice(...gone), now.slice(...came)]
    const isMove = kind !== 'same' && others.some((line) => !left.has(line) && comes(line) !== undefined)
    // New paragraphs that stand together come together, or they would lose their order.
    const coming = !isMove ? [] : kind === 'unaligned' ? others : others.filter((line) => comes(line) !== undefined)
    const isMixed = isMove && coming.some((line) => comes(line) === undefined && stood(line))
    return { old, others, coming, isMixed }
  })
  // What he has only copied to another page stays, if corrected.
  const stays = hasMostOf(now.join('\n'))
  const placeOf = (line = '') => (stays(line) ? undefined : goes(line))
  const isGoing = (line: string) => placeOf(line) !== undefined
  // Nothing else would tell the place of what comes.
  const isExchange = was.every(isGoing) && stretches.some(({ coming }) => coming.length > 0)
  if (isExchange || stretches.some(({ isMixed }) => isMixed)) return []
  // What gives way to a paragraph from elsewhere goes as that comes: cut before, it could not tell its place.
  const isReplaced = (coming: Lines) => (line: string) => coming.length === 0 || isGoing(line)
  const withComing = stretches.flatMap(({ old, coming }) => [...coming, ...old.filter(isReplaced(coming))])
  const withRest = stretches.flatMap(({ old, others, coming }) => [
    ...others.filter((line) => !coming.includes(line)),
    ...old.filter((line) => coming.length > 0 || isGoing(line)),
  ])
  const runs = was.reduce<number[][]>((all, line, index) => {
    const last = all.at(-1)
    if (!isGoing(line)) return all
    if (last?.at(-1) === index - 1 && placeOf(was[index - 1]) === placeOf(line)) last.push(index)
    else all.push([index])
    return all
  }, [])
  const at = own.findIndex((_, start) => was.every((line, index) => line === own[start + index]))
  const [before, behind] = at < 0 ? [[], []] : [own.slice(0, at), own.slice(at + was.length)]
  const tellsPlace = (line: string) => isLong(line) && goes(line) === undefined
  /** With no more of the page than tells the place. The author may have written between the rest, or have cut of it. */
  function withNearest(lines: Lines): [Lines, Lines] {
    const [old, made] = [
      [...before, ...was, ...behind],
      [...before, ...lines, ...behind],
    ]
    const { head, tail } = commonEnds(old, made)
    const [first, next] = [
      old.slice(0, head).findLastIndex(tellsPlace),
      old.slice(old.length - tail).findIndex(tellsPlace),
    ]
    const start = first < 0 ? Math.min(head, before.length) : first
    const left = next < 0 ? Math.min(tail, behind.length) : tail - next - 1
    return [old.slice(start, old.length - left), made.slice(start, made.length - left)]
  }
  // What goes needs no other words to tell its place, unless it stands there twice.
  const goings = runs.map((run): [Lines, Lines] => {
    const lines = run.map((index) => was[index] ?? '')
    return lines.some(isAlone) ? [lines, []] : withNearest(was.toSpliced(run[0] ?? 0, run.length))
  })
  const others = [withComing, withRest].filter((lines) => lines.join('\n') !== was.join('\n'))
  return [...others.map(withNearest), ...goings]
}
