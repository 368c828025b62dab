// New words come to a page as they are written, so Markdown marks among them would be printed.

import type { BookFormat } from '../book/formats'
import { readsAsSceneBreak } from '../book/text/ornaments'
import { LOOKS, looksAt, type ReadBlock, readWords } from '../pageHtml/pageBlocks'
import { squeeze } from '../values'
import { type Change, linesOf } from './text/lines'
import { findPlaces } from './text/locate'

/** Where new words begin so, they may well be a date or an answer. Behind a word, they are read as that. */
const LIST_MARK = /^(?:\d+[.)]|[-+](?!-))/
const withoutStars = (text: string) => squeeze(text.replaceAll('*', ''))

/** Whether a page would read them as something else than they are, such as "CO<sub>2</sub>". Stars are taken. */
function hasMarks(words: string, format: BookFormat): boolean {
  const lines = linesOf(words).flatMap((line) => (readsAsSceneBreak(line) ? [] : line.replace(LIST_MARK, 'A $&')))
  const written = lines.join('\n')
  return withoutStars(readWords(written, format)) !== withoutStars(written)
}

export function printsMarks(blocks: readonly ReadBlock[], { find, replace }: Change, format: BookFormat): boolean {
  // Code has no marks, and those in the old words are the page's own signs.
  const isProse = findPlaces(blocks, find).some((place) => !looksAt(blocks, place).includes(LOOKS.code))
  return isProse && hasMarks(replace, format) && !hasMarks(find, format)
}
