import { groupBy } from '../../values'
import { alignedStretches } from '../text/align'
import { type Side, sameSentences, sentencesOf, textOf } from './passages'

type Pages = readonly (readonly string[])[]

/** Of some paragraphs, those that stand among others, corrected or not: what of each does. */
function standing(paragraphs: Pages, others: Pages): Map<string, string> {
  const lines = paragraphs.flat()
  if (lines.length === 0) return new Map()
  const sentences = sentencesOf(paragraphs)
  const same = new Set(sameSentences(sentences, sentencesOf(others)).map(([one]) => one))
  const found = sentences.filter((one) => one.isPhrase && same.has(one))
  return new Map(
    [...groupBy(found, ({ paragraph }) => lines[paragraph] ?? '')].map(([line, all]) => [line, textOf(all)]),
  )
}

/**
 * The pages as he returned them last, with what he had cut, but has put back since: where she has kept that, it was never gone.
 * `sent` are the pages as they were first.
 */
export function withKept({ was, his, hers }: Record<Side, Pages>, sent: Pages): Pages {
  const [first, last] = [sent, was].map((pages) => new Set(pages.flat())) as [Set<string>, Set<string>]
  const kept = hers.map((lines) => lines.filter((line) => first.has(line) && !last.has(line)))
  const corrected = standing(
    kept,
    was.map((lines) => lines.filter((line) => !first.has(line))),
  )
  const back = standing(
    kept.map((lines) => lines.filter((line) => !corrected.has(line))),
    his.map((lines) => lines.filter((line) => !last.has(line))),
  )
  return was.map((lines, page) => {
    const own = [...(hers[page] ?? [])]
    if (!own.some((line) => back.has(line))) return lines
    return alignedStretches(own, [...lines]).flatMap(({ gone, came }) => [
      ...lines.slice(...came),
      ...own.slice(...gone).flatMap((line) => back.get(line) ?? []),
    ])
  })
}
