// The italics of a suggestion while the author writes around them: where they begin and end are signs in what it puts
// in, which keep their places as words do.

import { type Italics, withItalics } from '../../../shared/reviews/text/emphasis'

const [BEGIN, END] = ['\ue002', '\ue003']
const ENDS = new RegExp(`[${BEGIN}${END}]`, 'g')

export function withEnds(text: string, italics: readonly Italics[]): string {
  return withItalics(text, italics, [BEGIN, END])
}

export function withoutEnds(text: string): string {
  return text.replace(ENDS, '')
}

/** Without those of which no word is left. */
export function italicsIn(text: string): Italics[] {
  const ranges: Italics[] = []
  for (const { index } of text.matchAll(ENDS)) {
    const at = withoutEnds(text.slice(0, index)).length
    if (text[index] === BEGIN) ranges.push({ start: at, end: at })
    else Object.assign(ranges.at(-1) ?? {}, { end: at })
  }
  return ranges.filter(({ start, end }) => start < end)
}
