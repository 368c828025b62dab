// Which changes of paragraphs make one edit, so that it has its place on the page.

import type { Span } from '../text/align'
import type { PageParagraph, Step } from './pageSteps'

/** How well an edit can be placed. Each fit has what the ones before it have. */
export const FIT = {
  none: 0,
  /** It has one place on the author's page. */
  placed: 1,
  /** It is a move, whose other end shows it as made. Or it joins one to what had better be decided apart. */
  moved: 2,
  /** It has none once the review is accepted, so opening the review again cannot repeat it. */
  idempotent: 3,
  /** Its replacement stands nowhere else. Otherwise it would look made once the author has changed the same words. */
  distinct: 4,
}

/** How many neighbouring paragraphs a find may include in order to be unique. */
export const MAX_CONTEXT = 3

/** The steps that an edit quotes, and those of them that it makes. The others stand there as they were sent. */
export interface EditSpan {
  quoted: Span
  made: Span
}

/** In order, and each step is made by one edit. An addition that nothing can be tied to is left as a span of its own. */
export function editSpans(
  steps: Step[],
  now: PageParagraph[],
  fitOf: (span: EditSpan, best?: number) => number,
): EditSpan[] {
  const spans: EditSpan[] = []
  const covered = () => spans.at(-1)?.made[1] ?? 0
  for (const [index, { kind }] of steps.entries()) {
    if (kind === 'same' || index < covered()) continue
    const own: Span = [index, index + 1]
    let span: EditSpan = { quoted: own, made: own }
    let best = FIT.none
    for (const candidate of spansAround(index, steps, now, spans.slice(-MAX_CONTEXT))) {
      const fit = keepsSides(candidate, steps, now) ? fitOf(candidate, best) : FIT.none
      if (fit > best) span = candidate
      best = Math.max(fit, best)
      if (fit === FIT.distinct) break
    }
    while (covered() > span.made[0]) spans.pop()
    spans.push(span)
  }
  return spans
}

/**
 * The candidates for the edit of one step, the best first: as little context, and untouched neighbours before changed ones.
 * Those are made along only where the edit cannot do without.
 */
function* spansAround(index: number, steps: Step[], now: PageParagraph[], earlier: EditSpan[]): Iterable<EditSpan> {
  // Most can be placed alone.
  yield { quoted: [index, index + 1], made: [index, index + 1] }
  const isAddition = steps[index]?.kind === 'add'
  // In one edit with a new heading, a new paragraph could be taken for that.
  const isBelowHeading = isAddition && now[(steps[index]?.came[0] ?? 0) - 1]?.heading
  const covered = earlier.at(-1)?.made[1] ?? 0
  const choices: { span: EditSpan; rank: number }[] = []
  for (let back = 0; back <= Math.min(MAX_CONTEXT, index); back++) {
    // An earlier edit is taken in whole or not at all.
    const start =
      earlier.find(({ made: [from, to] }) => from <= index - back && index - back < to)?.made[0] ?? index - back
    for (let on = back > 0 ? 0 : 1; back + on <= MAX_CONTEXT && index + on < steps.length; on++) {
      const takesEarlier = start < covered
      const takesLater = steps.slice(index + 1, index + on + 1).some(({ kind }) => kind !== 'same')
      const add = (quoted: Span, made: Span, rank: number) =>
        choices.push({ span: { quoted, made }, rank: rank * (MAX_CONTEXT + 1) + back + on })
      const all: Span = [start, index + on + 1]
      // An addition is tied to what comes before it whenever it can be.
      if (!takesEarlier && !takesLater) add(all, all, isAddition && on > 0 ? 1 : 0)
      else {
        add([index - back, index + on + 1], [index, index + 1], 2)
        add(all, all, takesEarlier && isBelowHeading ? 4 : 3)
      }
    }
  }
  for (const { span } of choices.reverse().sort((a, b) => a.rank - b.rank)) yield span
}

/**
 * Accepting puts a new paragraph right behind the one before it if the find has that one, else right before the next. Only if the
 * find has both does it leave the list or quotation that ends between them. So it comes on the side of a picture, and into the
 * cell, where the editor typed it.
 */
function keepsSides({ quoted, made }: EditSpan, steps: Step[], now: PageParagraph[]): boolean {
  return steps.slice(...made).every(({ kind, came, leads }, index) => {
    if (kind !== 'add') return true
    const [first, next] = [now[came[0]], now[came[1]]]
    const at = made[0] + index
    if (quoted[0] === at) return !next?.walled && (leads || !next?.apart)
    const hasBoth = at + 1 < quoted[1] || at + 1 === steps.length
    return !first?.walled && (!first?.apart || (hasBoth && !leads))
  })
}
