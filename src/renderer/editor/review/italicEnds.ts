// The italics of a suggestion while the author writes around them: where they begin and end are signs in what it puts
// in, which keep their places as words do.

const [BEGIN, END] = ['\ue002', '\ue003']
const ENDS = new RegExp(`[${BEGIN}${END}]`, 'g')

export function withEnds(text: string, italics: readonly { start: number; end: number }[]): string {
  const mark = (marked: string, { start, end }: { start: number; end: number }) =>
    marked.slice(0, start) + BEGIN + marked.slice(start, end) + END + marked.slice(end)
  return italics.reduceRight(mark, text)
}

export function withoutEnds(text: string): string {
  return text.replace(ENDS, '')
}

export function beginsItalics(text: string): boolean {
  return text.endsWith(BEGIN)
}

/** Without those of which no word is left. */
export function italicsIn(text: string): { start: number; end: number }[] {
  const ranges: { start: number; end: number }[] = []
  for (const { index } of text.matchAll(ENDS)) {
    const at = withoutEnds(text.slice(0, index)).length
    if (text[index] === BEGIN) ranges.push({ start: at, end: at })
    else Object.assign(ranges.at(-1) ?? {}, { end: at })
  }
  return ranges.filter(({ start, end }) => start < end)
}
