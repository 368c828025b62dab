import { PARAGRAPH_BREAK } from '../text/lines'
import { type Sentence, type Side, sameSentences, sentencesOf } from './passages'

type Pages = readonly (readonly string[])[]

/**
 * What both have started from when he returns his copy again: the copy as he returned it last, with each sentence that he had cut
 * there and has put back since, if the author has kept it. `sent` are the pages as they were first.
 */
export function commonBase({ was, his, hers }: Record<Side, Pages>, sent: Pages): Pages {
  if (sent.length === 0) return was
  const [first, last, now, own] = [sent, was, his, hers].map((pages) => sentencesOf(pages)) as [
    Sentence[],
    Sentence[],
    Sentence[],
    Sentence[],
  ]
  const inLast = new Map(sameSentences(first, last))
  const stood = new Set(sameSentences(last, now).map(([, one]) => one))
  const inHis = new Set(sameSentences(first, now).flatMap(([one, other]) => (stood.has(other) ? [] : one)))
  const inHers = new Set(sameSentences(first, own).map(([one]) => one))
  /** By the sentence behind which they stand, or by the page that they begin. */
  const back = new Map<Sentence | number, Sentence[]>()
  let place: Sentence | number = 0
  for (const [index, one] of first.entries()) {
    if (one.page !== first[index - 1]?.page) place = one.page
    if (!inLast.has(one) && inHis.has(one) && inHers.has(one)) back.set(place, [...(back.get(place) ?? []), one])
    else place = inLast.get(one) ?? place
  }
  if (back.size === 0) return was
  const backAt = (place: Sentence | number) => back.get(place) ?? []
  const pages = was.map((_, page) => backAt(page))
  for (const one of last) pages[one.page]?.push(one, ...backAt(one))
  return pages.map((sentences) => {
    const lines: string[] = []
    for (const { text, lead } of sentences)
      if (lead === PARAGRAPH_BREAK || lines.length === 0) lines.push(text)
      else lines.push(lines.pop() + lead + text)
    return lines
  })
}
