// What moves words to another page is one decision with what brings them there. So it is a change of its own, apart from the
// corrections beside it.

import type { Moved } from '../../shared/reviews/merge/mergedBook'
import { sentencesOf } from '../../shared/reviews/merge/passages'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { alignedStretches } from '../../shared/reviews/text/align'
import { commonEnds } from '../../shared/reviews/text/lcs'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { bareText, isLong } from '../../shared/reviews/text/phrases'

const textsIn = (words: string) => sentencesOf([linesOf(words)]).map(({ text }) => text)

/** Returns whether a paragraph is made of these passages alone. */
function madeOf(passages: readonly string[]): (line: string) => boolean {
  const known = new Set(passages.flatMap(textsIn))
  return (line) => textsIn(line).every((sentence) => known.has(sentence))
}

/** A page is named after its title. Two pages that exchange theirs move no words. */
export const isTitle = ({ page, find, replace }: SuggestedEdit) =>
  [find, replace].some((text) => bareText(text) === bareText(page))

/** A page's changes, with those apart that take whole paragraphs to other pages, and that bring them. */
export function withMovesApart(
  edits: readonly SuggestedEdit[],
  page: number,
  moved: readonly Moved[],
): SuggestedEdit[] {
  const goes = madeOf(moved.flatMap(({ from, to, hers }) => (from === page && to !== page ? hers : [])))
  const comes = madeOf(moved.flatMap(({ from, to, now }) => (to === page && from !== page ? now : [])))
  return edits.flatMap((edit) => {
    const parts =
      edit.style === undefined && !isTitle(edit) ? partsOf(linesOf(edit.find), linesOf(edit.replace), goes, comes) : []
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

/** What comes, the rest, and what goes. Nothing where a new paragraph has some of the old words, too. */
function partsOf(was: Lines, now: Lines, goes: (line: string) => boolean, comes: (line: string) => boolean) {
  const left = new Set(was)
  const stretches = alignedStretches([...was], [...now]).map(({ kind, gone, came }) => {
    const [old, others] = [was.slice(...gone), now.slice(...came)]
    const isMove = kind !== 'same' && others.some((line) => !left.has(line) && comes(line))
    // New paragraphs that stand together come together, or they would lose their order.
    const coming = !isMove ? [] : kind === 'unaligned' ? others : others.filter(comes)
    const known = new Set(old.flatMap(textsIn))
    const isMixed = isMove && coming.some((line) => textsIn(line).some((sentence) => known.has(sentence)))
    return { old, others, coming, isMixed }
  })
  if (stretches.some(({ isMixed }) => isMixed)) return []
  const isGoing = (line: string) => !now.includes(line) && goes(line)
  const withComing = stretches.flatMap(({ old, coming }) => [...coming, ...old])
  const withRest = stretches.flatMap(({ old, others, coming }) => [
    ...others.filter((line) => !coming.includes(line)),
    ...old.filter(isGoing),
  ])
  const leaving = was.reduce<string[][]>((runs, line, index) => {
    if (!isGoing(line)) return runs
    const last = index > 0 && isGoing(was[index - 1] ?? '') ? runs.at(-1) : undefined
    if (last) last.push(line)
    else runs.push([line])
    return runs
  }, [])
  // What goes needs no other words to tell its place, unless it is a few.
  const goings: [Lines, Lines][] = leaving.every((lines) => lines.some(isLong))
    ? leaving.map((lines) => [lines, []])
    : [
        withNearest(
          was,
          was.filter((line) => !isGoing(line)),
        ),
      ]
  const others = [withComing, withRest].filter((lines) => lines.join('\n') !== was.join('\n'))
  return [...others.map((lines) => withNearest(was, lines)), ...goings]
}

/** With no more of what stays than tells the place. The author may have written between the rest, or have cut of it. */
function withNearest(was: Lines, now: Lines): [Lines, Lines] {
  const { head, tail } = commonEnds(was, now)
  const start = Math.max(0, was.slice(0, head).findLastIndex(isLong))
  const last = was.slice(was.length - tail).findIndex(isLong)
  const left = last < 0 ? 0 : tail - last - 1
  return [was.slice(start, was.length - left), now.slice(start, now.length - left)]
}
