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

/** The text without its emphasis markers, and the ranges of it that are italic. A scene break `* * *` has none. */
export function italicRanges(marked: string): { text: string; ranges: { start: number; end: number }[] } {
  const ranges: { start: number; end: number }[] = []
  const text = withoutBold(marked).replace(ITALIC, (_, words: string, index: number) => {
    const start = index - 2 * ranges.length
    ranges.push({ start, end: start + words.length })
    return words
  })
  return { text, ranges }
}

/** The text with the markers that `italicRanges` reads. */
export function withItalics(text: string, ranges: readonly { start: number; end: number }[]): string {
  return ranges.reduceRight(
    (marked, { start, end }) => `${marked.slice(0, start)}*${marked.slice(start, end)}*${marked.slice(end)}`,
    text,
  )
}
