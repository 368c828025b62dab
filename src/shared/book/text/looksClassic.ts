import { isTight, layoutOf } from '../../draft/layout'
import { isBlank } from '../../draft/lines'
import { replaceComments } from './delimited'

const ALIGNED = /^:[crj]: /im
/** The application writes these into both formats. */
const COMMENT = /^<!--\s*(WORK|ILLUS|PAGEBREAK|NOTE( \([^)\n]*\))?):/im
/** It keeps the last line of one text apart from the first of the next. */
const BETWEEN = '|'
/** Of each text. The main process judges a folder's pages, and the longest would hold up a save. */
const ENOUGH_LINES = 5_000

/** So many of a book's first pages tell its format. */
export const FORMAT_SAMPLE = 12

/** The classic format has one paragraph a line, where Markdown leaves a blank line between them. */
export function looksClassic(texts: readonly string[]): boolean {
  if (texts.some((text) => ALIGNED.test(text))) return true
  if (texts.some((text) => COMMENT.test(text))) return !haveGaps(texts)
  return isTight(layoutOf(texts.flatMap((text) => [...replaceComments(text, '').split('\n', ENOUGH_LINES), BETWEEN])))
}

/** Whether a blank line follows most lines, however short they are. */
function haveGaps(texts: readonly string[]): boolean {
  const isFollowed = texts.flatMap((text) => {
    const lines = text.trimEnd().split('\n', ENOUGH_LINES)
    return lines.slice(1).flatMap((line, above) => (isBlank(lines[above]) ? [] : isBlank(line)))
  })
  return 2 * isFollowed.filter(Boolean).length > isFollowed.length
}
