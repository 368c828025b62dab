// Which changes of paragraphs make one edit, so that it has its place on the page.

import type { Span } from './align'
import type { PageParagraph, Step } from './pageSteps'

/** How well an edit can be placed. Each fit has what the ones before it have. */
export const FIT = {
  none: 0,
  /** It has one place on the author's page. */
  placed: 1,
  /** It has none once the review is accepted, so opening the review again cannot repeat it. */
  idempotent: 2,
  /** Its replacement stands nowhere else. Otherwise it would look made once the author has changed the same words. */
  distinct: 3,
}

/** How many neighbouring paragraphs a find may include in order to be unique. */
export const MAX_CONTEXT = 3

/**
 * The steps that each edit covers, in order and never overlapping, for the page shows only one of two edits that
 * overlap. An addition that nothing can be tied to is left as a span of its own.
 */
export function editSpans(steps: Step[], now: PageParagraph[], fitOf: (span: Span) => number): Span[] {
  const spans: Span[] = []
  const covered = () => spans.at(-1)?.[1] ?? 0
  for (const [index, { kind }] of steps.entries()) {
    if (kind === 'same' || index < covered()) continue
    // Nearly every change needs no context.
    if (kind !== 'add' && fitOf([index, index + 1]) === FIT.distinct) {
      spans.push([index, index + 1])
      continue
    }
    let span: Span = [index, index + 1]
    let best = FIT.none
    for (const candidate of spansAround(index, steps, now, spans.slice(-MAX_CONTEXT))) {
      const fit = keepsSides(candidate, steps, now) ? fitOf(candidate) : FIT.none
      if (fit > best) span = candidate
      best = Math.max(fit, best)
      if (fit === FIT.distinct) break
    }
    while (covered() > span[0]) spans.pop()
    spans.push(span)
  }
  return spans
}

/** The candidates for the edit of one step, the best first: as little context, and untouched neighbours before changed ones. */
function spansAround(index: number, steps: Step[], now: PageParagraph[], earlier: Span[]): Span[] {
  const isAddition = steps[index]?.kind === 'add'
  // In one edit with a new heading, a new paragraph could be taken for that.
  const isBelowHeading = isAddition && now[(steps[index]?.came[0] ?? 0) - 1]?.heading
  const covered = earlier.at(-1)?.[1] ?? 0
  const choices: { span: Span; rank: number }[] = []
  for (let back = 0; back <= Math.min(MAX_CONTEXT, index); back++) {
    // An earlier edit is taken in whole or not at all.
    const start = earlier.find(([from, to]) => from <= index - back && index - back < to)?.[0] ?? index - back
    for (let on = 0; back + on <= MAX_CONTEXT && index + on < steps.length; on++) {
      const takesEarlier = start < covered
      const takesLater = steps.slice(index + 1, index + on + 1).some(({ kind }) => kind !== 'same')
      // An addition is tied to what comes before it whenever it can be.
      const rank = takesEarlier && isBelowHeading ? 3 : takesEarlier || takesLater ? 2 : isAddition && on > 0 ? 1 : 0
      choices.push({ span: [start, index + on + 1], rank: rank * (MAX_CONTEXT + 1) + back + on })
    }
  }
  return choices
    .reverse()
    .sort((a, b) => a.rank - b.rank)
    .map(({ span }) => span)
}

/**
 * Accepting puts a new paragraph right behind the one before it if the find has that one, else right before the next.
 * That must be on the side of a picture, and in the cell, where the editor typed it.
 */
function keepsSides([start, end]: Span, steps: Step[], now: PageParagraph[]): boolean {
  return steps.slice(start, end).every(({ kind, came, leads }, index) => {
    if (kind !== 'add') return true
    const [first, next] = [now[came[0]], now[came[1]]]
    return index > 0 ? !(first?.walled || (leads && first?.apart)) : !next?.walled && (leads || !next?.apart)
  })
}
