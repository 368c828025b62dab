import { replaceComments } from './delimited'

const CLASSIC_ONLY = /^(:[crj]: |<!--\s*(WORK|ILLUS|PAGEBREAK|NOTE( \([^)\n]*\))?):)/im

function isProse(line = ''): boolean {
  return line.length > 40 && !/^([-*+>|#]|\d+\.)/.test(line)
}

/** The classic format has one paragraph a line, where Markdown leaves a blank line between them. */
export function looksClassic(texts: readonly string[]): boolean {
  let adjacent = 0
  let separated = 0
  for (const text of texts) {
    if (CLASSIC_ONLY.test(text)) return true
    const lines = replaceComments(text, '')
      .split('\n')
      .map((line) => line.trim())
    for (const [index, line] of lines.entries()) {
      if (!isProse(lines[index - 1])) continue
      if (isProse(line)) adjacent++
      else if (line === '' && isProse(lines[index + 1])) separated++
    }
  }
  return adjacent > separated
}
