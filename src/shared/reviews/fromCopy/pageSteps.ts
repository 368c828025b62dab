// What became of each paragraph of a page that an editor has changed.

import { movesBetween, shareWords } from '../merge/movedTogether'
import { alignedStretches, type Span, type Stretch } from '../text/align'
import { OBJECT } from '../text/locate'
import { wordsIn } from '../text/phrases'
import { cellBorders, type TableCell } from './tableCells'

export interface PageParagraph {
  /** Trimmed and not empty, with `OBJECT` for each inline object. */
  text: string
  /** What a line without words holds, such as “{{author}}”. As texts, two such lines are alike. */
  holds?: string
  note?: boolean
  heading?: boolean
  /** A picture, page break or rule stands before it, or a list, quotation or table begins or ends there. */
  apart?: boolean
  /** A table's cell begins or ends before it, so it is `apart` too. */
  walled?: boolean
  cell?: TableCell
}

/** What became of some paragraphs. The spans index the two pages' paragraphs, without Notes. */
export interface Step {
  kind: 'same' | 'change' | 'cut' | 'add'
  gone: Span
  came: Span
  /** The addition belongs to the paragraph after it, not to the one before. */
  leads?: boolean
}

/** As texts, all lines without words are alike. */
export const keyOf = ({ holds, text }: PageParagraph) => holds ?? text
export const keysOf = (paragraphs: PageParagraph[]) => paragraphs.map(keyOf)

/** The steps cover both pages from start to end. */
export function stepsBetween(was: PageParagraph[], now: PageParagraph[]): Step[] {
  const reworded = newHeadings(was, now)
  const base = keysOf(was).map((key, index) => reworded.get(index) ?? key)
  const stretches = stretchesBetween(was, now, base)
  const moved = movedParagraphs(was, now, stretches)
  const parted = stretches.flatMap((stretch) => withoutMovedEnds(was, now, stretch, moved))
  const steps = parted.flatMap(({ kind, gone, came }): Step[] => {
    if (kind === 'same') return [{ kind: reworded.has(gone[0]) ? 'change' : 'same', gone, came }]
    const [[i, nextI], [j, nextJ]] = [gone, came]
    const sides = [was.slice(i, nextI), now.slice(j, nextJ)] as const
    if (!sides.flat().some((paragraph) => moved.has(paragraph))) {
      if (kind === 'changed' && !areUnlike(...sides)) return [{ kind: 'change', gone, came }]
      if (areInPlace(...sides)) {
        // Of three rewritten as two, none stands for another. One made without the rest would tell the story twice.
        const last = nextI - i === nextJ - j ? nextI - i - 1 : 0
        return Array.from({ length: last + 1 }, (_, k) => ({
          kind: 'change',
          gone: [i + k, k < last ? i + k + 1 : nextI],
          came: [j + k, k < last ? j + k + 1 : nextJ],
        }))
      }
    }
    // What was typed below a picture belongs to the paragraph that follows, not to the one above the picture.
    const below = now[nextJ] && !now[nextJ].apart ? now.slice(j, nextJ).findLastIndex(({ apart }) => apart) : -1
    const leading = i === 0 && j === 0 ? j : below < 0 ? nextJ : j + below
    const steps: Step[] = []
    if (j < leading) steps.push({ kind: 'add', gone: [i, i], came: [j, leading] })
    for (let cut = i; cut < nextI; cut++) {
      const last = cut > i && was[cut - 1]?.walled && was[cut]?.walled ? steps.pop() : undefined
      steps.push({ kind: 'cut', gone: [last?.gone[0] ?? cut, cut + 1], came: [leading, leading] })
    }
    if (leading < nextJ) steps.push({ kind: 'add', gone: [nextI, nextI], came: [leading, nextJ], leads: true })
    return steps
  })
  return withMovedBorders(was, now, steps)
}

/** Enough letters at an end of two paragraphs to take one for the other, corrected. Comparing all of them takes long. */
const ALIKE_AT_END = 12

/** Two that stand for each other for no better reason than that both are alone there. */
function areUnlike(gone: PageParagraph[], came: PageParagraph[]): boolean {
  if (gone.length + came.length > 2) return false
  const [old, own] = [gone, came].map((side) => side[0]?.text ?? '') as [string, string]
  const isAlike = old.startsWith(own.slice(0, ALIKE_AT_END)) || old.endsWith(own.slice(-ALIKE_AT_END))
  return !isAlike && !shareWords(own, old)
}

/**
 * Those that have come from elsewhere on the page, or gone there. As one change with what stands in their place now, the
 * author could not have the one without the other, nor write in either.
 */
function movedParagraphs(was: PageParagraph[], now: PageParagraph[], stretches: readonly Stretch[]) {
  // One for one, as changes of words, they keep their place in a table, their looks and what stands among their words.
  const isBound = ({ heading, walled, text }: PageParagraph) => heading || walled || text.includes(OBJECT)
  const unlike = stretches.flatMap(({ kind, ...spans }) => {
    if (kind === 'same') return []
    const [gone, came] = [was.slice(...spans.gone), now.slice(...spans.came)]
    const areBound = gone.length === came.length && [...gone, ...came].some(isBound)
    return !areBound && (kind === 'unaligned' || areUnlike(gone, came)) ? { gone, came } : []
  })
  if (!unlike.some(({ gone, came }) => gone.length > 0 && came.length > 0)) return new Set<PageParagraph>()
  const changes = unlike.flatMap((stretch) => [
    ...stretch.gone.map((paragraph) => ({ find: paragraph.text, replace: '', paragraph, stretch })),
    ...stretch.came.map((paragraph) => ({ find: '', replace: paragraph.text, paragraph, stretch })),
  ])
  const moves = movesBetween(changes).filter(
    ([{ find, stretch }, { replace, ...bringer }]) =>
      stretch !== bringer.stretch && (find === replace || shareWords(find, replace)),
  )
  return new Set(moves.flat().map(({ paragraph }) => paragraph))
}

/** What moved from or to one end of a stretch is no part of what was rewritten there. */
function withoutMovedEnds(
  was: PageParagraph[],
  now: PageParagraph[],
  { kind, gone, came }: Stretch,
  moved: ReadonlySet<PageParagraph>,
): Stretch[] {
  const staying = (side: PageParagraph[], [start, end]: Span): Span => {
    const stays = side.slice(start, end).map((paragraph) => !moved.has(paragraph))
    return stays.includes(true) ? [start + stays.indexOf(true), start + stays.lastIndexOf(true) + 1] : [end, end]
  }
  const [i, j] = [staying(was, gone), staying(now, came)]
  if (i[0] === i[1] || j[0] === j[1]) return [{ kind, gone, came }]
  const parts: [Span, Span][] = [
    [
      [gone[0], i[0]],
      [came[0], j[0]],
    ],
    [i, j],
    [
      [i[1], gone[1]],
      [j[1], came[1]],
    ],
  ]
  return parts.flatMap(([gone, came]) => (gone[0] < gone[1] || came[0] < came[1] ? { kind, gone, came } : []))
}

/** Where words went from one paragraph to the next, both are one change. */
function withMovedBorders(was: PageParagraph[], now: PageParagraph[], steps: Step[]): Step[] {
  const result: Step[] = []
  for (const step of steps) {
    const last = result.at(-1)
    if (last && last.kind !== 'same' && step.kind !== 'same' && isBorderMoved(was, now, last, step))
      result[result.length - 1] = {
        kind: 'change',
        gone: [last.gone[0], step.gone[1]],
        came: [last.came[0], step.came[1]],
      }
    else result.push(step)
  }
  return result
}

/** Whether the words on both sides of the border between two steps stand side by side on the other page, but not there. */
function isBorderMoved(was: PageParagraph[], now: PageParagraph[], first: Step, next: Step): boolean {
  const wordsOf = (paragraphs: PageParagraph[]) => paragraphs.flatMap(({ text }) => wordsIn(text))
  const old = [wordsOf(was.slice(...first.gone)), wordsOf(was.slice(...next.gone))] as const
  const current = [wordsOf(now.slice(...first.came)), wordsOf(now.slice(...next.came))] as const
  // What a paragraph loses at its end has not gone to the next one if that begins as before.
  if (old[0].at(-1) === current[0].at(-1) || old[1][0] === current[1][0]) return false
  // The last word of a title may well end the sentence below it, but two do so seldom.
  const areJoined = ([before, behind]: typeof old, others: typeof old) =>
    before.length > 0 &&
    behind.length > 0 &&
    ` ${others.flat().join(' ')} `.includes(` ${[...before.slice(-2), ...behind.slice(0, 2)].join(' ')} `)
  return areJoined(old, current) || areJoined(current, old)
}

/** Parted where a table's cells are, lest words of one cell stand for those of another. */
function stretchesBetween(was: PageParagraph[], now: PageParagraph[], base: string[]) {
  const keys = keysOf(now)
  const borders = cellBorders({ paragraphs: was, keys: base }, { paragraphs: now, keys })
  let [i, j] = [0, 0]
  return [...borders, [was.length, now.length] as const].flatMap(([nextI, nextJ]) => {
    const [startI, startJ] = [i, j]
    ;[i, j] = [nextI, nextJ]
    const behind = ([from, to]: Span, start: number): Span => [start + from, start + to]
    return alignedStretches(base.slice(startI, i), keys.slice(startJ, j), { pairLone: true, mayPart: true }).map(
      ({ kind, gone, came }) => ({ kind, gone: behind(gone, startI), came: behind(came, startJ) }),
    )
  })
}

/** The headings that the editor reworded, by index. Each must replace the old one, however unlike, to stay a heading. */
function newHeadings(was: PageParagraph[], now: PageParagraph[]): Map<number, string> {
  const [old, current] = [headingsOnlyIn(was, now), headingsOnlyIn(now, was)]
  return new Map(
    old.flatMap((index, k) => {
      const heading = now[current[k] ?? now.length]?.text
      return heading === undefined ? [] : [[index, heading] as const]
    }),
  )
}

function headingsOnlyIn(paragraphs: PageParagraph[], other: PageParagraph[]): number[] {
  const isGone = ({ heading, text }: PageParagraph) => heading && !other.some((one) => one.text === text)
  return paragraphs.flatMap((paragraph, index) => (isGone(paragraph) ? index : []))
}

/**
 * Whether paragraphs that share no words still take the place of others, as two short lines with a typo each do. Cut and added
 * again, a heading would come back as body text, and a table's cell not at all.
 */
function areInPlace(was: PageParagraph[], now: PageParagraph[]): boolean {
  if (was.length === now.length)
    return was.every(({ apart, walled }, k) => apart === now[k]?.apart && walled === now[k]?.walled)
  return [was, now].every((side) => side.length > 0 && side.slice(1).every(({ apart }) => !apart))
}
