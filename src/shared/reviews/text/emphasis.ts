// Replacements from outside may carry Markdown emphasis. Italics are applied; bold never is.

/** From inside one word to inside another, as in "d*mn this d*mn sea": these asterisks stand for letters. */
const ACROSS_WORDS = String.raw`(?<=[\p{L}\p{N}]\*{1,3})[^\s*]+\s[^*\n]*\*{1,3}[\p{L}\p{N}]`
const STARRED = String.raw`(?!${ACROSS_WORDS})([^\s*](?:[^*\n]*[^\s*])?)`
const BOLD_ITALIC = new RegExp(String.raw`\*{3}${STARRED}\*{3}`, 'gu')
const BOLD = new RegExp(String.raw`\*{2}${STARRED}\*{2}`, 'gu')
const ITALIC = new RegExp(String.raw`\*${STARRED}\*`, 'gu')

export function withoutBold(text: string): string {
  return text.replace(BOLD_ITALIC, '*$1*').replace(BOLD, '$1')
}

/** Offsets in a text without markers. */
export interface Italics {
  start: number
  end: number
}

/** The text without its emphasis markers, and the ranges of it that are italic. A scene break `* * *` has none. */
export function italicRanges(marked: string): { text: string; ranges: Italics[] } {
  const ranges: Italics[] = []
  const text = withoutBold(marked).replace(ITALIC, (_, words: string, index: number) => {
    const start = index - 2 * ranges.length
    ranges.push({ start, end: start + words.length })
    return words
  })
  return { text, ranges }
}

/** The text with markers, which are those that `italicRanges` reads unless others are given. */
export function withItalics(text: string, ranges: readonly Italics[], [begin, end] = ['*', '*']): string {
  const mark = (marked: string, range: Italics) =>
    marked.slice(0, range.start) + begin + marked.slice(range.start, range.end) + end + marked.slice(range.end)
  return ranges.reduceRight(mark, text)
}
