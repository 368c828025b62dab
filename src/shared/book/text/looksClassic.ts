import { isTight, layoutOf } from '../../draft/layout'
import { replaceComments } from './delimited'

const CLASSIC_ONLY = /^(:[crj]: |<!--\s*(WORK|ILLUS|PAGEBREAK|NOTE( \([^)\n]*\))?):)/im
/** It keeps the last line of one text apart from the first of the next. */
const BETWEEN = '|'
/** Of each text. The main process judges a folder's pages, and the longest would hold up a save. */
const ENOUGH_LINES = 5_000

/** The classic format has one paragraph a line, where Markdown leaves a blank line between them. */
export function looksClassic(texts: readonly string[]): boolean {
  if (texts.some((text) => CLASSIC_ONLY.test(text))) return true
  return isTight(layoutOf(texts.flatMap((text) => [...replaceComments(text, '').split('\n', ENOUGH_LINES), BETWEEN])))
}
