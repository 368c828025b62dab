// Rules for single lines of the classic format, which need no document.

const DEEPEST_LIST = 4
const EMPHASIS = /(\*{1,3}|_{1,3})(?=\S)([^*_]*[^\s*_\\])\1(?![\p{L}\p{N}])/gu

/** How far a list line is indented, from its marker as written. */
export function classicListDepth(marker: string): number {
  const indent = marker.slice(0, marker.search(/[^ \t]|$/)).replaceAll('\t', '  ')
  return Math.min(DEEPEST_LIST, Math.floor(indent.length / 2))
}

export function classicListLabel(marker: string): string {
  const label = marker.trim()
  return /^\d/.test(label) ? label : '•'
}

/** The marker of the line after this one: the next number, or the same bullet. */
export function nextListMarker(marker: string): string {
  return marker.replace(/\d+/, (number) => String(Number(number) + 1))
}

/** The cells of a table's lines. The first row is the header. */
export function classicTableRows(raw: string): string[][] {
  return raw
    .split('\n')
    .map((line) => line.trim().replace(/^\|/, '').replace(/\|$/, '').split('|'))
    .map((cells) => cells.map((cell) => cell.trim()))
    .filter((cells) => !cells.every((cell) => /^:?-{2,}:?$/.test(cell)))
}

/** A line's words, without its alignment, its line height and emphasis round the whole of it. */
export function plainLineText(line: string): string {
  let text = line.trim().replace(/^(:([crj]|\d(\.\d+)?):\s+)+/, '')
  // "**Chapter 1:** **The Storm**" is not one span: without its outer marks alone, the inner ones would be printed.
  const bare = /^[*_].*[*_]$/s.test(text) ? text.replace(EMPHASIS, '$2') : text
  if (!/[*_]/.test(bare)) text = bare
  for (;;) {
    const inner = /^(\*\*|__|\*|_)(.+)\1$/s.exec(text)?.[2]
    if (inner === undefined) return text.replace(/\s{2,}|[^\S ]/g, ' ')
    text = inner.trim()
  }
}
