// What moves words to another page is one decision with what brings them there. So it is a change of its own, apart from the
// corrections beside it.

import type { Moved } from '../../shared/reviews/merge/mergedBook'
import { shareWords } from '../../shared/reviews/merge/movedTogether'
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
    const isWhole = isTitle(edit) || !moves(edit)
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

/** What comes from elsewhere, the rest, or lines in a row that go to the same place, by the index of the first. */
type Part = 'comes' | 'rest' | number

/** Of the old text or the new one. Its part of the edit takes it out or brings it, and what stays has none. */
interface Line {
  text: string
  isNew: boolean
  part?: Part
}

/** The parts of an edit, each as if it were made alone. Nothing where a new paragraph has some of the old words, too. */
function partsOf(was: Lines, now: Lines, { own, goes, comes, isAlone }: Moving): [Lines, Lines][] {
  // What he has only copied to another page stays, if corrected.
  const stays = hasMostOf(now.join('\n'))
  const places = was.map((line) => (stays(line) ? undefined : goes(line)))
  let first = 0
  const goings = places.map((place, index) => {
    if (place !== places[index - 1]) first = index
    return place === undefined ? undefined : first
  })
  const known = new Set(was)
  const isComing = (line: string) => !known.has(line) && comes(line) !== undefined
  const lines = alignedStretches([...was], [...now]).flatMap(({ kind, gone, came }): Line[] => {
    const [old, others] = [was.slice(...gone), now.slice(...came)]
    if (kind === 'same') return old.map((text) => ({ text, isNew: false }))
    // What gives way to a paragraph from elsewhere goes as that comes: cut before, it could not tell its place.
    const part: Part = others.some(isComing) ? 'comes' : 'rest'
    // New paragraphs that stand together come together, or they would lose their order.
    const partOf = (line: string) => (kind === 'unaligned' || isComing(line) ? part : 'rest')
    return [
      ...others.map((text) => ({ text, isNew: true, part: partOf(text) })),
      ...old.map((text, index) => ({ text, isNew: false, part: goings[gone[0] + index] ?? part })),
    ]
  })
  const coming = lines.flatMap(({ text, isNew, part }) => (isNew && part === 'comes' ? text : []))
  const stood = hasMostOf(was.join('\n'))
  if (coming.some((line) => !isComing(line) && stood(line))) return []

  const quoted = quotedIn(own, was, (line) => isLong(line) && goes(line) === undefined)
  const parts = new Set(lines.map(({ part }) => part))
  const apart = (['comes', 'rest', ...was.keys()] satisfies Part[])
    .filter((part) => parts.has(part))
    .map((part): [Lines, Lines] => {
      const taken = lines.flatMap((line) => (line.part === part && !line.isNew ? line.text : []))
      // What goes needs no other words to tell its place, unless it stands there twice.
      if (typeof part === 'number' && taken.some(isAlone)) return [taken, []]
      return quoted(lines.flatMap((line) => (line.isNew === (line.part === part) ? line.text : [])))
    })
  // Once the rest is made, only this would tell the place of what comes.
  const isKnown = (line: string) => now.some((one) => one === line || shareWords(line, one))
  const replaces = lines.some(({ part, isNew }) => part === 'comes' && !isNew)
  return parts.has('comes') && !replaces && !apart[0]?.[0].some(isKnown) ? [] : apart
}

/**
 * Returns what some lines of the page become, with no more of it than tells their place. The author may have written between the rest,
 * or have cut of it.
 */
function quotedIn(own: Lines, was: Lines, tellsPlace: (line: string) => boolean): (now: Lines) => [Lines, Lines] {
  const at = own.findIndex((_, start) => was.every((line, index) => line === own[start + index]))
  const [page, start] = at < 0 ? [was, 0] : [own, at]
  return (now) => {
    const made = page.toSpliced(start, was.length, ...now)
    const { head, tail } = commonEnds(page, made)
    const before = page.slice(0, head).findLastIndex(tellsPlace)
    const behind = page.slice(page.length - tail).findIndex(tellsPlace)
    const first = before < 0 ? Math.min(head, start) : before
    const left = behind < 0 ? Math.min(tail, page.length - start - was.length) : tail - behind - 1
    return [page.slice(first, page.length - left), made.slice(first, made.length - left)]
  }
}
