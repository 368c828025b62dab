// Replacements from outside may carry Markdown emphasis. Italics are applied; bold never is.

const STARRED = String.raw`([^\s*](?:[^*\n]*[^\s*])?)`
const BOLD_ITALIC = new RegExp(String.raw`\*{3}${STARRED}\*{3}`, 'g')
const BOLD = new RegExp(String.raw`\*{2}${STARRED}\*{2}`, 'g')
const ITALIC = new RegExp(String.raw`\*${STARRED}\*`, 'g')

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
